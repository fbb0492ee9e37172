using System.Numerics;
using Kovra.Engine;

/// <summary>Keeps its object at a head that crouches, leans and sits. It comes after the name tag, which goes back to its place.</summary>
[Order(1010)]
public sealed class AtHead : Behaviour
{
    public Transform? head;

    /// <summary>Metres straight up, however the head is tilted.</summary>
    public float above;

    protected override void LateTick()
    {
        if (head != null) Transform.Position = head.Position + Vector3.UnitY * above;
    }
}

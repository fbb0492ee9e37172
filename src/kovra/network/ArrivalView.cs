using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Shows the room from its entrance for as long as the user has no player whose eyes could.</summary>
public sealed class ArrivalView : Behaviour
{
    public Camera? camera;
    public float eyeHeight = 1.6f;

    public static Transform? FindEntrance() => Search.All<StartPosition>().MinBy(start => start.InstanceId)?.Transform;

    protected override void OnStarted()
    {
        if (FindEntrance() is not { } entrance) return;
        Transform.Position = entrance.Position + Vector3.UnitY * eyeHeight;
        Transform.WorldRotation = entrance.WorldRotation;
    }

    protected override void LateTick() => camera?.Enabled = NetworkClient.LocalPlayer == null;
}

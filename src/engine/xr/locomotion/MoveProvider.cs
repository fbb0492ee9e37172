using System.Numerics;

namespace Kovra.Engine;

/// <summary>Walks with the sticks that are set to smooth motion; forward is where the head looks.</summary>
public sealed class MoveProvider : LocomotionProvider
{
    private const float DeadZone = 0.15f;

    private bool _isWalking;

    /// <summary>Metres a second.</summary>
    public float Speed { get; set; } = 2;

    private protected override void Move(PlayArea area)
    {
        var stick = Vector2.Zero;
        foreach (var mode in Sticks) stick += mode.ForWalking;
        var wasWalking = _isWalking;
        _isWalking = stick.Length() > DeadZone;
        if (_isWalking)
        {
            var way = new Vector3(stick.X, 0, stick.Y) / MathF.Max(1, stick.Length());
            area.Walk(Vector3.Transform(way, Rotation.About(Vector3.UnitY, area.Heading)) * Speed * Time.Delta);
        }
        else if (wasWalking) LocomotionEnded.Invoke(this);
    }
}

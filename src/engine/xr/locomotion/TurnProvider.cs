namespace Kovra.Engine;

/// <summary>Turns by one step each time a stick is pushed sideways. Steps, because a view that glides round makes people sick.</summary>
public sealed class TurnProvider : LocomotionProvider
{
    private const float TurnsAt = 0.75f, RestsAt = 0.3f;

    private bool _waitsForRest;

    public float StepDegrees { get; set; } = 45;

    private protected override void Move(PlayArea area)
    {
        var sideways = 0f;
        foreach (var mode in Sticks) sideways += mode.ForTurningAndAiming.X;
        if (MathF.Abs(sideways) < RestsAt) _waitsForRest = false;
        if (_waitsForRest || MathF.Abs(sideways) < TurnsAt) return;
        _waitsForRest = true;
        area.Turn(MathF.CopySign(StepDegrees, sideways));
        LocomotionEnded.Invoke(this);
    }
}

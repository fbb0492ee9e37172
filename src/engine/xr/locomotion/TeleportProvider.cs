using System.Numerics;

namespace Kovra.Engine;

/// <summary>Takes the user to where teleport areas and anchors ask for.</summary>
public sealed class TeleportProvider : LocomotionProvider
{
    private (Vector3 Feet, float? Heading)? _wish;

    /// <summary>Done at the start of the next frame, before hands look again. False while teleports are switched off.</summary>
    public bool Request(Vector3 feet, float? heading = null)
    {
        if (IsActive) _wish = (feet, heading);
        return IsActive;
    }

    private protected override void Move(PlayArea area)
    {
        if (_wish is not var (feet, heading)) return;
        _wish = null;
        if (heading is { } degrees) area.Turn(Rotation.Difference(area.Heading, degrees));
        area.PlaceFeet(feet);
        LocomotionEnded.Invoke(this);
    }

    protected override void OnDisabled() => _wish = null;
}

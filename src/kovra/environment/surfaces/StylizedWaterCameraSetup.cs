using Kovra.Engine;

/// <summary>Lets its camera tell water how deep it is. That costs nothing as long as no such water is in view.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class StylizedWaterCameraSetup : Behaviour
{
    protected override void OnEnabled()
    {
        if (Find<Camera>() is { } camera) camera.KeepsDepth = true;
    }
}

namespace Kovra.Engine;

/// <summary>Turns a phone's screen the way that its scene is laid out for. Other devices stay as they are.</summary>
public sealed class ScreenOrientation : Behaviour
{
    /// <summary>Sideways; else upright.</summary>
    public bool IsLandscape { get; set; }

    protected override void OnEnabled()
    {
        var screen = Screen.Of(SceneObject.World);
        if (SceneObject.World.Settings.Device != DeviceKind.Phone || screen.FullScreen) return;
        if (screen.Width > screen.Height != IsLandscape) screen.Resize(screen.Height, screen.Width);
    }
}

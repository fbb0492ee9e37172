using Kovra.Engine;

/// <summary>
/// Hides its object, and all below it, while the user of a screen has the tablet out, which takes most of that screen. In a headset it
/// hangs in the room, and nothing gives way.
/// </summary>
[Requires(typeof(Canvas)), OpenToScripts, OpenToPacks]
public sealed class AwayWhileTabletIsOut : Behaviour
{
    protected override void OnEnabled() => Apply();

    protected override void LateTick() => Apply();

    private void Apply() => Find<Canvas>()!.Enabled = !FirstPersonPlayer.HasOwnTabletOut;
}

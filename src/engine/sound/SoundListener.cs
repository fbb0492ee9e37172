namespace Kovra.Engine;

/// <summary>The ears: sounds in space are heard from here. Of several, the one that was switched on last hears.</summary>
[OnlyOne]
public sealed class SoundListener : Behaviour
{
    protected override void OnEnabled() => SoundStage.Of(SceneObject.World).Listeners.Add(this);
    protected override void OnDisabled() => SoundStage.Of(SceneObject.World).Listeners.Remove(this);
}

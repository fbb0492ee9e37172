using Kovra.Engine;

/// <summary>What the gallery's switches do to the sound source on this object.</summary>
public sealed class GallerySound : Behaviour
{
    private SoundSource Source => SceneObject.Find<SoundSource>()!;

    public void SetMuted(bool isMuted) => Source.Mute = isMuted;

    public void SetEcho(bool hasEcho) => Source.BypassEffects = !hasEcho;

    public void SetVolume(float volume) => Source.Volume = volume;

    public void SetPitch(float pitch) => Source.Pitch = pitch;
}

namespace Kovra.Engine;

/// <summary>The sound of a video as a streamed clip. It runs on by itself, and jumps when it has drifted from the player's clock.</summary>
internal sealed class VideoSound : IDisposable
{
    private const double MostDrift = 0.045;

    /// <summary>A single frame that came late is no drift.</summary>
    private const int FramesBeforeJump = 3;

    private const long NoJump = long.MinValue;

    private readonly SoundClip _clip;
    private SoundSource? _source;
    private volatile VideoDecoder? _decoder;
    private long _next;
    private long _jump = NoJump;
    private int _framesOff;

    public VideoSound() => _clip = SoundClip.Streamed("Video", int.MaxValue / 2, SoundRing.Channels, Sound.Rate, Fill);

    public bool IsHeard => _source.Exists() && _source.IsHeard && SoundStage.Of(_source.SceneObject.World).IsMixed;

    /// <summary>Once a frame while the video plays.</summary>
    public void Follow(SoundSource source, VideoDecoder? decoder, double time)
    {
        if (source != _source || source.Clip != _clip || !source.IsPlaying)
        {
            Stop();
            _source = source;
            source.Clip = _clip;
            source.Play();
            JumpTo(time);
        }
        _decoder = decoder;
        _framesOff = Math.Abs(Volatile.Read(ref _next) / (double)Sound.Rate - time) > MostDrift ? _framesOff + 1 : 0;
        if (_framesOff >= FramesBeforeJump) JumpTo(time);
    }

    public void JumpTo(double time)
    {
        _framesOff = 0;
        Volatile.Write(ref _jump, (long)(time * Sound.Rate));
    }

    public void Stop()
    {
        if (_source.Exists() && _source.Clip == _clip) _source.Stop();
        _source = null;
        _decoder = null;
    }

    public void Dispose()
    {
        Stop();
        _clip.Destroy();
    }

    private void Fill(float[] samples)
    {
        var frame = Interlocked.Exchange(ref _jump, NoJump) is not NoJump and var wanted ? wanted : _next;
        if (_decoder is { } decoder) decoder.ReadSound(frame, samples);
        else Array.Clear(samples);
        Volatile.Write(ref _next, frame + samples.Length / SoundRing.Channels);
    }
}

using SDL;
using static SDL.SDL3;

namespace Kovra.Engine;

/// <summary>An open device. It falls silent when the <see cref="SoundServer"/> connects anew.</summary>
internal sealed unsafe class DeviceStream : IDisposable
{
    private readonly bool _isRecording;
    private SDL_AudioStream* _stream;
    private int _hasMoved;

    public DeviceStream(SDL_AudioStream* stream, bool isRecording)
    {
        _stream = stream;
        _isRecording = isRecording;
        SoundServer.Add(this);
    }

    /// <summary>The device is gone, and the system has put no other in its place.</summary>
    public bool IsLost =>
        SDL_GetAudioDeviceName(SDL_GetAudioStreamDevice(_stream)) is not { } name || !SystemDevices.Names(_isRecording).Contains(name);

    public bool Start()
    {
        lock (SoundServer.Lock) return _stream != null && SDL_ResumeAudioStreamDevice(_stream);
    }

    /// <summary>Gives the number of samples that were there and did fit.</summary>
    public int Read(Span<float> samples)
    {
        lock (SoundServer.Lock)
        {
            if (_stream == null) return 0;
            int bytes;
            fixed (float* start = samples) bytes = SDL_GetAudioStreamData(_stream, (nint)start, samples.Length * sizeof(float));
            if (bytes > 0) NoteMove();
            return Math.Max(bytes, 0) / sizeof(float);
        }
    }

    /// <summary>The device has taken or given something. On any thread.</summary>
    public void NoteMove() => Volatile.Write(ref _hasMoved, 1);

    /// <summary>Since the last call.</summary>
    public bool TakeHasMoved() => Interlocked.Exchange(ref _hasMoved, 0) == 1;

    public void Dispose()
    {
        lock (SoundServer.Lock)
        {
            // Waits for a call of the device's thread that is under way; those take no lock.
            if (_stream != null) SDL_DestroyAudioStream(_stream);
            _stream = null;
            SoundServer.Remove(this);
        }
    }
}

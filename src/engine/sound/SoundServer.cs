using SDL;
using static SDL.SDL3;

namespace Kovra.Engine;

/// <summary>
/// This process's connection to the sound of the operating system. When a sound server restarts, the library does not find back
/// to it by itself. Then it is started anew, and each device counts as plugged in again.
/// </summary>
internal static class SoundServer
{
    private const int MillisecondsUntilDead = 3000, ChecksUntilDead = 3;

    /// <summary>Held by whoever uses a stream: the end of the connection frees them all.</summary>
    public static readonly Lock Lock = new();

    private static readonly List<DeviceStream> Streams = [];
    private static bool _wasTried, _isConnected, _hadMoves;
    private static string? _driver;
    private static long _lastMove;
    private static int _checksWithoutMove;

    /// <summary>Grows with each connection.</summary>
    public static uint Connections { get; private set; }

    public static bool IsConnected
    {
        get
        {
            lock (Lock)
            {
                if (!_wasTried) Connect();
                return _isConnected;
            }
        }
    }

    /// <summary>To be called now and then, before anybody looks which devices are still there.</summary>
    public static void Check()
    {
        lock (Lock)
        {
            if (_isConnected && IsDead()) Disconnect();
            // A machine that had no sound from the start is not asked again.
            if (!_isConnected && _driver != null) Connect();
        }
    }

    public static void Add(DeviceStream stream)
    {
        lock (Lock) Streams.Add(stream);
    }

    public static void Remove(DeviceStream stream)
    {
        lock (Lock) Streams.Remove(stream);
    }

    public static void Disconnect()
    {
        Log.Warning("The sound devices in use are silent. This machine's sound is started anew.");
        while (Streams.Count > 0) Streams[^1].Dispose();
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
        _isConnected = _hadMoves = false;
    }

    // The library counts who uses which half of it, so the window starts and ends its own.
    private static void Connect()
    {
        _wasTried = true;
        SDL_SetHint(SDL_HINT_AUDIO_DEVICE_SAMPLE_FRAMES, Sound.BlockFrames.ToString());
        // While the server is away, another driver would take the devices from under it.
        if (_driver != null) SDL_SetHint(SDL_HINT_AUDIO_DRIVER, _driver);
        _isConnected = SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
        if (_isConnected)
        {
            _driver = SDL_GetCurrentAudioDriver();
            Connections++;
        }
        else if (_driver == null) Log.Info($"This machine has no sound: {SDL_GetError()}");
    }

    /// <summary>
    /// With PulseAudio the library loses the devices that were open, and goes on listing the others. With PipeWire it loses none,
    /// and all stand still.
    /// </summary>
    private static bool IsDead()
    {
        if (Streams.Count == 0) return false;
        if (Streams.TrueForAll(stream => stream.IsLost)) return true;

        var moves = false;
        foreach (var stream in Streams) moves |= stream.TakeHasMoved();
        if (moves) (_hadMoves, _lastMove, _checksWithoutMove) = (true, Environment.TickCount64, 0);
        // Not by the time alone: while a room loads, nobody asks the microphone for anything.
        return _hadMoves && ++_checksWithoutMove > ChecksUntilDead && Environment.TickCount64 - _lastMove > MillisecondsUntilDead;
    }
}

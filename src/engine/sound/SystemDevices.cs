using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Kovra.Engine;

/// <summary>The sound devices that the operating system offers.</summary>
internal static unsafe class SystemDevices
{
    private static readonly Lazy<bool> Started = new(Start);

    public static int State(bool recording)
    {
        if (!Started.Value) return 0;
        int count;
        var ids = recording ? SDL_GetAudioRecordingDevices(&count) : SDL_GetAudioPlaybackDevices(&count);
        if (ids == null) return 0;
        // Numbers are not used twice, so their mix changes with every plug.
        var state = 17;
        for (var i = 0; i < count; i++) state = state * 31 + (int)ids[i];
        SDL_free(ids);
        return state;
    }

    public static List<string> Names(bool recording) => Devices(recording).ConvertAll(device => device.Name);

    public static uint PlugOf(string name, bool recording) => (uint)Devices(recording).Find(device => device.Name == name).Id;

    /// <summary>A stream in the mixer's format of samples, not yet running. An empty name means the system's choice.</summary>
    public static SDL_AudioStream* Open(string name, bool recording, int channels, int rate,
        delegate* unmanaged[Cdecl]<nint, SDL_AudioStream*, int, int, void> feed = null, nint feedData = 0)
    {
        if (!Started.Value) return null;
        var device = recording ? SDL_AUDIO_DEVICE_DEFAULT_RECORDING : SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK;
        if (name != "")
        {
            if (Devices(recording).Find(device => device.Name == name) is not { Name: not null } found) return null;
            device = found.Id;
        }
        var format = new SDL_AudioSpec { format = SDL_AUDIO_F32, channels = channels, freq = rate };
        var stream = SDL_OpenAudioDeviceStream(device, &format, feed, feedData);
        if (stream == null)
        {
            var kind = recording ? "microphone" : "sound device";
            Log.Warning($"The {kind} {(name == "" ? "chosen by the system" : name)} does not open: {SDL_GetError()}");
        }
        return stream;
    }

    private static List<(SDL_AudioDeviceID Id, string Name)> Devices(bool recording)
    {
        var found = new List<(SDL_AudioDeviceID, string)>();
        if (!Started.Value) return found;
        using var ids = recording ? SDL_GetAudioRecordingDevices() : SDL_GetAudioPlaybackDevices();
        for (var i = 0; i < (ids?.Count ?? 0); i++)
            if (SDL_GetAudioDeviceName(ids![i]) is { } name) found.Add((ids[i], name));
        return found;
    }

    // The library counts who uses which half of it, so the window starts and ends its own.
    private static bool Start()
    {
        SDL_SetHint(SDL_HINT_AUDIO_DEVICE_SAMPLE_FRAMES, Sound.BlockFrames.ToString());
        if (SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO)) return true;
        Log.Info($"This machine has no sound: {SDL_GetError()}");
        return false;
    }
}

internal sealed class SystemOutputs : IOutputs
{
    public int State => SystemDevices.State(recording: false);
    public IReadOnlyList<string> Names => SystemDevices.Names(recording: false);
    public uint PlugOf(string name) => SystemDevices.PlugOf(name, recording: false);

    public IDisposable? Open(string name, Mixer mixer)
    {
        var output = new Output(mixer);
        if (output.Start(name)) return output;
        output.Dispose();
        return null;
    }

    private sealed unsafe class Output(Mixer mixer) : IDisposable
    {
        private readonly float[] _block = new float[2 * Sound.BlockFrames];
        private SDL_AudioStream* _stream;
        private GCHandle _self;

        public bool Start(string name)
        {
            _self = GCHandle.Alloc(this);
            _stream = SystemDevices.Open(name, recording: false, 2, Sound.Rate, &Feed, GCHandle.ToIntPtr(_self));
            return _stream != null && SDL_ResumeAudioStreamDevice(_stream);
        }

        // Runs on the device's own thread.
        [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
        private static void Feed(nint self, SDL_AudioStream* stream, int bytesWanted, int bytesInAll)
        {
            var output = (Output)GCHandle.FromIntPtr(self).Target!;
            output.Feed(stream, bytesWanted);
        }

        private void Feed(SDL_AudioStream* stream, int bytesWanted)
        {
            var size = _block.Length * sizeof(float);
            for (; bytesWanted > 0; bytesWanted -= size)
            {
                mixer.Mix(_block);
                fixed (float* samples = _block) SDL_PutAudioStreamData(stream, (nint)samples, size);
            }
        }

        public void Dispose()
        {
            // Waits for a call that is under way.
            if (_stream != null) SDL_DestroyAudioStream(_stream);
            _stream = null;
            if (_self.IsAllocated) _self.Free();
        }
    }
}

internal sealed class SystemMicrophones : IMicrophones
{
    public int State => SystemDevices.State(recording: true);
    public IReadOnlyList<string> Names => SystemDevices.Names(recording: true);
    public uint PlugOf(string name) => SystemDevices.PlugOf(name, recording: true);

    public unsafe ICapture? Open(string name, int rate)
    {
        var stream = SystemDevices.Open(name, recording: true, 1, rate);
        if (stream == null) return null;
        SDL_ResumeAudioStreamDevice(stream);
        return new Capture(stream, rate);
    }

    private sealed unsafe class Capture(SDL_AudioStream* stream, int rate) : ICapture
    {
        private SDL_AudioStream* _stream = stream;

        public int Rate => rate;

        public int Take(Span<float> samples)
        {
            fixed (float* start = samples)
                return Math.Max(SDL_GetAudioStreamData(_stream, (nint)start, samples.Length * sizeof(float)), 0) / sizeof(float);
        }

        public void Dispose()
        {
            if (_stream != null) SDL_DestroyAudioStream(_stream);
            _stream = null;
        }
    }
}

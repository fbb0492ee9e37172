/*
 * Lists the playback and recording devices through SDL, opens streams on them, and offers both to
 * the rest of the sound code as outputs and microphones. Device lists and streams are only asked
 * for while SoundServer is connected; without a connection the answers are zero, empty or null.
 * Sound to be heard is pulled: SDL calls back on its own thread, and the mixer fills blocks until
 * the request is covered. Recorded sound waits in its stream until the owner of the capture takes
 * it.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Kovra.Engine;

/// <summary>The sound devices that the operating system offers.</summary>
internal static unsafe class SystemDevices
{
    /// <summary>
    /// Those that did not open the last time. Some systems list a microphone on a machine that has none, and every room tries it at
    /// several rates.
    /// </summary>
    private static readonly HashSet<string> Refused = [];

    /// <summary>
    /// A number to compare with the one from an earlier call: another one means that devices came,
    /// went or changed their order. Connection 1 with the ids 5 and 7 gives (1 * 31 + 5) * 31 + 7 =
    /// 1123.
    /// </summary>
    public static int State(bool recording)
    {
        // Comes first, since it may start the sound anew, which raises Connections and so changes
        // the result.
        SoundServer.Check();
        if (!SoundServer.IsConnected) return 0;
        int count;
        var ids = recording ? SDL_GetAudioRecordingDevices(&count) : SDL_GetAudioPlaybackDevices(&count);
        if (ids == null) return 0;
        // A connection does not use a number twice, so their mix changes with every plug.
        var state = (int)SoundServer.Connections;
        for (var i = 0; i < count; i++) state = state * 31 + (int)ids[i];
        // SDL leaves the array to the caller, so it must be freed here.
        SDL_free(ids);
        return state;
    }

    public static List<string> Names(bool recording) => Devices(recording).ConvertAll(device => device.Name);

    /// <summary>
    /// The connection stands above the lowest 16 bits and the device's id below: connection 2 and
    /// id 5 give 131077. A name that is not listed finds the default entry with id 0, which leaves
    /// 131072.
    /// </summary>
    public static uint PlugOf(string name, bool recording) =>
        SoundServer.Connections << 16 | (uint)Devices(recording).Find(device => device.Name == name).Id;

    /// <summary>A stream in the mixer's format of samples, not yet running. An empty name means the system's choice.</summary>
    public static DeviceStream? Open(string name, bool recording, int channels, int rate,
        delegate* unmanaged[Cdecl]<nint, SDL_AudioStream*, int, int, void> feed = null, nint feedData = 0)
    {
        if (!SoundServer.IsConnected) return null;
        var device = recording ? SDL_AUDIO_DEVICE_DEFAULT_RECORDING : SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK;
        if (name != "")
        {
            // Without a match Find returns a default tuple, not null, so the missing name is what
            // tells. Nothing is logged then, as nothing was tried.
            if (Devices(recording).Find(device => device.Name == name) is not { Name: not null } found) return null;
            device = found.Id;
        }
        var format = new SDL_AudioSpec { format = SDL_AUDIO_F32, channels = channels, freq = rate };
        var stream = SDL_OpenAudioDeviceStream(device, &format, feed, feedData);
        var description = $"{(recording ? "microphone" : "sound device")} {(name == "" ? "chosen by the system" : name)}";
        if (stream != null)
        {
            // Forgotten on success, so that a later failure is logged again.
            Refused.Remove(description);
            return new DeviceStream(stream, recording);
        }
        // Add is true only for a new entry. The rate is not part of the description, so trying
        // several rates warns once.
        if (Refused.Add(description)) Log.Warning($"The {description} does not open: {SDL_GetError()}");
        return null;
    }

    private static List<(SDL_AudioDeviceID Id, string Name)> Devices(bool recording)
    {
        var found = new List<(SDL_AudioDeviceID, string)>();
        if (!SoundServer.IsConnected) return found;
        using var ids = recording ? SDL_GetAudioRecordingDevices() : SDL_GetAudioPlaybackDevices();
        // A device without a name is left out, because callers choose by name.
        for (var i = 0; i < (ids?.Count ?? 0); i++)
            if (SDL_GetAudioDeviceName(ids![i]) is { } name) found.Add((ids[i], name));
        return found;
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
        // Start has already allocated the handle, even when no stream opened.
        output.Dispose();
        return null;
    }

    private sealed unsafe class Output(Mixer mixer) : IDisposable
    {
        /// <summary>
        /// One block for two channels, used again for each round of Feed.
        /// </summary>
        private readonly float[] _block = new float[2 * Sound.BlockFrames];
        private DeviceStream? _stream;
        private GCHandle _self;

        public bool Start(string name)
        {
            // SDL only carries a plain pointer, and the handle leads from it back to this object
            // and keeps it from being collected. It must exist before the stream that receives it.
            _self = GCHandle.Alloc(this);
            _stream = SystemDevices.Open(name, recording: false, 2, Sound.Rate, &Feed, GCHandle.ToIntPtr(_self));
            return _stream != null && _stream.Start();
        }

        // Runs on the device's own thread.
        [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
        private static void Feed(nint self, SDL_AudioStream* stream, int bytesWanted, int bytesInAll)
        {
            var output = (Output)GCHandle.FromIntPtr(self).Target!;
            output.Feed(stream, bytesWanted);
            // The field is only set once Open has returned, so it can still be null here.
            output._stream?.NoteMove();
        }

        private void Feed(SDL_AudioStream* stream, int bytesWanted)
        {
            var size = _block.Length * sizeof(float);
            // Only whole blocks are mixed: a request for one and a half gets two, and the surplus
            // waits in the stream.
            for (; bytesWanted > 0; bytesWanted -= size)
            {
                mixer.Mix(_block);
                fixed (float* samples = _block) SDL_PutAudioStreamData(stream, (nint)samples, size);
            }
        }

        public void Dispose()
        {
            // The stream goes before the handle, because Feed resolves the handle as long as the
            // stream can call it.
            _stream?.Dispose();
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
        if (SystemDevices.Open(name, recording: true, 1, rate) is not { } stream) return null;
        stream.Start();
        return new Capture(stream, rate);
    }

    private sealed class Capture(DeviceStream stream, int rate) : ICapture
    {
        public int Rate => rate;
        public int Take(Span<float> samples) => stream.Read(samples);
        public void Dispose() => stream.Dispose();
    }
}

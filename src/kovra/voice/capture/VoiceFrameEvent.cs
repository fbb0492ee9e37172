using System.Collections.Immutable;
using Kovra.Engine;

/// <summary>
/// Tells of each microphone frame as (samples, count, rate), on the main loop. Any thread may add and remove listeners.
/// The array is reused and changed right after the call: copy what you keep, and do not write to it.
/// </summary>
public sealed class VoiceFrameEvent
{
    private ImmutableArray<Action<float[], int, int>> _listeners = [];

    public int ListenerCount => _listeners.Length;

    public void AddListener(Action<float[], int, int> listener) => ImmutableInterlocked.Update(ref _listeners, all => all.Add(listener));

    public void RemoveListener(Action<float[], int, int> listener) =>
        ImmutableInterlocked.Update(ref _listeners, all => all.Remove(listener));

    public void Invoke(float[] frame, int frameSize, int sampleRate)
    {
        foreach (var listener in _listeners)
        {
            try { listener(frame, frameSize, sampleRate); }
            catch (Exception failure) { Log.Error($"[Voice] The listener {listener.Method.Name} failed. {failure}"); }
        }
    }
}

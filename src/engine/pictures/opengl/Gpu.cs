using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>What the GPU keeps of an asset, or of the values of one renderer.</summary>
internal abstract class GpuCopy
{
    public required Gpu Gpu { get; init; }

    /// <summary>The frame in which it was last drawn.</summary>
    public long LastUsed { get; set; }

    /// <summary>False for what exists nowhere else.</summary>
    public virtual bool CanBeMadeAgain => true;

    public abstract void Free();
}

/// <summary>
/// The GPU and everything that is kept on it. A copy is freed when its asset was destroyed or forgotten,
/// and when nothing showed it for a while; it is made again when it is needed again.
/// </summary>
internal sealed class Gpu(GL gl) : IDisposable
{
    private const int FramesBetweenSweeps = 60;
    private const int IdleFrames = 1800;
    private const int TrianglesInAPortion = 30_000;

    private readonly List<(WeakReference Owner, GpuCopy Copy)> _kept = [];
    private readonly string _version = gl.GetStringS(StringName.Version);
    private int _unpainted;

    public GL GL { get; } = gl;

    /// <summary>Software rendering on the CPU: what costs little on a GPU may cost much here.</summary>
    public bool IsSoftware { get; } = gl.GetStringS(StringName.Renderer) is var name
        && (name.Contains("llvmpipe", StringComparison.OrdinalIgnoreCase) || name.Contains("softpipe", StringComparison.OrdinalIgnoreCase)
            || name.Contains("SwiftShader", StringComparison.OrdinalIgnoreCase));

    /// <summary>
    /// Mesa 22 fetches each number of a uniform anew for each pixel, which is a tenth of the work of a frame.
    /// Not needed for a version with which "./run bench drawing" is as fast without it.
    /// </summary>
    public bool ReadsUniformsSlowly => IsSoftware && _version.Contains("Mesa 22.", StringComparison.Ordinal);

    public long Frame { get; private set; }

    public int Count => _kept.Count;

    public void Keep(object owner, GpuCopy copy)
    {
        copy.LastUsed = Frame;
        _kept.Add((new WeakReference(owner), copy));
    }

    public void BeginFrame()
    {
        if (++Frame % FramesBetweenSweeps == 0) Sweep();
    }

    /// <summary>
    /// Software drawing places triangles on this thread, and paints them on all others only when it is told to begin. Told
    /// early and often, it does both at once.
    /// </summary>
    public void NoteTriangles(int count)
    {
        if (!IsSoftware || (_unpainted += count) < TrianglesInAPortion) return;
        _unpainted = 0;
        GL.Flush();
    }

    public void Dispose()
    {
        foreach (var (_, copy) in _kept) copy.Free();
        _kept.Clear();
    }

    private void Sweep()
    {
        for (var i = _kept.Count - 1; i >= 0; i--)
        {
            var (reference, copy) = _kept[i];
            var owner = reference.Target;
            if (owner.Exists() && (Frame - copy.LastUsed < IdleFrames || !copy.CanBeMadeAgain)) continue;
            if (owner is Asset asset && asset.DeviceCopy == copy) asset.DeviceCopy = null;
            else if (owner is MaterialValues overrides) overrides.ForgetDeviceCopy(copy);
            copy.Free();
            _kept[i] = _kept[^1];
            _kept.RemoveAt(_kept.Count - 1);
        }
    }
}

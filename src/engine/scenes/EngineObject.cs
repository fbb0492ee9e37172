using System.Diagnostics.CodeAnalysis;

namespace Kovra.Engine;

/// <summary>
/// Whatever can be destroyed while others still hold a reference to it: scene objects, components, textures,
/// meshes, materials, clips. Ask <see cref="Existence.Exists"/> before use; a destroyed one counts as null.
/// </summary>
public abstract class EngineObject
{
    private static int _lastInstanceId;

    /// <summary>Unique within the process and never used again.</summary>
    [NotInScenes] public int InstanceId { get; } = Interlocked.Increment(ref _lastInstanceId);

    [NotInScenes] public virtual string Name { get; set; } = "";

    [NotInScenes] public bool IsDestroyed { get; private protected set; }

    public override string ToString() => $"{Name} ({GetType().Name})";
}

/// <summary>The one test whether a kept reference still means something, also when it is typed as an interface.</summary>
public static class Existence
{
    public static bool Exists([NotNullWhen(true)] this object? reference) =>
        reference is EngineObject thing ? !thing.IsDestroyed : reference is not null;

    /// <summary>The reference itself, or null when it was destroyed: <c>seat.OrNone()?.Label</c>.</summary>
    public static T? OrNone<T>(this T? reference) where T : class => reference.Exists() ? reference : null;
}

/// <summary>An engine object that is not part of the scene tree: a texture, mesh, material or clip.</summary>
public abstract class Asset : EngineObject
{
    /// <summary>Frees what the asset holds. Calling it twice is allowed.</summary>
    public void Destroy()
    {
        if (IsDestroyed) return;
        IsDestroyed = true;
        Release();
    }

    protected virtual void Release() { }

    /// <summary>What the GPU made of it. Freed there, soon after the asset is destroyed or forgotten.</summary>
    internal object? DeviceCopy;
}

using System.Numerics;

namespace Kovra.Engine;

/// <summary>Values and textures by property name: those of a material, or those that one renderer puts in their place.</summary>
public sealed class MaterialValues
{
    private readonly Dictionary<string, Vector4> _numbers = [];
    private readonly Dictionary<string, Texture?> _textures = [];

    public IReadOnlyDictionary<string, Vector4> Numbers => _numbers;
    public IReadOnlyDictionary<string, Texture?> Textures => _textures;

    /// <summary>Grows with each change.</summary>
    public int Version { get; private set; }

    internal int TextureVersion { get; private set; }

    public MaterialValues SetFloat(string name, float value) => SetVector(name, new Vector4(value, 0, 0, 0));
    public MaterialValues SetColor(string name, Color color) => SetVector(name, color.ToVector());

    public MaterialValues SetVector(string name, Vector4 value)
    {
        if (_numbers.TryGetValue(name, out var known) && known == value) return this;
        _numbers[name] = value;
        Version++;
        return this;
    }

    public MaterialValues SetTexture(string name, Texture? texture)
    {
        if (_textures.TryGetValue(name, out var known) && known == texture) return this;
        _textures[name] = texture;
        Version++;
        TextureVersion++;
        return this;
    }

    internal void CopyFrom(MaterialValues other)
    {
        foreach (var (name, value) in other._numbers) _numbers[name] = value;
        foreach (var (name, texture) in other._textures) _textures[name] = texture;
        Version++;
        TextureVersion++;
    }

    /// <summary>What the GPU made of these values together with each material of the renderer.</summary>
    internal object?[] DeviceCopies = [];

    internal void ForgetDeviceCopy(object copy)
    {
        var slot = Array.IndexOf(DeviceCopies, copy);
        if (slot >= 0) DeviceCopies[slot] = null;
    }
}

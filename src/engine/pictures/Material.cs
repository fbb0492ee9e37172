using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// How a surface looks: the name of a shader and values for its named properties. A value the shader does not know is
/// kept, so that it counts again after a change of shader.
/// </summary>
public sealed class Material : Asset
{
    /// <summary>The names that the shaders here share for what most surfaces have.</summary>
    public const string MainColor = "_Color", MainTexture = "_MainTex";

    private readonly MaterialValues _values = new();
    private readonly HashSet<string> _keywords = [];
    private int _ownVersion;

    public Material(string shader) => Shader = shader;

    public Material(Material original)
    {
        Name = original.Name;
        Shader = original.Shader;
        RenderQueue = original.RenderQueue;
        _values.CopyFrom(original._values);
        _keywords.UnionWith(original._keywords);
    }

    public string Shader { get; set { field = value; _ownVersion++; } }

    /// <summary>Lower is drawn earlier: 2000 solid, 2450 cut out, 3000 see-through. -1 takes the shader's own.</summary>
    public int RenderQueue { get; set { field = value; _ownVersion++; } } = -1;

    /// <summary>Grows with each change.</summary>
    public int Version => _ownVersion + _values.Version;

    /// <summary>Grows with each change of more than numbers.</summary>
    internal int LookVersion => _ownVersion + _values.TextureVersion;

    public IReadOnlyDictionary<string, Vector4> Values => _values.Numbers;
    public IReadOnlyDictionary<string, Texture?> Textures => _values.Textures;
    public IReadOnlyCollection<string> Keywords => _keywords;

    /// <summary>Whether the shader knows this property. A missing shader knows none.</summary>
    public bool Has(string name) => Shaders.Find(Shader)?.Find(name) != null;

    public float GetFloat(string name) => GetVector(name).X;
    public Color GetColor(string name) => GetVector(name) is var v ? new Color(v.X, v.Y, v.Z, v.W) : default;
    public Texture? GetTexture(string name) => _values.Textures.GetValueOrDefault(name).OrNone();

    /// <summary>What was set, else what the shader starts with.</summary>
    public Vector4 GetVector(string name) =>
        _values.Numbers.TryGetValue(name, out var value) ? value : Shaders.Find(Shader)?.Find(name)?.Default ?? default;

    public Material SetFloat(string name, float value) => SetVector(name, new Vector4(value, 0, 0, 0));
    public Material SetColor(string name, Color color) => SetVector(name, color.ToVector());

    public Material SetVector(string name, Vector4 value)
    {
        _values.SetVector(name, value);
        return this;
    }

    public Material SetTexture(string name, Texture? texture)
    {
        _values.SetTexture(name, texture);
        return this;
    }

    /// <summary>How often the main texture repeats on the surface, and where it begins.</summary>
    public Material SetTiling(string texture, Vector2 scale, Vector2 offset) =>
        SetVector(TilingOf(texture), new Vector4(scale.X, scale.Y, offset.X, offset.Y));

    /// <summary>The property that holds a texture's scale (x, y) and offset (z, w).</summary>
    public static string TilingOf(string texture) => texture + "Tiling";

    /// <summary>Switches on these and no others.</summary>
    public Material SetKeywords(params ReadOnlySpan<string> keywords)
    {
        var same = _keywords.Count == keywords.Length;
        foreach (var keyword in keywords) same &= _keywords.Contains(keyword);
        if (same) return this;
        _keywords.Clear();
        foreach (var keyword in keywords) _keywords.Add(keyword);
        _ownVersion++;
        return this;
    }

    public bool HasKeyword(string keyword) => _keywords.Contains(keyword);

    public Material SetKeyword(string keyword, bool on)
    {
        if (on ? _keywords.Add(keyword) : _keywords.Remove(keyword)) _ownVersion++;
        return this;
    }
}

using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// How a surface looks: the name of a shader and values for its named properties. A value the shader does not know is
/// kept, so that it counts again after a change of shader.
/// </summary>
public sealed class Material : Asset
{
    private readonly Dictionary<string, Vector4> _values = [];
    private readonly Dictionary<string, Texture?> _textures = [];
    private readonly HashSet<string> _keywords = [];

    public Material(string shader) => Shader = shader;

    public Material(Material original)
    {
        (Name, Shader, RenderQueue) = (original.Name, original.Shader, original.RenderQueue);
        foreach (var (name, value) in original._values) _values[name] = value;
        foreach (var (name, texture) in original._textures) _textures[name] = texture;
        _keywords.UnionWith(original._keywords);
    }

    public string Shader { get; set { field = value; Version++; } }

    /// <summary>Lower is drawn earlier: 2000 solid, 2450 cut out, 3000 see-through. -1 takes the shader's own.</summary>
    public int RenderQueue { get; set { field = value; Version++; } } = -1;

    /// <summary>Grows with each change.</summary>
    public int Version { get; private set; }

    public IReadOnlyDictionary<string, Vector4> Values => _values;
    public IReadOnlyDictionary<string, Texture?> Textures => _textures;
    public IReadOnlyCollection<string> Keywords => _keywords;

    public float GetFloat(string name) => _values.GetValueOrDefault(name).X;
    public Vector4 GetVector(string name) => _values.GetValueOrDefault(name);
    public Color GetColor(string name) => _values.GetValueOrDefault(name) is var v ? new Color(v.X, v.Y, v.Z, v.W) : default;
    public Texture? GetTexture(string name) => _textures.GetValueOrDefault(name).OrNone();

    public Material SetFloat(string name, float value) => SetVector(name, new Vector4(value, 0, 0, 0));
    public Material SetColor(string name, Color color) => SetVector(name, color.ToVector());

    public Material SetVector(string name, Vector4 value)
    {
        _values[name] = value;
        Version++;
        return this;
    }

    public Material SetTexture(string name, Texture? texture)
    {
        _textures[name] = texture;
        Version++;
        return this;
    }

    public bool HasKeyword(string keyword) => _keywords.Contains(keyword);

    public Material SetKeyword(string keyword, bool on)
    {
        if (on ? _keywords.Add(keyword) : _keywords.Remove(keyword)) Version++;
        return this;
    }
}

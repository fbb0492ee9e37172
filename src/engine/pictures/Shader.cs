using System.Globalization;
using System.Numerics;

namespace Kovra.Engine;

public enum ShaderPropertyKind { Float, Vector, Color, Texture, Cube }

/// <summary>A value that materials can set. A texture that is not set is a plain one of the named colour.</summary>
public sealed record ShaderProperty(ShaderPropertyKind Kind, string Name, Vector4 Default, string DefaultTexture)
{
    public bool IsTexture => Kind is ShaderPropertyKind.Texture or ShaderPropertyKind.Cube;

    /// <summary>The value that says how a texture is repeated.</summary>
    internal string Tiling { get; } = Material.TilingOf(Name);
}

public enum Blending { None, Alpha, Premultiplied, Add, Multiply }
public enum Culling { Back, Front, None }

/// <summary>
/// A way to draw surfaces, read from a text in content/shaders. The text is GLSL; its #pragma lines say what materials
/// can set and how the surface is drawn. docs/drawing.md lists them.
/// </summary>
public sealed class Shader
{
    /// <summary>Any shader can have them; they decide how a material is drawn, and with what.</summary>
    public const string CutOutKeyword = "_ALPHATEST_ON", BlendKeyword = "_ALPHABLEND_ON", DoubleSidedKeyword = "_DOUBLE_SIDED";

    public const int SkyQueue = 1000, CutOutQueue = 2450, BlendedQueue = 3000;

    private static readonly Dictionary<string, int> Queues = new()
    {
        ["sky"] = SkyQueue,
        ["solid"] = 2000,
        ["cutout"] = CutOutQueue,
        ["blended"] = BlendedQueue,
        ["overlay"] = 4000,
    };

    private readonly List<ShaderProperty> _properties = [];
    private readonly List<string> _keywords = [CutOutKeyword, BlendKeyword];

    private Shader(string file, string text) => (File, Text) = (file, text);

    public string Name { get; private set; } = "";
    public string File { get; }
    public IReadOnlyList<ShaderProperty> Properties => _properties;

    /// <summary>What materials can switch on; each becomes a #define.</summary>
    public IReadOnlyList<string> Keywords => _keywords;

    /// <summary>For materials that name no render queue of their own.</summary>
    public int Queue { get; private set; } = Queues["solid"];
    public Blending Blending { get; private set; }
    public Culling Culling { get; private set; }

    /// <summary>False for what shows through everything in front of it.</summary>
    public bool TestsDepth { get; private set; } = true;
    public bool CastsShadows { get; private set; } = true;

    /// <summary>False for what looks the same in any light; it cannot use library/lighting.glsl.</summary>
    internal bool IsLit { get; private set; } = true;

    internal bool MovesVertices => Text.Contains("#ifdef VERTEX");

    /// <summary>It asks how far the solid things behind a pixel are.</summary>
    internal bool ReadsDepth => Text.Contains("solidDistance()") || Text.Contains("solidDepth");

    /// <summary>Its own text, after the library texts that it includes.</summary>
    internal string Text { get; private set; }

    public ShaderProperty? Find(string property) => _properties.Find(known => known.Name == property);

    /// <summary>Fails with a sentence that names the file and the line.</summary>
    internal static Shader Parse(string file, string text)
    {
        var shader = new Shader(file, text);
        shader.TakePragmas(file, text);
        return shader.Name.Length > 0 ? shader : throw new FormatException($"{file} has no line \"#pragma shader NAME\".");
    }

    private void TakePragmas(string file, string text)
    {
        var number = 0;
        foreach (var line in text.AsSpan().EnumerateLines())
        {
            number++;
            if (!line.StartsWith("#pragma ")) continue;
            var words = line[8..].ToString().Split(' ', StringSplitOptions.RemoveEmptyEntries);
            try { Take(words); }
            catch (Exception failure)
                when (failure is FormatException or KeyNotFoundException or ArgumentException or IndexOutOfRangeException)
            {
                throw new FormatException($"{file}, line {number}: \"{line}\" cannot be read. {failure.Message}");
            }
        }
    }

    private void Take(string[] words)
    {
        switch (words[0])
        {
            case "shader": Name = string.Join(' ', words[1..]); break;
            case "include": Include(words[1]); break;
            case "float": Add(ShaderPropertyKind.Float, words, 1); break;
            case "vector": Add(ShaderPropertyKind.Vector, words, 4); break;
            case "color": Add(ShaderPropertyKind.Color, words, 4); break;
            case "texture": _properties.Add(new ShaderProperty(ShaderPropertyKind.Texture, words[1], default, words[2])); break;
            case "cube": _properties.Add(new ShaderProperty(ShaderPropertyKind.Cube, words[1], default, words[2])); break;
            case "keywords": _keywords.AddRange(words[1..]); break;
            case "queue": Queue = Queues[words[1]]; break;
            case "blend": Blending = Enum.Parse<Blending>(words[1], ignoreCase: true); break;
            case "cull": Culling = Enum.Parse<Culling>(words[1], ignoreCase: true); break;
            case "depth": TestsDepth = words[1] == "ignored" ? false : throw new FormatException("Depth can only be \"ignored\"."); break;
            case "shadows": CastsShadows = words[1] == "none" ? false : throw new FormatException("Shadows can only be \"none\"."); break;
            case "light": IsLit = words[1] == "none" ? false : throw new FormatException("Light can only be \"none\"."); break;
            default: throw new FormatException($"\"{words[0]}\" is not known.");
        }
    }

    private void Include(string library)
    {
        var text = Shaders.Library(library);
        TakePragmas(library, text);
        Text = $"#line 1 0\n{text}\n#line 1 1\n{Text}";
    }

    private void Add(ShaderPropertyKind kind, string[] words, int count)
    {
        var numbers = new float[4];
        for (var i = 0; i < count; i++) numbers[i] = float.Parse(words[2 + i], CultureInfo.InvariantCulture);
        _properties.Add(new ShaderProperty(kind, words[1], new Vector4(numbers), ""));
    }
}

using System.Numerics;
using System.Text;

namespace Kovra.Engine;

/// <summary>
/// How the values of a material lie in the memory of the GPU: vectors first, then the tiling of each texture, then
/// single numbers. The same order declares them to the shader.
/// </summary>
internal static class MaterialLayout
{
    public static string Declare(Shader shader)
    {
        var text = new StringBuilder();
        if (shader.Properties.Any(property => property.Kind != ShaderPropertyKind.Cube))
        {
            text.Append("layout(std140) uniform Material {\n");
            foreach (var property in shader.Properties)
                if (IsVector(property)) text.Append($"    vec4 {property.Name};\n");
            foreach (var property in shader.Properties)
                if (property.Kind == ShaderPropertyKind.Texture) text.Append($"    vec4 {Material.TilingOf(property.Name)};\n");
            foreach (var property in shader.Properties)
                if (property.Kind == ShaderPropertyKind.Float) text.Append($"    float {property.Name};\n");
            text.Append("};\n");
        }
        foreach (var property in shader.Properties)
        {
            if (property.IsTexture)
                text.Append($"uniform {(property.Kind == ShaderPropertyKind.Cube ? "samplerCube" : "sampler2D")} {property.Name};\n");
            if (property.Kind == ShaderPropertyKind.Texture && property.Name == Material.MainTexture) text.Append("#define TILED\n");
        }
        return text.ToString();
    }

    public static float[] Fill(Shader shader, Func<string, Vector4?> valueOf)
    {
        var numbers = new List<float>();
        foreach (var property in shader.Properties)
            if (IsVector(property)) Add(property.Kind == ShaderPropertyKind.Color ? ToLight(valueOf(property.Name) ?? property.Default)
                : valueOf(property.Name) ?? property.Default);
        foreach (var property in shader.Properties)
            if (property.Kind == ShaderPropertyKind.Texture) Add(valueOf(Material.TilingOf(property.Name)) ?? new Vector4(1, 1, 0, 0));
        foreach (var property in shader.Properties)
            if (property.Kind == ShaderPropertyKind.Float) numbers.Add((valueOf(property.Name) ?? property.Default).X);
        // The GPU reads whole groups of four.
        while (numbers.Count % 4 != 0) numbers.Add(0);
        return [.. numbers];

        void Add(Vector4 value) => numbers.AddRange([value.X, value.Y, value.Z, value.W]);
    }

    private static bool IsVector(ShaderProperty property) => property.Kind is ShaderPropertyKind.Vector or ShaderPropertyKind.Color;

    private static Vector4 ToLight(Vector4 color) => new Color(color.X, color.Y, color.Z, color.W).Linear.ToVector();
}

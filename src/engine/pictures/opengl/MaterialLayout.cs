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

    /// <summary>Makes a new array only when the old one does not fit.</summary>
    public static void Fill(Shader shader, Func<string, Vector4?> valueOf, ref float[] numbers)
    {
        // Counted by hand: this runs in every frame in which a lamp flickers.
        var (properties, vectors, textures, singles) = (shader.Properties, 0, 0, 0);
        for (var i = 0; i < properties.Count; i++)
            if (IsVector(properties[i])) vectors++;
            else if (properties[i].Kind == ShaderPropertyKind.Texture) textures++;
            else if (properties[i].Kind == ShaderPropertyKind.Float) singles++;
        var (vector, tiling, single) = (0, vectors * 4, (vectors + textures) * 4);
        // The GPU reads whole groups of four.
        var length = single + (singles + 3) / 4 * 4;
        if (numbers.Length != length) numbers = new float[length];

        for (var i = 0; i < properties.Count; i++)
        {
            var property = properties[i];
            if (IsVector(property))
            {
                var value = valueOf(property.Name) ?? property.Default;
                (property.Kind == ShaderPropertyKind.Color ? ToLight(value) : value).CopyTo(numbers, vector);
                vector += 4;
            }
            else if (property.Kind == ShaderPropertyKind.Texture)
            {
                (valueOf(property.Tiling) ?? new Vector4(1, 1, 0, 0)).CopyTo(numbers, tiling);
                tiling += 4;
            }
            else if (property.Kind == ShaderPropertyKind.Float) numbers[single++] = (valueOf(property.Name) ?? property.Default).X;
        }
    }

    private static bool IsVector(ShaderProperty property) => property.Kind is ShaderPropertyKind.Vector or ShaderPropertyKind.Color;

    private static Vector4 ToLight(Vector4 color) => new Color(color.X, color.Y, color.Z, color.W).Linear.ToVector();
}

/*
 * Builds a Material from the entries of a map. Read settles the shader first, since it decides
 * which properties and keywords are valid, and then applies the other entries in the order in
 * which they stand. Keys other than "shader", "queue" and "keywords" go to ReadProperty, which
 * finds the shader's property by name and leaves the value to SetProperty. Mistakes are reported
 * to the context, and the caller gets a material in any case.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Reads materials: a shader and values for its properties. "color" is enough for "_Color", and what a shader only looks
/// at when a keyword is on switches that on.
/// </summary>
internal sealed class MaterialReader(DocumentContext context, ValueReader values)
{
    /// <summary>
    /// Either of the two emission properties is enough to switch on the same keyword.
    /// </summary>
    private static readonly Dictionary<string, string> KeywordsOfProperties = new()
    {
        ["_BumpMap"] = "_NORMALMAP",
        ["_MetallicGlossMap"] = "_METALLICGLOSSMAP",
        ["_OcclusionMap"] = "_OCCLUSION",
        ["_EmissionColor"] = "_EMISSION",
        ["_EmissionMap"] = "_EMISSION",
    };

    public Material Read(Node node, ObjectPlan plan)
    {
        var entries = context.Entries(node, plan, "A material") ?? [];
        var shaderNode = entries.FirstOrDefault(entry => entry.Key.Text == "shader").Value;
        // Without a "shader" entry, or with one that is not text, the standard shader is used.
        var material = new Material(shaderNode is TextNode { Text: var name } ? name : Shaders.Standard);
        // Without a shader no key can be checked, so the other entries are left unread and only
        // this one mistake is reported.
        if (Shaders.Find(material.Shader) is not { } shader)
        {
            context.Report(node, plan, $"There is no shader \"{material.Shader}\".{NearestName.Hint(material.Shader, Shaders.Names)}");
            return material;
        }
        foreach (var (key, value) in entries)
            switch (key.Text)
            {
                case "shader": break;
                case "queue": material.RenderQueue = values.Read<int>(value, plan) ?? -1; break;
                case "keywords": ReadKeywords(material, shader, value, plan); break;
                default: ReadProperty(material, shader, key, value, plan); break;
            }
        return material;
    }

    private void ReadKeywords(Material material, Shader shader, Node node, ObjectPlan plan)
    {
        // The double-sided keyword is accepted for every shader, beside those it lists. A single
        // keyword may stand without a list.
        string[] known = [.. shader.Keywords, Shader.DoubleSidedKeyword];
        foreach (var item in node is ListNode list ? list.Items : [node])
            if (item is TextNode { Text: var keyword } && known.Contains(keyword)) material.SetKeyword(keyword, true);
            else context.Report(item, plan, $"The shader knows no such keyword, only {string.Join(", ", known)}.");
    }

    /// <summary>
    /// Real properties come first; only when none matches is the key tried as the tiling of a
    /// texture. A tiling that cannot be read becomes 1 by 1.
    /// </summary>
    private void ReadProperty(Material material, Shader shader, TextNode key, Node node, ObjectPlan plan)
    {
        if (shader.Properties.FirstOrDefault(property => IsCalled(property.Name, key.Text)) is { } property)
        {
            if (KeywordsOfProperties.TryGetValue(property.Name, out var keyword)) material.SetKeyword(keyword, true);
            SetProperty(material, property, node, plan);
        }
        else if (shader.Properties.FirstOrDefault(
            texture => texture.IsTexture && IsCalled(Material.TilingOf(texture.Name), key.Text)) is { } texture)
            material.SetTiling(texture.Name, values.Read<Vector2>(node, plan) ?? Vector2.One, default);
        else context.Report(key, plan,
            $"The shader has no \"{key.Text}\".{NearestName.Hint(key.Text, shader.Properties.Select(known => ShortName(known.Name)))}");
    }

    /// <summary>
    /// A value that cannot be read gives null, so its case does not match and the property is not
    /// set.
    /// </summary>
    private void SetProperty(Material material, ShaderProperty property, Node node, ObjectPlan plan)
    {
        switch (property.Kind)
        {
            case ShaderPropertyKind.Float when values.Read<float>(node, plan) is { } number:
                material.SetFloat(property.Name, number);
                break;
            case ShaderPropertyKind.Vector when values.Read<Vector4>(node, plan) is { } vector:
                material.SetVector(property.Name, vector);
                break;
            case ShaderPropertyKind.Color when values.Read<Color>(node, plan) is { } color:
                material.SetColor(property.Name, color);
                // An alpha of 0.5 switches blending on. An alpha of 1 does not switch it off, so
                // the keyword may also come from "keywords".
                if (property.Name == Material.MainColor && color.A < 1) material.SetKeyword(Shader.BlendKeyword, true);
                break;
            case ShaderPropertyKind.Texture or ShaderPropertyKind.Cube when node is TextNode { IsEmpty: false, Text: var name }:
                context.FindAsset(typeof(Texture), name, node, plan, texture => material.SetTexture(property.Name, (Texture?)texture));
                break;
        }
    }

    /// <summary>
    /// Case does not matter, so "_Color", "color" and "Color" all fit "_Color".
    /// </summary>
    private static bool IsCalled(string property, string name) =>
        property.Equals(name, StringComparison.OrdinalIgnoreCase) || ShortName(property).Equals(name, StringComparison.OrdinalIgnoreCase);

    /// <summary>
    /// "_BumpMap" becomes "bumpMap". The name needs at least one character that is no underscore,
    /// or name[0] throws. The pattern matches in any case and only serves to name the trimmed text.
    /// </summary>
    private static string ShortName(string property) =>
        property.TrimStart('_') is var name ? char.ToLowerInvariant(name[0]) + name[1..] : "";
}

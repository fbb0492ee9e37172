using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Reads materials: the name of a shader, and values for its properties. What a value is shows in how it is written: a
/// colour, one number or several, or else the name of a texture.
/// </summary>
internal sealed class MaterialReader(DocumentContext context)
{
    public Material Read(Node node, ObjectPlan plan)
    {
        var material = new Material("");
        foreach (var (key, value) in context.Entries(node, plan, "A material") ?? [])
            switch (key.Text)
            {
                case "shader" when value is TextNode shader: material.Shader = shader.Text; break;
                case "queue" when value is TextNode { Text: var queue } && int.TryParse(queue, out var number): material.RenderQueue = number; break;
                case "keywords" when value is ListNode keywords:
                    foreach (var keyword in keywords.Items.OfType<TextNode>()) material.SetKeyword(keyword.Text, true);
                    break;
                default: ReadProperty(material, key.Text, value, plan); break;
            }
        if (material.Shader.Length == 0) context.Report(node, plan, "A material needs a \"shader\".");
        return material;
    }

    private void ReadProperty(Material material, string name, Node node, ObjectPlan plan)
    {
        var text = node is ListNode list ? string.Join(",", list.Items.OfType<TextNode>().Select(item => item.Text)) : (node as TextNode)?.Text ?? "";
        if (TextValue.TryRead(text, typeof(Color), out var color)) material.SetColor(name, (Color)color!);
        else if (TextValue.TryRead(text, typeof(float), out var number)) material.SetFloat(name, (float)number!);
        else if (ReadVector(text) is { } vector) material.SetVector(name, vector);
        else if (text.Length > 0) context.FindAsset(typeof(Texture), text, node, plan, texture => material.SetTexture(name, (Texture?)texture));
        else context.Report(node, plan, $"\"{name}\": Write a number, a colour such as \"#FFB35C\", or the name of a texture.");
    }

    private static Vector4? ReadVector(string text) =>
        TextValue.TryRead(text, typeof(Vector2), out var two) ? new Vector4((Vector2)two!, 0, 0)
        : TextValue.TryRead(text, typeof(Vector3), out var three) ? new Vector4((Vector3)three!, 0)
        : TextValue.TryRead(text, typeof(Vector4), out var four) ? (Vector4)four!
        : null;
}

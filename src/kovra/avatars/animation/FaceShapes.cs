using Kovra.Engine;

/// <summary>One movement of a face, such as an eyelid, on all the parts that take part in it.</summary>
internal sealed class FaceShapes
{
    private readonly List<(SkinnedMeshRenderer Renderer, int Shape)> _shapes = [];

    public int Count => _shapes.Count;

    /// <summary>Forgets the former parts. Those that lack the shape are left out.</summary>
    public void Bind(List<SkinnedMeshRenderer> parts, string? shapeName)
    {
        _shapes.Clear();
        if (string.IsNullOrEmpty(shapeName)) return;
        foreach (var part in parts)
            if (part.Mesh.OrNone()?.FindBlendShape(shapeName) is >= 0 and var shape) _shapes.Add((part, shape));
    }

    /// <summary>0 to 100.</summary>
    public void SetWeight(float weight)
    {
        foreach (var (renderer, shape) in _shapes) renderer.OrNone()?.SetWeight(shape, weight);
    }
}

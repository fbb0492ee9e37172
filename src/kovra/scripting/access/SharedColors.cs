using System.Runtime.CompilerServices;
using Kovra.Engine;

namespace Kovra.Scripting;

/// <summary>The colours that shared materials had before a script changed them. Those of the program outlive the room.</summary>
internal sealed class SharedColors
{
    private readonly ConditionalWeakTable<Material, StrongBox<Color>> _before = [];

    public void Remember(Material material) => _before.GetOrAdd(material, static first => new(first.GetColor(Material.MainColor)));

    public void Restore()
    {
        foreach (var (material, color) in _before) material.SetColor(Material.MainColor, color.Value);
    }
}

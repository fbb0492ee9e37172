using System.Reflection;

namespace Kovra.ContentTool;

/// <summary>Documents name components by their classes, which are known once their assemblies are loaded.</summary>
internal static class ComponentsOfProgram
{
    public static void Load()
    {
        foreach (var assembly in new[] { "Kovra.Netcode", "Kovra" }) Assembly.Load(assembly);
        ProjectLayers.Name();
    }
}

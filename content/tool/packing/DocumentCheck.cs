using Kovra.Engine;

namespace Kovra.ContentTool;

/// <summary>Reads all scenes and templates as the program will, and sees what is wrong with them and which bundles they need.</summary>
internal sealed class DocumentCheck(PackFiles files)
{
    private readonly List<string> _mistakes = [];

    /// <summary>For each bundle all that have to be there with it, itself first.</summary>
    public Dictionary<string, string[]> Run(out IReadOnlyList<string> mistakes)
    {
        ComponentsOfProgram.Load();
        var dataFolder = Directory.CreateTempSubdirectory("kovra-content-");
        Log.Written += Note;
        try
        {
            using var world = new World(new LaunchSettings { DataFolder = dataFolder.FullName });
            var uses = files.ByPack.ToDictionary(pack => pack.Key, pack => FindUses(pack.Select(file => file.File)));
            mistakes = _mistakes;
            return uses.Keys.ToDictionary(pack => pack, pack => Reach(pack, uses));
        }
        finally
        {
            Log.Written -= Note;
            dataFolder.Delete(recursive: true);
        }
    }

    private string[] FindUses(IEnumerable<string> names)
    {
        using var resources = new Resources(files, Resources.Shipped);
        foreach (var name in names)
        {
            if (name.EndsWith(".scene.yaml", StringComparison.Ordinal)) resources.Load<SceneDocument>(name)?.Prepare();
            else if (name.EndsWith(".template.yaml", StringComparison.Ordinal)) resources.Load<Template>(name)?.Prepare();
            else if (name.EndsWith(".material.yaml", StringComparison.Ordinal)) resources.Load<Material>(name);
        }
        return files.TakeAsked();
    }

    private static string[] Reach(string pack, Dictionary<string, string[]> uses)
    {
        var reached = new List<string> { pack };
        for (var i = 0; i < reached.Count; i++) reached.AddRange(uses[reached[i]].Except(reached).ToArray());
        return [.. reached];
    }

    private void Note(LogLevel level, string text)
    {
        lock (_mistakes)
            if (level == LogLevel.Error && !_mistakes.Contains(text)) _mistakes.Add(text);
    }
}

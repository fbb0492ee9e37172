using System.Text.Json;
using Kovra.Scripting;

namespace Kovra.ContentTool;

/// <summary>
/// The scripts of a room are the Lua files in the folder of its scene and below. They go into no bundle: the content service
/// offers them under the scene's name, with a manifest.
/// </summary>
internal sealed class RoomScripts(PackFiles files)
{
    /// <summary>The template that runs them.</summary>
    private const string Host = "RoomScripts";

    private static readonly JsonSerializerOptions Readable = new() { WriteIndented = true };

    private readonly PackedAsset[] _rooms = [.. files.Assets.Where(asset => asset.IsRoom)];

    public IEnumerable<string> FindMistakes()
    {
        foreach (var (file, path) in files.Scripts)
        {
            if (!_rooms.Any(room => file.StartsWith(FolderOf(room), StringComparison.Ordinal)))
                yield return $"{file}: It belongs to no room. Move it beside a scene.";
            else if (ScriptCompiler.FindMistake(file, File.ReadAllText(path)) is { } mistake) yield return mistake;
        }
        foreach (var room in _rooms.Where(room => ScriptsOf(room).Any() && !HasScriptHost(room)))
            yield return $"{room.File}: Nothing would run its scripts. Add \"- template: {Host}\" to its objects.";
    }

    /// <summary>Each file to serve, by its path below the folder of all scripts.</summary>
    public IEnumerable<(string File, byte[] Bytes)> Served()
    {
        foreach (var room in _rooms.Where(room => ScriptsOf(room).Any()))
        {
            var scene = Path.GetFileName(room.Name);
            foreach (var (name, path) in ScriptsOf(room)) yield return ($"{scene}/{name}", File.ReadAllBytes(path));
            var manifest = new { scripts = ScriptsOf(room).Select(script => script.Name) };
            yield return ($"{scene}/{LuaEngineConfig.manifestEndpoint}", JsonSerializer.SerializeToUtf8Bytes(manifest, Readable));
        }
    }

    private static string FolderOf(PackedAsset room) => room.File[..(room.File.LastIndexOf('/') + 1)];

    private IEnumerable<(string Name, string Path)> ScriptsOf(PackedAsset room) =>
        from script in files.Scripts
        where script.Key.StartsWith(FolderOf(room), StringComparison.Ordinal)
        select (script.Key[FolderOf(room).Length..], script.Value);

    /// <summary>By a look at the documents of its bundle: it is here for the author who forgot it altogether.</summary>
    private bool HasScriptHost(PackedAsset room) =>
        files.ByPack.Single(pack => pack.Key == room.Pack)
            .Where(file => file.File.EndsWith(".yaml", StringComparison.Ordinal))
            .Select(file => File.ReadAllText(file.Path))
            .Any(text => text.Contains(Host) || text.Contains(nameof(LuaEngine)));
}

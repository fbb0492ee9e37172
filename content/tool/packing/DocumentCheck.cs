/*
 * Loads the shipped documents and those of the bundles inside a throwaway world and gathers what
 * goes wrong. Packing calls Run once: it checks the shipped files, then each bundle, then looks
 * for rooms that share an address. Loading and CheckRoom report through the log, and Note collects
 * the errors from there for as long as Run listens. While a bundle is read, PackFiles notes which
 * bundles are opened, and Reach follows these notes to the full set that each bundle needs.
 * NetworkPresets is filled on the way, so it is complete only after Run.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.ContentTool;

/// <summary>
/// Reads the shipped documents and all that is in the bundles as the program will, and sees what is wrong with them and
/// which bundles they need.
/// </summary>
internal sealed class DocumentCheck(PackFiles files, IAssetSource shipped)
{
    /// <summary>
    /// Starts with the files that PackFiles turned away. Run hands out this same list, not a copy.
    /// </summary>
    private readonly List<string> _mistakes = [.. files.Misplaced];

    /// <summary>Of each document, also where a template that it uses has named it.</summary>
    public Dictionary<string, RoomNetworkPreset> NetworkPresets { get; } = [];

    /// <summary>For each bundle all that have to be there with it, itself first.</summary>
    public Dictionary<string, string[]> Run(out IReadOnlyList<string> mistakes)
    {
        ComponentsOfProgram.Load();
        var dataFolder = Directory.CreateTempSubdirectory("kovra-content-");
        // Listening starts before the world is made, so errors from its start count too. The event
        // outlives this object, hence the removal in the finally block.
        Log.Written += Note;
        try
        {
            // Disposed when the try block is left, which is before the finally block deletes its
            // data folder.
            using var world = new World(new LaunchSettings { DataFolder = dataFolder.FullName });
            CheckShipped();
            var uses = files.ByPack.ToDictionary(pack => pack.Key, pack => FindUses(pack.Key));
            // A room's address drops its folder and its capitals: a/Lobby.scene.yaml and
            // b/lobby.scene.yaml would both be rooms/lobby.
            foreach (var rooms in files.Assets.Where(asset => asset.IsRoom).GroupBy(room => room.Address).Where(rooms => rooms.Count() > 1))
                _mistakes.Add($"{string.Join(" and ", rooms.Select(room => room.File))}: Only one room can have the address {rooms.Key}.");
            mistakes = _mistakes;
            return uses.Keys.ToDictionary(pack => pack, pack => Reach(pack, uses));
        }
        finally
        {
            Log.Written -= Note;
            dataFolder.Delete(recursive: true);
        }
    }

    private void CheckShipped()
    {
        using var resources = new Resources(shipped);
        foreach (var file in shipped.Files.Where(file => file.EndsWith(".yaml", StringComparison.Ordinal)).Order(StringComparer.Ordinal))
        {
            // A file of settings does not say which class it fills. It is read with the document that names it.
            var type = file.EndsWith(".clip.yaml", StringComparison.Ordinal) ? typeof(AnimationClip) : PackedAsset.Of(file)?.Kind.Type;
            // A file that PackedAsset does not know has no type and is passed over.
            if (type != null) (resources.Load(type, file) as Document)?.Prepare();
        }
    }

    /// <summary>
    /// One bundle at a time: taking the asked bundles at the end also empties the set, so that the
    /// next bundle starts from nothing.
    /// </summary>
    private string[] FindUses(string pack)
    {
        using var resources = new Resources(files, Resources.Shipped);
        foreach (var asset in files.Assets.Where(asset => asset.Pack == pack))
        {
            var loaded = resources.Load(asset.Kind.Type, asset.File);
            if (loaded is not Document document) continue;
            document.Prepare();
            if (document.Find<KovraRoomSettings>()?.ValueOf(nameof(KovraRoomSettings.networkPreset)) is RoomNetworkPreset preset)
                NetworkPresets[asset.File] = preset;
            // A room that already has mistakes is left out, or it would also be blamed for
            // components that could not be read.
            if (document is SceneDocument { Mistakes.Count: 0 } room) CheckRoom(asset.File, room);
        }
        return files.TakeAsked();
    }

    private static void CheckRoom(string file, SceneDocument room)
    {
        if (room.Find<NetworkManager>() == null)
            Log.Error($"{file}: Nobody can enter this room. Add \"- template: RoomSession\" to its objects.");
        if (room.Find<StartPosition>() == null)
            Log.Error($"{file}: People have no place to arrive. Give an object a \"StartPosition:\".");
        if (room.Find<VoiceZone>() != null && room.Find<VoiceRoomAudioSettings>() == null)
            Log.Error($"{file}: Everybody would hear those in its talking circles. Give an object a \"VoiceRoomAudioSettings:\".");
        if (room.Find<RealmZone>() != null && room.Find<RealmRoomSettings>() == null)
            Log.Error($"{file}: Everybody would see and hear those in its realms. Give an object a \"RealmRoomSettings:\".");
    }

    /// <summary>
    /// Follows uses of uses. With a using b, b using c and c using a, the list for a grows from a
    /// to a, b and then a, b, c. Known names are not added again, so circles come to an end.
    /// </summary>
    private static string[] Reach(string pack, Dictionary<string, string[]> uses)
    {
        var reached = new List<string> { pack };
        // The list grows while the loop runs, so its count is read anew each time.
        for (var i = 0; i < reached.Count; i++) reached.AddRange(uses[reached[i]].Except(reached).ToArray());
        return [.. reached];
    }

    private void Note(LogLevel level, string text)
    {
        // The same file may be read for several bundles, and its error is to be listed once.
        lock (_mistakes)
            if (level == LogLevel.Error && !_mistakes.Contains(text)) _mistakes.Add(text);
    }
}

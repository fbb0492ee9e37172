using Kovra.Engine;

/// <summary>The first scene of a room server. The network manager in it does the rest.</summary>
public static class RoomServerStart
{
    /// <summary>Opens the room that the launch settings name. A server that has none ends.</summary>
    public static void Open(World world)
    {
        var room = world.Settings.Room;
        try
        {
            PackedScene.Open(world, FindCatalog(), room.Contains('/') ? room : $"rooms/{room.ToLowerInvariant()}");
            if (MultiPlatformNetworkManager.singleton != null) return;
            Log.Error($"Nobody can enter {room}: it has no network manager. Add the template RoomSession to its scene.");
        }
        catch (Exception failure) when (failure is IOException or InvalidDataException or UnauthorizedAccessException)
        {
            Log.Error($"The room {room} cannot be opened. {failure.Message}");
        }
        world.MainLoop.Quit(1);
    }

    private static string FindCatalog() =>
        ShippedContent.Folders("served").Select(folder => Path.Combine(folder, "Android", "catalog.json")).FirstOrDefault(File.Exists)
        ?? throw new FileNotFoundException("No rooms are packed yet. \"./run content\" does that.");
}

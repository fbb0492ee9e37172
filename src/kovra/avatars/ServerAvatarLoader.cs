using Kovra.Engine;

/// <summary>Keeps the models of avatars on disk, so that a room can show them without a download.</summary>
public static class ServerAvatarLoader
{
    public static async Task PrepareCachedGlbAsync(int avatarId, string? modelUrl, CancellationToken ct = default)
    {
        if (avatarId <= 0 || string.IsNullOrEmpty(modelUrl)) return;
        var folder = Directory.CreateDirectory(Path.Combine(World.Current.Data.Path, "Avatars"));
        var file = Path.Combine(folder.FullName, $"{avatarId}.glb");
        if (File.Exists(file)) return;
        var answer = await Http.Send(new HttpRequest("GET", modelUrl) { SaveTo = file }, ct);
        if (!answer.Succeeded) Log.Error($"[ServerAvatarLoader] Download failed: {modelUrl} — {answer.Error} (HTTP {answer.Status})");
    }
}

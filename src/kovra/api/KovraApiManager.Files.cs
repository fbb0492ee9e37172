using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.API;

// The user's files, and pictures.
public sealed partial class KovraApiManager
{
    /// <summary>Of one type or of all; null after a failure.</summary>
    public async Task<List<FileData>?> LoadUserFilesAsync(string? type = null, CancellationToken ct = default)
    {
        var response = await Api.GetUserFilesAsync(type, ct);
        // A backend may say "none" with an empty answer.
        return response is { IsSuccess: true, Data: null } ? [] : ListOf(response, answer => answer.files, "user files");
    }

    public Task<Picture?> LoadSpriteFromUrl(string? url) => EngineRunner.LoadSpriteAsync(url);

    public void DownloadImage(string? url, Action<Picture?>? callback) => EngineRunner.DownloadImage(url, callback);

    public void UploadFile(string name, byte[] fileBytes, string fileName, string mimeType, Action<bool, string>? callback) =>
        EngineRunner.UploadFile(name, fileBytes, fileName, mimeType, callback);

    public void GetAddressableByRoomName(string roomName, Action<RoomResponse>? onSuccess, Action<string>? onError) =>
        EngineRunner.GetAddressableByRoomName(roomName, onSuccess, onError);
}

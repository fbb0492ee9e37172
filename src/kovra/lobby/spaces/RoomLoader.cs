/*
 * LoadRoom builds the request, waits over as many frames as the transfer needs, and hands a
 * successful answer to LogRoom; failures of the transfer and of the parsing both end as an error
 * in the log.
 */
using System.Text.Json;
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>Asks the lookup service where a room is, and writes the answer to the log.</summary>
public sealed class RoomLoader : Behaviour
{
    /// <summary>
    /// The serializer skips public fields unless told to include them.
    /// </summary>
    private static readonly JsonSerializerOptions Json = new() { IncludeFields = true };

    /// <summary>Without it, the service of the launch settings.</summary>
    public string apiUrl = "";

    public IEnumerator<Wait> LoadRoom(string roomName)
    {
        var service = apiUrl.Length > 0 ? apiUrl : ApiConfig.GET_ADDRESABLE_PATH;
        // Escaping keeps the name a single path segment: "A/B" is sent as "A%2FB". Trimming avoids
        // a double slash.
        var transfer = Http.Get($"{service.TrimEnd('/')}/{Uri.EscapeDataString(roomName)}");
        yield return Wait.Until(() => transfer.IsDone);
        var answer = transfer.Answer.Result;
        if (answer.Succeeded) LogRoom(answer.Text);
        else Log.Error($"Failed to get room: {answer.Error}");
    }

    private static void LogRoom(string json)
    {
        try
        {
            // The JSON text "null" parses to no object, hence the null checks below.
            var room = JsonSerializer.Deserialize<RoomResponse>(json, Json);
            Log.Info($"Room: {room?.room}");
            Log.Info($"Scene Address: {room?.scene_address}");
            Log.Info($"Catalog URL: {room?.catalog_url}");
            Log.Info($"Platform: {room?.build_target}");
        }
        catch (JsonException failure) { Log.Error($"Failed to get room: {failure.Message}"); }
    }
}

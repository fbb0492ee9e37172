using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Text.Json;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.API;

/// <summary>
/// Fetches and sends what is no JSON: pictures, which are loaded once and kept, bundles, and the user's files. Calls back on
/// the main loop. Survives scene changes.
/// </summary>
public sealed partial class ApiEngineRunner : Behaviour
{
    private const int MaxConcurrentImageDownloads = 4;
    private const int ImageDownloadRetries = 2;
    private const float SecondsBetweenTries = 0.25f;

    private static readonly JsonSerializerOptions LookupJson = new() { IncludeFields = true, PropertyNameCaseInsensitive = true };
    private static readonly BypassCertificateHandler Certificates = new();

    // Not a service of the world: other threads ask for it, and services are for the main loop alone.
    private static readonly ConditionalWeakTable<World, ConcurrentQueue<Action>> MainThreadQueues = [];

    private readonly Dictionary<string, Picture> _imageCache = [];

    /// <summary>Who waits for a picture, from the first request to the end of its download.</summary>
    private readonly Dictionary<string, List<Action<Picture?>>> _imageRequests = [];
    private readonly Queue<string> _imageQueue = [];
    private int _activeImageDownloads;

    public static ApiEngineRunner Instance => SceneSingleton.GetOrCreate<ApiEngineRunner>();

    /// <summary>From any thread. Actions run in the order in which they came, in the next frame at the latest.</summary>
    public static void RunOnMainThread(Action? action)
    {
        if (action == null) return;
        var world = World.Current;
        MainThreadQueues.GetOrCreateValue(world).Enqueue(action);
        // Only the main loop may make the runner.
        world.MainThread.Post(static () => _ = Instance);
    }

    /// <summary>Also runs what these actions queue. After one that fails, the rest waits for the next frame.</summary>
    public static void DrainMainThreadQueue()
    {
        var queue = MainThreadQueues.GetOrCreateValue(World.Current);
        while (queue.TryDequeue(out var action)) action();
    }

    /// <summary>Gives a picture that others may use as well, or none when it cannot be had. At once when it is known already.</summary>
    public void DownloadImage(string? url, Action<Picture?>? onComplete)
    {
        onComplete ??= static _ => { };
        if (MediaUrlUtility.NormalizeMediaUrl(url) is not { } address) onComplete(null);
        else if (_imageCache.TryGetValue(address, out var known) && known.Exists()) onComplete(known);
        else if (_imageRequests.TryGetValue(address, out var waiting)) waiting.Add(onComplete);
        else
        {
            _imageRequests.Add(address, [onComplete]);
            _imageQueue.Enqueue(address);
            TryStartImageDownloads();
        }
    }

    /// <summary>The same for those who would rather await it.</summary>
    public Task<Picture?> LoadSpriteAsync(string? url)
    {
        var done = new TaskCompletionSource<Picture?>();
        DownloadImage(url, done.SetResult);
        return done.Task;
    }

    /// <summary>Adds a file to the user's library. Tells what the backend answered, or what went wrong.</summary>
    public void UploadFile(string name, byte[] fileBytes, string fileName, string mimeType, Action<bool, string>? onComplete)
    {
        var address = $"{ApiConfig.BASE_URL}{ApiConfig.V1}/uploadUserFile";
        var request = new HttpRequest("POST", address)
        {
            Body = HttpBody.Multipart(HttpPart.Text("name", name), HttpPart.File("file", fileBytes, fileName, mimeType)),
            TimeLimit = null, // A long film on a slow line is no mistake.
            CertificateHandler = Certificates,
        };
        MediaUrlUtility.ApplyAuthHeaderIfNeeded(request, address);
        StartRoutine(Fetch(request, answer => onComplete?.Invoke(answer.Succeeded, answer.Succeeded ? answer.Text : answer.Error)));
    }

    /// <summary>Asks the lookup service where the room of this name is.</summary>
    public void GetAddressableByRoomName(string roomName, Action<RoomResponse>? onSuccess, Action<string>? onError)
    {
        var request = new HttpRequest("GET", ApiConfig.GET_ADDRESABLE_PATH + roomName) { TimeLimit = TimeSpan.FromSeconds(10) };
        Log.Info($"[AddressableService] Fetching: {request.Address}");
        StartRoutine(Fetch(request, answer =>
        {
            if (!answer.Succeeded)
            {
                Log.Error($"[AddressableService] Request failed: {answer.Error}");
                onError?.Invoke(answer.Error);
            }
            else if (ReadRoom(answer.Text) is { } room) onSuccess?.Invoke(room);
            else onError?.Invoke("Failed to parse room data");
        }));
    }

    protected override void OnCreated()
    {
        if (SceneSingleton.Register(this)) SceneObject.KeepAcrossScenes();
    }

    protected override void Tick() => DrainMainThreadQueue();

    private void TryStartImageDownloads()
    {
        while (_activeImageDownloads < MaxConcurrentImageDownloads && _imageQueue.TryDequeue(out var address))
        {
            _activeImageDownloads++;
            StartRoutine(DownloadImageRoutine(address));
        }
    }

    private IEnumerator<Wait> DownloadImageRoutine(string address)
    {
        Log.Info($"[{nameof(ApiEngineRunner)}] Downloading image: {address}");
        Picture? picture = null;
        var error = "";
        for (var attempt = 1; picture == null && attempt <= ImageDownloadRetries; attempt++)
        {
            if (attempt > 1) yield return Wait.RealSeconds(SecondsBetweenTries);
            var request = new HttpRequest("GET", address) { CertificateHandler = Certificates };
            MediaUrlUtility.ApplyAuthHeaderIfNeeded(request, address);
            // Large pictures take a while to decode; the room goes on meanwhile.
            var work = Task.Run(async () => Decode(address, await Http.Send(request)));
            yield return Wait.Until(() => work.IsCompleted);
            (picture, error) = work.Exception is { } failure ? (null, failure.GetBaseException().Message) : work.Result;
        }

        if (picture != null) _imageCache[address] = picture;
        else Log.Warning($"[{nameof(ApiEngineRunner)}] Image download failed for {address}: {error}");
        CompleteImageRequest(address, picture);
        _activeImageDownloads--;
        TryStartImageDownloads();
    }

    private void CompleteImageRequest(string address, Picture? picture)
    {
        // Out of the list first: whoever is called may ask for the same picture again.
        _imageRequests.Remove(address, out var waiting);
        foreach (var onComplete in waiting!)
        {
            try { onComplete(picture); }
            catch (Exception failure) { Log.Error($"[{nameof(ApiEngineRunner)}] Somebody who waited for {address} failed. {failure}"); }
        }
    }

    private static (Picture?, string Error) Decode(string address, HttpAnswer answer)
    {
        if (!answer.Succeeded) return (null, $"{answer.Error} (HTTP {answer.Status})");
        if (MediaUrlUtility.TryCreateTexture(answer.Bytes, out var picture)) return (picture, "");
        var contentType = answer.Headers.GetValueOrDefault("Content-Type", "unknown");
        var isWebP = MediaUrlUtility.IsWebPData(answer.Bytes) || MediaUrlUtility.IsWebPUrl(address);
        return (null, $"Downloaded data is not a valid image (bytes={answer.Bytes.Length}, content-type={contentType}, webp={isWebP}).");
    }

    private static IEnumerator<Wait> Fetch(HttpRequest request, Action<HttpAnswer> onAnswer)
    {
        var transfer = Http.Send(request);
        yield return Wait.Until(() => transfer.IsDone);
        onAnswer(transfer.Answer.Result);
    }

    private static RoomResponse? ReadRoom(string json)
    {
        try { return JsonSerializer.Deserialize<RoomResponse>(json, LookupJson); }
        catch (JsonException failure)
        {
            Log.Error($"[AddressableService] Parse error: {failure.Message}");
            return null;
        }
    }
}

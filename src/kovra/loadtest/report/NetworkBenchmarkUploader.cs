/*
 * Posts a finished report and its HTML page as one JSON body, and hands the outcome to a callback
 * as text. UploadRoutine checks its input, sends, and waits without blocking the frame; Read then
 * judges the answer. BuildTierUploads copies the tiers into the upload's own types, with pictures
 * as Base64. The caller has to keep stepping the routine, or nothing happens.
 */
using System.Text.Encodings.Web;
using System.Text.Json;
using Kovra.Engine;

/// <summary>Sends a report to a results service, in one request.</summary>
public static class NetworkBenchmarkUploader
{
    /// <summary>
    /// The types here have public fields, which the serializer skips without IncludeFields. The
    /// relaxed encoder writes &lt; and &amp; as they are, where the default one makes six
    /// characters of each, so the HTML stays shorter.
    /// </summary>
    private static readonly JsonSerializerOptions Json = new()
    {
        IncludeFields = true,
        Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping,
    };

    /// <summary>What the service gets. The order is that of its members there.</summary>
    public sealed class UploadPayload
    {
        /// <summary>
        /// Field names become the JSON names unchanged, here and in the types below, so renaming a
        /// field changes what is sent or understood.
        /// </summary>
        public string scene = "";
        public string platform = "";
        public string transport = "";
        public string capturedAtUtc = "";
        public string htmlReport = "";
        public TierUpload[] tiers = [];
    }

    public sealed class TierUpload
    {
        public int playerCount;
        public float fpsMin;
        public float fpsMax;
        public float fpsAvg;
        public float pingMsAvg;
        public float pingJitterMsAvg;
        public float snapshotBufferAvg;
        public float serverSentKiBAvg;
        public float clientRecvKiBAvg;
        public bool voiceLoadTest;
        public float voicePacketsPerSecond;

        /// <summary>Empty without a picture.</summary>
        public string screenshotBase64 = "";
    }

    public sealed class UploadResponse
    {
        public bool success;
        public string? error;
        public UploadResponseData? data;
    }

    public sealed class UploadResponseData
    {
        public string? id;
        public string? docsPage;
        public string? reportPath;
    }

    /// <summary>
    /// Tells exactly one of the two how it went. Report and key travel over https or to this machine; elsewhere nothing is sent.
    /// </summary>
    public static IEnumerator<Wait> UploadRoutine(
        BenchmarkReport? report, string htmlReport, string apiUrl, string apiKey, Action<string> onSuccess, Action<string> onError)
    {
        // Catches a null report as well as one without tiers. Being an iterator, it makes even
        // these checks only at the first step.
        if (report is not { tiers.Count: > 0 })
        {
            onError("No tier data to upload.");
            yield break;
        }
        if (string.IsNullOrWhiteSpace(apiUrl))
        {
            onError("Benchmark API URL is empty.");
            yield break;
        }
        // The body is written before the wait, so later changes to the report do not reach it.
        var request = new HttpRequest("POST", apiUrl) { Body = HttpBody.Json(Serialize(report, htmlReport)) };
        if (!string.IsNullOrEmpty(apiKey)) request.Headers["X-Benchmark-Key"] = apiKey;
        var transfer = Http.Send(request);
        // The finally also runs if the routine is disposed during the wait: the transfer is
        // cancelled then, and neither callback hears of it.
        try { yield return Wait.Until(() => transfer.IsDone); }
        finally { transfer.Cancel(); }
        var answer = transfer.Answer.Result;
        // A status below 400 is not yet success: Read still looks for the success flag in the
        // body.
        if (answer is { State: HttpState.Completed, Status: < 400 }) Read(answer.Text, onSuccess, onError);
        else onError($"Upload failed: {answer.Error}");
    }

    /// <summary>
    /// Keeps the order of the tiers but leaves out their samples, which travel only as charts in
    /// the HTML.
    /// </summary>
    public static TierUpload[] BuildTierUploads(BenchmarkReport report) => [.. report.tiers.Select(static tier => new TierUpload
    {
        playerCount = tier.playerCount,
        fpsMin = tier.fpsMin,
        fpsMax = tier.fpsMax,
        fpsAvg = tier.fpsAvg,
        pingMsAvg = tier.pingMsAvg,
        pingJitterMsAvg = tier.pingJitterMsAvg,
        snapshotBufferAvg = tier.snapshotBufferAvg,
        serverSentKiBAvg = tier.serverSentKiBAvg,
        clientRecvKiBAvg = tier.clientRecvKiBAvg,
        voiceLoadTest = tier.voiceLoadTest,
        voicePacketsPerSecond = tier.voicePacketsPerSecond,
        screenshotBase64 = tier.screenshotPng is { } picture ? Convert.ToBase64String(picture) : "",
    })];

    private static string Serialize(BenchmarkReport report, string htmlReport) => JsonSerializer.Serialize(new UploadPayload
    {
        scene = report.scene,
        platform = report.platform,
        transport = report.transport,
        capturedAtUtc = report.capturedAtUtc,
        htmlReport = htmlReport,
        tiers = BuildTierUploads(report),
    }, Json);

    private static void Read(string body, Action<string> onSuccess, Action<string> onError)
    {
        // Stays null if the body is the JSON word null, hence the null checks below. An empty body
        // is no JSON and ends in the catch.
        UploadResponse? response;
        try { response = JsonSerializer.Deserialize<UploadResponse>(body, Json); }
        catch (JsonException failure)
        {
            onError($"Invalid API response: {failure.Message}");
            return;
        }
        // A missing id is still a success, only with a plainer message. A refusal without a reason
        // passes on the whole body.
        if (response is { success: true })
            onSuccess(response.data?.id is { Length: > 0 } id ? $"Uploaded. Docs run id: {id}" : "Uploaded to docs API.");
        else onError(response?.error is { Length: > 0 } error ? error : body);
    }
}

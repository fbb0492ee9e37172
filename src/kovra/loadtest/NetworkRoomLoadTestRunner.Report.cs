using System.Text;
using Kovra.Engine;
using static System.FormattableString;

// What becomes of a finished test: files, and an upload.
public sealed partial class NetworkRoomLoadTestRunner
{
    private const string ReportFolder = "NetworkBenchmark", CopyFolder = "StreamingAssets";
    private const string ResultsPath = "/api/v1/benchmark/results/", UsualResultsService = "http://127.0.0.1:8200";
    private const string UploadKey = "NetworkLoadTest.UploadToDocsApi", UrlKey = "NetworkLoadTest.BenchmarkApiUrl";
    private const string ApiKeyKey = "NetworkLoadTest.BenchmarkApiKey";

    public bool uploadToDocsApi = true;

    /// <summary>Without it, the results service on this machine.</summary>
    public string benchmarkApiUrl = "";
    [Secret] public string benchmarkApiKey = "";

    private (bool Upload, string Url, string Key) _stored;

    /// <summary>Writes the report as JSON and as a page, with its pictures. The result is the path of the page.</summary>
    public string ExportReport(BenchmarkReport report, string fileName)
    {
        if (string.IsNullOrEmpty(fileName)) fileName = reportFileName;
        foreach (var tier in report.tiers)
            if (tier.screenshotPng != null) tier.screenshotFileName = Invariant($"{fileName}-{tier.playerCount}p.png");
        var (json, page) = (SerializeReport(report), NetworkRoomLoadTestReport.BuildHtml(report));
        var data = SceneObject.World.Data.Path;
        var path = Write(Path.Combine(data, ReportFolder));
        try { Write(Path.Combine(data, CopyFolder, ReportFolder)); }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{LogPrefix}Could not write StreamingAssets copy: {failure.Message}");
        }
        return path;

        string Write(string folder)
        {
            Directory.CreateDirectory(folder);
            foreach (var tier in report.tiers)
                if (tier.screenshotPng is { } picture) File.WriteAllBytes(Path.Combine(folder, tier.screenshotFileName), picture);
            File.WriteAllText(Path.Combine(folder, $"{fileName}.json"), json);
            File.WriteAllText(Path.Combine(folder, $"{fileName}.html"), page);
            return Path.Combine(folder, $"{fileName}.html");
        }
    }

    /// <summary>One line of JSON, without the pictures.</summary>
    public static string SerializeReport(BenchmarkReport report)
    {
        var json = new StringBuilder($"{{\"scene\":\"{EscapeJson(report.scene)}\",\"platform\":\"{EscapeJson(report.platform)}\"")
            .Append($",\"transport\":\"{EscapeJson(report.transport)}\"")
            .Append($",\"capturedAtUtc\":\"{EscapeJson(report.capturedAtUtc)}\",\"tiers\":[");
        AppendList(json, report.tiers, AppendTierJson);
        return json.Append(report.trouble == null ? "]}" : $"],\"trouble\":\"{EscapeJson(report.trouble)}\"}}").ToString();
    }

    public static string EscapeJson(string? text)
    {
        var escaped = new StringBuilder();
        foreach (var letter in text ?? "")
        {
            if (letter < ' ') escaped.Append(Invariant($"\\u{(int)letter:x4}"));
            else escaped.Append(letter is '\\' or '"' ? "\\" : "").Append(letter);
        }
        return escaped.ToString();
    }

    private static void AppendTierJson(StringBuilder json, BenchmarkTierResult tier)
    {
        json.Append(Invariant($"{{\"playerCount\":{tier.playerCount},\"fpsMin\":{tier.fpsMin:F2},\"fpsMax\":{tier.fpsMax:F2}"))
            .Append(Invariant($",\"fpsAvg\":{tier.fpsAvg:F2},\"pingMsAvg\":{tier.pingMsAvg:F2}"))
            .Append(Invariant($",\"pingJitterMsAvg\":{tier.pingJitterMsAvg:F2}"))
            .Append(Invariant($",\"snapshotBufferAvg\":{tier.snapshotBufferAvg:F2},\"serverSentKiBAvg\":{tier.serverSentKiBAvg:F2}"))
            .Append(Invariant($",\"clientRecvKiBAvg\":{tier.clientRecvKiBAvg:F2}"))
            .Append($",\"voiceLoadTest\":{(tier.voiceLoadTest ? "true" : "false")}")
            .Append(Invariant($",\"voicePacketsPerSecond\":{tier.voicePacketsPerSecond:F1}"))
            .Append($",\"screenshotFileName\":\"{EscapeJson(tier.screenshotFileName)}\",\"samples\":[");
        AppendList(json, tier.samples, AppendSampleJson);
        json.Append("]}");
    }

    private static void AppendSampleJson(StringBuilder json, BenchmarkSample sample) => json
        .Append(Invariant($"{{\"t\":{sample.t},\"fps\":{sample.fps:F2},\"pingMs\":{sample.pingMs:F2},\"jitterMs\":{sample.jitterMs:F2}"))
        .Append(Invariant($",\"snapshotBuffer\":{sample.snapshotBuffer},\"serverSentKiB\":{sample.serverSentKiB:F2}"))
        .Append(Invariant($",\"clientRecvKiB\":{sample.clientRecvKiB:F2},\"connections\":{sample.connections}}}"));

    private static void AppendList<T>(StringBuilder json, List<T> items, Action<StringBuilder, T> append)
    {
        for (var i = 0; i < items.Count; i++)
        {
            if (i > 0) json.Append(',');
            append(json, items[i]);
        }
    }

    private IEnumerator<Wait> FinishReport(BenchmarkReport report, string fileName)
    {
        var note = report.trouble == null ? "" : $"\n{report.trouble}";
        if (report.tiers.Count == 0)
        {
            _clientStatus = $"Client benchmark finished with no tiers.{note}";
            yield break;
        }
        if (exportOnComplete)
        {
            try { _lastReportPath = ExportReport(report, fileName); }
            catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
            {
                _lastError = $"The report could not be written. {failure.Message}";
                Log.Error(LogPrefix + _lastError);
                yield break;
            }
            yield return Wait.For(UploadReportToDocsApi(report, _lastReportPath, text => note += $"\n{text}"));
        }
        _clientStatus = $"Client report saved:\n{_lastReportPath}{note}";
    }

    private IEnumerator<Wait> UploadReportToDocsApi(BenchmarkReport report, string htmlPath, Action<string> onNote)
    {
        if (!uploadToDocsApi) yield break;
        var page = File.Exists(htmlPath) ? File.ReadAllText(htmlPath) : NetworkRoomLoadTestReport.BuildHtml(report);
        yield return Wait.For(NetworkBenchmarkUploader.UploadRoutine(report, page, benchmarkApiUrl, benchmarkApiKey, OnSuccess, OnError));

        void OnSuccess(string text)
        {
            Log.Info(LogPrefix + text);
            onNote($"{text} · Open docs → Benchmark Results");
        }

        void OnError(string text)
        {
            Log.Warning($"{LogPrefix}Docs API upload failed: {text}");
            onNote($"API upload failed: {text}");
        }
    }

    // ---- where to upload to, as the user has set it ----

    private void LoadBenchmarkApiSettings()
    {
        var world = SceneObject.World;
        // A world without a data folder keeps nothing.
        if (world.Settings.DataFolder == "") return;
        if (benchmarkApiUrl == "")
        {
            var service = world.Settings.StandIns is { Length: > 0 } standIns ? standIns : UsualResultsService;
            benchmarkApiUrl = service.TrimEnd('/') + ResultsPath;
        }
        benchmarkApiUrl = world.Data.Preferences.Load(UrlKey, benchmarkApiUrl);
        benchmarkApiKey = world.Data.Saves.Load(ApiKeyKey, benchmarkApiKey);
        uploadToDocsApi = world.Data.Preferences.Load(UploadKey, Digit(uploadToDocsApi)) == 1;
        (_benchmarkApiUrlText, _benchmarkApiKeyText) = (benchmarkApiUrl, benchmarkApiKey);
        _stored = (uploadToDocsApi, benchmarkApiUrl, benchmarkApiKey);
    }

    private void SyncBenchmarkApiFromUi()
    {
        benchmarkApiUrl = _benchmarkApiUrlText.Trim();
        benchmarkApiKey = _benchmarkApiKeyText.Trim();
        if (_stored == (uploadToDocsApi, benchmarkApiUrl, benchmarkApiKey)) return;
        _stored = (uploadToDocsApi, benchmarkApiUrl, benchmarkApiKey);
        var (preferences, saves) = (SceneObject.World.Data.Preferences, SceneObject.World.Data.Saves);
        preferences.Save(UploadKey, Digit(uploadToDocsApi));
        preferences.Save(UrlKey, benchmarkApiUrl);
        if (benchmarkApiKey == "") saves.Delete(ApiKeyKey);
        else saves.Save(ApiKeyKey, benchmarkApiKey);
    }
}

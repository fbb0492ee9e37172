/*
 * Draws the panel that starts the load tests and shows their state. ShowDebugPanel lays the boxes
 * out anew at each call, and between calls the contents of the text fields live as plain strings.
 * Numbers are read from them only when a button is pressed: the TryRun methods then either start a
 * test or leave a sentence in _lastError for StateLines to show. InitializePanel has to run first,
 * or the number fields start out empty. _running locks the test buttons during a test.
 */
using System.Globalization;
using Kovra.Engine;
using Kovra.Netcode;
using static System.FormattableString;

// The panel on a test client: three boxes along the lower edge of the screen. It is for developers, and so in English alone.
public sealed partial class NetworkRoomLoadTestRunner
{
    private const float Margin = 14, BoxPadding = 10, TitleHeight = 26;

    private bool _customVoice;
    private bool _customMovement;
    private string _customPlayerCountText = "";
    private bool _dynamicHardVoice;
    private bool _dynamicHardMovement;
    private string _dynamicHardPlayerCountText = "";
    private string _dynamicHardVoicePpsText = "";
    private string _dynamicHardBoneCountText = "";
    private string _dynamicHardBoneHzText = "";
    private string _benchmarkApiUrlText = "";
    private string _benchmarkApiKeyText = "";

    public void ShowDebugPanel(DebugPanel panel)
    {
        if (!showGui || SceneObject.World.Settings.Device == DeviceKind.Server || !NetworkClient.Connected) return;
        if (FirstPersonPlayer.HasOwnTabletOut) return;
        var bottom = panel.ScreenSize.Y;
        // The offsets from the lower edge depend on the heights of the boxes. The hard test ends
        // 578 - 340 = 238 above the edge, 16 over the top of this box at 222. A taller box needs
        // larger offsets.
        ShowCustomTest(panel, bottom - 222);
        // Must come after ShowCustomTest, whose Enabled setting it inherits: it sets none itself,
        // and so is locked by the same rule while a test runs.
        ShowHardTest(panel, bottom - 578);
        ShowPresets(panel, panel.ScreenSize.X - 242, bottom - 694);
        // 276 is the left box with a margin on both sides, 14 + 248 + 14, and 256 leaves 14 free
        // before the presets, which begin at 242.
        ShowState(panel, 276, panel.ScreenSize.X - 256, bottom - Margin);
    }

    /// <summary>Starts the meeting of the first box, or says what is wrong with its numbers.</summary>
    public void TryRunCustomBenchmark(bool oneHour)
    {
        // The buttons are locked during a test, but this method is public and can be called
        // without them, so it checks for itself.
        if (_running) return;
        if (!TryReadWhole(_customPlayerCountText, 1, out var players)) _lastError = "Enter a valid player count (1 or more).";
        else RunCustomBenchmark(players, _customVoice, _customMovement, oneHour);
    }

    /// <summary>
    /// The fields are read from top to bottom and the first that fails sets the message, so one
    /// mistake is reported at a time. The bone rate is turned into an interval: 30 Hz becomes about
    /// 0.033 seconds. As TryReadRate refuses less than 1, the interval is never above one second.
    /// </summary>
    public void TryRunDynamicHardBenchmark(bool oneHour)
    {
        if (_running) return;
        if (!TryReadWhole(_dynamicHardPlayerCountText, 1, out var players))
            _lastError = "Enter a valid hard-test player count (1 or more).";
        else if (!TryReadRate(_dynamicHardVoicePpsText, out var packetsPerSecond)) _lastError = "Enter voice packets/sec (e.g. 50).";
        else if (!TryReadWhole(_dynamicHardBoneCountText, 0, out var bones))
            _lastError = Invariant($"Enter a bone transform count (0 to {NetworkLoadTestBot.MaxBoneNetworkTransforms}).");
        else if (!TryReadRate(_dynamicHardBoneHzText, out var bonesPerSecond)) _lastError = "Enter bone sync Hz (e.g. 30).";
        else
        {
            RunDynamicHardBenchmark(players, _dynamicHardVoice, _dynamicHardMovement, oneHour, packetsPerSecond, bones, 1 / bonesPerSecond,
                reportName: null);
        }
    }

    /// <summary>
    /// The defaults are raised to the least that the TryRun methods accept, so that untouched
    /// fields are valid. Rates are written without decimals: a default of 49.6 becomes 50 in the
    /// field, and so in the test.
    /// </summary>
    private void InitializePanel()
    {
        (_customVoice, _customMovement) = (customDefaultVoice, customDefaultMovement);
        _customPlayerCountText = Invariant($"{Math.Max(1, customDefaultPlayerCount)}");
        (_dynamicHardVoice, _dynamicHardMovement) = (dynamicHardDefaultVoice, dynamicHardDefaultMovement);
        _dynamicHardPlayerCountText = Invariant($"{Math.Max(1, dynamicHardDefaultPlayerCount)}");
        _dynamicHardVoicePpsText = Invariant($"{Math.Max(1, dynamicHardDefaultVoicePacketsPerSecond):F0}");
        _dynamicHardBoneCountText = Invariant($"{Math.Max(0, dynamicHardDefaultBoneNetworkTransforms)}");
        _dynamicHardBoneHzText = Invariant($"{Math.Max(1, dynamicHardDefaultBoneSyncHz):F0}");
    }

    private void ShowCustomTest(DebugPanel panel, float top)
    {
        panel.Enabled = !_running;
        using var box = OpenBox(panel, Margin, top, 248, 196, "Custom Load Test (meeting)");
        (_customVoice, _customMovement) = ShowSwitches(panel, _customVoice, _customMovement);
        _customPlayerCountText = ShowField(panel, "Players", _customPlayerCountText);
        if (panel.Button(Invariant($"Fast test (~{sampleSeconds:F0}s)"), 228)) TryRunCustomBenchmark(oneHour: false);
        if (panel.Button(Invariant($"1 hour test ({customSoakDurationSeconds / 3600:F0}hr)"), 228)) TryRunCustomBenchmark(oneHour: true);
    }

    private void ShowHardTest(DebugPanel panel, float top)
    {
        using var box = OpenBox(panel, Margin, top, 248, 340, "Dynamic Hard Test");
        panel.Label("VR hard: move + voice + bone NTs");
        (_dynamicHardVoice, _dynamicHardMovement) = ShowSwitches(panel, _dynamicHardVoice, _dynamicHardMovement);
        _dynamicHardPlayerCountText = ShowField(panel, "Players", _dynamicHardPlayerCountText);
        _dynamicHardVoicePpsText = ShowField(panel, "Voice pps", _dynamicHardVoicePpsText);
        _dynamicHardBoneCountText = ShowField(panel, "Bone NTs", _dynamicHardBoneCountText);
        _dynamicHardBoneHzText = ShowField(panel, "Bone Hz", _dynamicHardBoneHzText);
        if (panel.Button(Invariant($"Fast hard (~{sampleSeconds:F0}s)"), 228)) TryRunDynamicHardBenchmark(oneHour: false);
        if (panel.Button(Invariant($"1 hour hard ({dynamicHardSoakDurationSeconds / 3600:F0}hr)"), 228))
            TryRunDynamicHardBenchmark(oneHour: true);
        if (_running && _clientStatus.StartsWith("HARD")) panel.Label(_clientStatus);
    }

    private void ShowPresets(DebugPanel panel, float left, float top)
    {
        panel.Box(left, top, 228, 676, "Network Load Test");
        left += 4;
        // The upload can be set while a test runs.
        panel.Enabled = true;
        uploadToDocsApi = panel.At(left, top + 23, 220, 24).Toggle(uploadToDocsApi, " Upload report to API");
        panel.At(left + 4, top + 52, 60, 20).Label("API URL");
        _benchmarkApiUrlText = panel.At(left + 64, top + 49, 156, 24).TextField(_benchmarkApiUrlText);
        panel.At(left + 4, top + 78, 120, 20).Label("API key (optional)");
        _benchmarkApiKeyText = panel.At(left + 128, top + 75, 92, 24).PasswordField(_benchmarkApiKeyText);
        // Called after both fields are drawn, so that it sees what was typed in this very pass,
        // even while a test runs.
        SyncBenchmarkApiFromUi();
        panel.Enabled = !_running;
        panel.At(left + 4, top + 95, 212, 42).Label("Client-side benchmark\nMeeting + stress tiers below", 212);

        // Room for 17 buttons at 32 each. One more button needs 32 more here, in the box's height
        // and in its offset from the lower edge.
        using (panel.Area(left, top + 134, 220, 17 * 32))
        {
            if (panel.Button("Meeting 10p (realistic)", 220)) RunMeetingBenchmark(10);
            if (panel.Button("Meeting 20p (realistic)", 220)) RunMeetingBenchmark(20);
            if (panel.Button("Meeting 10p / 1hr", 220)) RunMeetingSoakBenchmark(10);
            if (panel.Button("Meeting 20p / 1hr", 220)) RunMeetingSoakBenchmark(20);
            if (panel.Button("Meeting 40p / 1hr", 220)) RunMeetingSoakBenchmark(40);
            if (panel.Button("Meeting 50p / 1hr", 220)) RunMeetingSoakBenchmark(50);
            if (panel.Button("Run 5 / 10 / 20", 220)) RunFullBenchmark();
            if (panel.Button("Test 5 players", 220)) RunSingleBenchmark(5);
            if (panel.Button("Test 10 players", 220)) RunSingleBenchmark(10);
            if (panel.Button("20p: move + voice", 220)) RunMovementVoiceBenchmark();
            if (panel.Button("Test 20 players", 220)) RunSingleBenchmark(20);
            if (panel.Button("Test 100 players", 220)) RunSingleBenchmark(100);
            if (panel.Button("Stress soak 20p / 1hr", 220)) RunStressSoakBenchmark(20);
            if (panel.Button("Stress soak 40p / 1hr", 220)) RunStressSoakBenchmark(40);
            if (panel.Button("Stress soak 50p / 1hr", 220)) RunStressSoakBenchmark(50);
            if (panel.Button("FULL HARD 100p / 1hr", 220)) RunFullHardStressSoak100();
            if (panel.Button("Test 1000 players", 220)) RunSingleBenchmark(1000);
        }
    }

    /// <summary>Between the boxes, where the path of a report has room.</summary>
    private void ShowState(DebugPanel panel, float left, float right, float bottom)
    {
        var lines = StateLines().ToList();
        if (lines.Count == 0) return;
        // Counts 22 for each line of text, as one entry may hold several: a live line and a
        // two-line report make 3 * 22 + 20 = 86. The lower edge is fixed, so the box grows
        // upwards.
        var height = lines.Sum(static line => 22 * line.Split('\n').Length) + 2 * BoxPadding;
        panel.Enabled = true;
        panel.Box(left, bottom - height, right - left, height);
        using var area = panel.Area(left + BoxPadding, bottom - height + BoxPadding, right - left - 2 * BoxPadding, height);
        foreach (var line in lines) panel.Label(line);
    }

    /// <summary>
    /// Live figures come first, and only during a test. Below them stands one thing: an error hides
    /// the status, and the status hides the path of the last report.
    /// </summary>
    private IEnumerable<string> StateLines()
    {
        if (_running) yield return Invariant($"Live: {_liveFps:F0} fps | {_livePingMs:F0} ms | buf {_liveBuffer}");
        var left = Math.Max(0, _soakTotalSeconds - _soakElapsedSeconds);
        if (_running && _showRunProgress && _soakTotalSeconds > 0)
            yield return Invariant($"Progress: {_soakElapsedSeconds:F0}s / {_soakTotalSeconds:F0}s ({left:F0}s left)");
        if (_lastError != null) yield return _lastError;
        else if (_clientStatus != "") yield return _clientStatus;
        else if (_lastReportPath != null) yield return $"Report:\n{_lastReportPath}";
    }

    /// <summary>
    /// The caller must dispose the returned area to close it, hence the using at each call. For a
    /// box of 248 the inner width is 248 - 2 * 10 = 228, the width of the buttons in it.
    /// </summary>
    private static IDisposable OpenBox(DebugPanel panel, float left, float top, float width, float height, string title)
    {
        panel.Box(left, top, width, height, title);
        return panel.Area(left + BoxPadding, top + TitleHeight, width - 2 * BoxPadding, height - TitleHeight);
    }

    private static (bool Voice, bool Movement) ShowSwitches(DebugPanel panel, bool voice, bool movement) =>
        (panel.Toggle(voice, " Voice"), panel.Toggle(movement, " Movement"));

    /// <summary>
    /// Returns the text as it is after this pass. The caller has to store it, or what was typed is
    /// lost.
    /// </summary>
    private static string ShowField(DebugPanel panel, string caption, string text)
    {
        using var row = panel.Row();
        panel.Label(caption, 90);
        return panel.TextField(text, 134);
    }

    /// <summary>
    /// A number too large for an int fails just as letters do. Spaces around it and a leading sign
    /// are accepted, thousands separators are not.
    /// </summary>
    private static bool TryReadWhole(string text, int least, out int number) =>
        int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out number) && number >= least;

    /// <summary>
    /// The decimal sign is a point whatever the system's language, and exponents are allowed: 1e3
    /// is 1000. NaN fails the comparison, and infinity the last check.
    /// </summary>
    private static bool TryReadRate(string text, out float perSecond) =>
        float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out perSecond)
        && perSecond >= 1 && float.IsFinite(perSecond);
}

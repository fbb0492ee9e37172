/*
 * Draws a panel near the right edge that reports the cost of a frame and changes samples, exposure
 * and the speed of time. ShowDebugPanel hands each widget its present value and stores what comes
 * back, so the settings themselves hold the state, apart from the pause and the two texts kept
 * here. Enabling starts a new measurement, and disabling sets time back to normal speed.
 */
using Kovra.Engine;

/// <summary>What a picture costs, and every widget that debug panels have.</summary>
public sealed class GalleryDebugPanel : Behaviour, IDebugPanel
{
    private const float Width = 264, Height = 248, Top = 92, Margin = 16, Padding = 12, SecondsPerReading = 0.5f, Hurry = 4;

    private static readonly string[] SampleCounts = ["0", "2", "4"];

    private string _reading = "", _text = "سلام، Kovra", _password = "secret";
    private (double Time, long Frame) _lastReading;
    private bool _isPaused;

    public void SetShown(bool isShown) => Enabled = isShown;

    public void ShowDebugPanel(DebugPanel panel)
    {
        var left = panel.ScreenSize.X - Width - Margin;
        panel.Box(left, Top, Width, Height, "Debug panel · پنل اشکال‌زدایی");
        using var area = panel.Area(left + Padding, Top + 32, Width - 2 * Padding, Height);
        panel.Label(TakeReading());
        ShowPicture(panel);
        ShowTime(panel);
        _text = panel.TextField(_text);
        _password = panel.PasswordField(_password);
    }

    protected override void OnEnabled() => _lastReading = (Time.UnscaledNow, Time.Frame);

    /// <summary>
    /// Without this the scene would stay paused or hurried after the panel has gone. _isPaused is
    /// kept, so a paused panel stops time again when it is next drawn.
    /// </summary>
    protected override void OnDisabled() => Time.Scale = 1;

    /// <summary>
    /// Averages over at least half a second of unscaled time, so a pause does not disturb it: 30
    /// frames in 0.5 s read as 17 ms. The empty first text forces a reading at once, when no frame
    /// may have passed yet; hence the Max against division by zero.
    /// </summary>
    private string TakeReading()
    {
        var (seconds, frames) = (Time.UnscaledNow - _lastReading.Time, Time.Frame - _lastReading.Frame);
        if (seconds < SecondsPerReading && _reading.Length > 0) return _reading;
        var drawn = Screen.Current.Statistics;
        _lastReading = (Time.UnscaledNow, Time.Frame);
        return _reading = $"{1000 * seconds / Math.Max(frames, 1):0} ms a frame\n"
            + $"{drawn.DrawCalls} draw calls, {drawn.Triangles:N0} triangles";
    }

    private static void ShowPicture(DebugPanel panel)
    {
        var (quality, air) = (Screen.Current.Quality, Atmosphere.Current);
        using (panel.Row())
        {
            panel.Label("Samples", 66);
            // The grid works with column numbers, so 0, 2 and 4 samples are halved to 0, 1 and 2
            // and doubled again afterwards.
            quality.AntiAliasing = 2 * panel.Grid(quality.AntiAliasing / 2, SampleCounts, columns: 3);
        }
        using var row = panel.Row();
        panel.Label("Exposure", 66);
        air.Exposure = panel.Slider(air.Exposure, 0.25f, 2, width: 102);
        if (panel.Button("Reset")) air.Exposure = 1;
    }

    private void ShowTime(DebugPanel panel)
    {
        using var row = panel.Row();
        _isPaused = panel.Toggle(_isPaused, "Pause");
        // Holding the button wins over the pause: 4 while held, otherwise 0 when paused and 1 when
        // not.
        Time.Scale = panel.HoldButton("Hold to hurry") ? Hurry : _isPaused ? 0 : 1;
    }
}

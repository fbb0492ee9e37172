/*
 * Measures frame rate, ping, users, memory and storage, and writes them to the labels that app
 * holds. Tick samples the frame rate on every call and runs Refresh once statusTimer has run down.
 * Refresh restarts that timer first, so calling it directly also puts off the next timed run.
 */
using System.Globalization;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.UI;

/// <summary>The figures of the status tab. A line without a figure is hidden.</summary>
public sealed class TabletStatusLines(TabletSettingsApp app)
{
    private const float Kilobyte = 1 << 10, Megabyte = 1 << 20, Gigabyte = 1 << 30;

    private float accum, timeleft, statusTimer;
    private int frames;

    /// <summary>
    /// The unit is chosen before rounding: 1536 gives "1.5 KB", but 1048575, one byte short of a
    /// megabyte, gives "1024.0 KB".
    /// </summary>
    public static string FormatBytes(long bytes) => (float)bytes switch
    {
        >= Gigabyte => string.Create(CultureInfo.InvariantCulture, $"{bytes / Gigabyte:F2} GB"),
        >= Megabyte => string.Create(CultureInfo.InvariantCulture, $"{bytes / Megabyte:F1} MB"),
        >= Kilobyte => string.Create(CultureInfo.InvariantCulture, $"{bytes / Kilobyte:F1} KB"),
        _ => $"{bytes} B",
    };

    /// <summary>
    /// A server leaves out connections that have no player yet; elsewhere the player objects found
    /// here are counted.
    /// </summary>
    public static int CountConnectedPlayers() => NetworkServer.Active
        ? NetworkServer.Connections.Count(connection => connection.Player != null)
        : Search.All<NetworkBasePlayer>().Count;

    public void Tick()
    {
        MeasureFrameRate();
        statusTimer -= Time.Delta;
        if (statusTimer <= 0) Refresh();
    }

    public void Refresh()
    {
        statusTimer = app.statusUpdateInterval;
        SetStatusLine(app.pingText, NetworkClient.Connected, "Ping: {0} ms", (int)MathF.Round(NetworkClient.Quality.RoundTrip * 1000));
        var limit = NetworkAdminManager.Instance is { MostPeople: > 0 and var most } ? most : app.maxUsers;
        SetStatusLine(app.userCountText, visible: true, "Users: {0}/{1}", CountConnectedPlayers(), limit);

        var used = GC.GetTotalMemory(forceFullCollection: false);
        // The committed size dates from the last collection and can lag behind used, so the larger
        // of the two counts.
        var reserved = Math.Max(used, GC.GetGCMemoryInfo().TotalCommittedBytes);
        // Committed memory need not be resident, so the difference can fall below zero.
        var native = Math.Max(0, Environment.WorkingSet - reserved);
        SetStatusLine(app.allocMemoryText, visible: true, "Managed: {0} / {1}\nNative: {2}", Size(used), Size(reserved), Size(native));
        var stored = MeasureStorage();
        SetStatusLine(app.storageUsedText, stored > 0, "App Storage: {0}", Size(stored));
    }

    private static string Size(long bytes) => Texts.OfSize(FormatBytes(bytes));

    private static void SetStatusLine(Label? line, bool visible, string english, params object?[] values)
    {
        line?.SceneObject.ActiveSelf = visible;
        if (visible) line?.Text = Texts.Of(english, values);
    }

    private static long MeasureStorage()
    {
        // Walks the whole folder tree during the call. One unreadable entry discards the sum, and
        // the 0 returned makes Refresh hide the line.
        try { return new DirectoryInfo(World.Current.Data.Path).EnumerateFiles("*", SearchOption.AllDirectories).Sum(file => file.Length); }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"Storage size read failed: {failure.Message}");
            return 0;
        }
    }

    private void MeasureFrameRate()
    {
        if (Time.Delta <= 0) return;
        timeleft -= Time.Delta;
        // Averages the rates of single frames: 0.01 s and 0.03 s at scale 1 give (100 + 33.3) / 2,
        // shown as 67.
        accum += Time.Scale / Time.Delta;
        frames++;
        if (timeleft > 0) return;
        app.fpsText?.Text = Texts.Of("FPS: {0:F0}", accum / frames);
        timeleft = app.updateInterval;
        accum = 0;
        frames = 0;
    }
}

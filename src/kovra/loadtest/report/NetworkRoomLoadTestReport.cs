/*
 * Builds the whole benchmark page as one string. BuildHtml writes the head, then the pictures, a
 * card for each tier, the summary table and four charts that compare the tiers. The helpers append
 * to the same StringBuilder and close the elements they open, so the order of calls is the order
 * on the page. Both kinds of chart draw their rows with AppendBar.
 */
using System.Text;
using static System.FormattableString;

/// <summary>
/// The report as a page to send on: one file with its pictures inside. Numbers are written as in English, whatever the machine.
/// </summary>
public static class NetworkRoomLoadTestReport
{
    /// <summary>
    /// The classes fps, ping, buf and bw are named again as the colour argument of the charts, so a
    /// class renamed here has to be renamed there too. The last line opens the body, which
    /// BuildHtml closes.
    /// </summary>
    private static readonly string[] Head =
    [
        "<!DOCTYPE html><html lang=\"en\"><head><meta charset=\"utf-8\"/>",
        "<title>Kovra Network Benchmark</title>",
        "<style>",
        "body{font-family:Segoe UI,Arial,sans-serif;margin:24px;background:#0f1117;color:#e8eaed;}",
        "h1,h2{margin:0 0 12px;font-weight:600;} .meta{color:#9aa0a6;margin-bottom:24px;}",
        ".grid{display:grid;grid-template-columns:repeat(auto-fit,minmax(280px,1fr));gap:16px;margin-bottom:28px;}",
        ".card{background:#1a1d27;border:1px solid #2d3142;border-radius:10px;padding:16px;}",
        "table{width:100%;border-collapse:collapse;margin-top:8px;}"
            + " th,td{padding:8px 10px;border-bottom:1px solid #2d3142;text-align:left;}",
        "th{color:#9aa0a6;font-weight:500;} .chart{margin-top:12px;} .bar-row{display:flex;align-items:center;gap:8px;margin:6px 0;}",
        ".bar-label{width:72px;color:#9aa0a6;font-size:13px;}"
            + " .bar-track{flex:1;height:18px;background:#12141c;border-radius:4px;overflow:hidden;}",
        ".bar-fill{height:100%;border-radius:4px;} .fps{background:#34a853;}"
            + " .ping{background:#8ab4f8;} .buf{background:#fbbc04;} .bw{background:#ea4335;}",
        ".shots{display:grid;grid-template-columns:repeat(auto-fit,minmax(280px,1fr));gap:16px;margin-top:12px;}",
        ".shot-card{background:#12141c;border:1px solid #2d3142;border-radius:8px;padding:10px;}",
        ".shot-title{color:#9aa0a6;font-size:13px;margin-bottom:8px;}",
        ".tier-shot{width:100%;aspect-ratio:16/9;object-fit:cover;border-radius:6px;border:1px solid #2d3142;background:#0b0d12;}",
        "</style></head><body>",
    ];

    public static string BuildHtml(BenchmarkReport report)
    {
        // The lines without Invariant take in strings only, so the machine's number format cannot
        // reach them.
        var page = new StringBuilder().AppendJoin(Environment.NewLine, Head).AppendLine()
            .AppendLine("<h1>Kovra Server Network Benchmark</h1>")
            .Append($"<div class=\"meta\">Scene: <b>{Esc(report.scene)}</b> · Platform: {Esc(report.platform)}")
            .AppendLine($" · Transport: {Esc(report.transport)} · Captured: {Esc(report.capturedAtUtc)} UTC</div>");
        // Stands before the check for tiers, so a test that got nowhere still shows its reason.
        if (report.trouble != null) page.AppendLine($"<p>{Esc(report.trouble)}</p>");
        // This way out skips the end of the method, so it closes body and html itself.
        if (report.tiers.Count == 0) return page.AppendLine("<p>No tier data recorded.</p></body></html>").ToString();

        if (HasAnyScreenshot(report)) AppendScreenshots(page, report);
        page.AppendLine("<div class=\"grid\">");
        foreach (var tier in report.tiers) AppendTierCard(page, tier);
        page.AppendLine("</div>");
        AppendSummary(page, report);
        page.AppendLine("<div class=\"card\" style=\"margin-top:16px\"><h2>Cross-tier Comparison</h2>");
        // The number is what fills the bar. Being fixed, it lets bars be compared between reports:
        // 60 FPS fills half of 120 in each of them. A higher value fills the bar and no more, but
        // its true number stands beside it.
        AppendComparisonChart(page, report, "FPS (avg)", "fps", 120, static tier => tier.fpsAvg);
        AppendComparisonChart(page, report, "Ping (avg ms)", "ping", 200, static tier => tier.pingMsAvg);
        AppendComparisonChart(page, report, "Snapshot buffer (avg)", "buf", 16, static tier => tier.snapshotBufferAvg);
        AppendComparisonChart(page, report, "Server bandwidth (KiB/s)", "bw", 512, static tier => tier.serverSentKiBAvg);
        return page.AppendLine("</div>").AppendLine("</body></html>").ToString();
    }

    private static void AppendScreenshots(StringBuilder page, BenchmarkReport report)
    {
        page.AppendLine("<div class=\"card\" style=\"margin-bottom:20px\"><h2>Scene Captures</h2>")
            .AppendLine("<div style=\"color:#9aa0a6;font-size:13px;margin-bottom:8px\">"
                + "Screenshot taken on each tier right after warmup, before sampling starts.</div>")
            .AppendLine("<div class=\"shots\">");
        // Tiers without a picture get no card here, though they do get one in the grid below.
        foreach (var tier in report.tiers)
            if (TierHasScreenshot(tier)) AppendScreenshotCard(page, tier);
        page.AppendLine("</div></div>");
    }

    private static void AppendScreenshotCard(StringBuilder page, BenchmarkTierResult tier)
    {
        page.AppendLine("<div class=\"shot-card\">").AppendLine(Invariant($"<div class=\"shot-title\">{tier.playerCount} players</div>"));
        AppendTierScreenshot(page, tier);
        page.AppendLine("</div>");
    }

    private static void AppendTierScreenshot(StringBuilder page, BenchmarkTierResult tier)
    {
        // AppendTierCard calls this for tiers without a picture too, which then add nothing.
        if (!TierHasScreenshot(tier)) return;
        // Bytes come first, as they make the page complete by itself. With only a file name, the
        // page needs that file beside it. Base64 has no character that HTML would need escaped.
        var source = tier.screenshotPng is { Length: > 0 } picture
            ? $"data:image/png;base64,{Convert.ToBase64String(picture)}"
            : Esc(tier.screenshotFileName);
        page.AppendLine(Invariant($"<img class=\"tier-shot\" alt=\"{tier.playerCount} players\" src=\"{source}\"/>"));
    }

    private static void AppendTierCard(StringBuilder page, BenchmarkTierResult tier)
    {
        page.AppendLine("<div class=\"card\">").AppendLine(Invariant($"<h2>{tier.playerCount} Players</h2>"))
            .AppendLine(Invariant($"<div>FPS: <b>{tier.fpsAvg:F1}</b> avg ({tier.fpsMin:F0}–{tier.fpsMax:F0})</div>"));
        // Left out altogether for a tier without voice load, rather than shown as off.
        if (tier.voiceLoadTest)
            page.AppendLine("<div>Voice load: <b>ON</b> "
                + Invariant($"(~{tier.voicePacketsPerSecond:F0} Opus pkt/s per bot + local uplink)</div>"));
        page.AppendLine(Invariant($"<div>Ping: <b>{tier.pingMsAvg:F1}</b> ms · Jitter: {tier.pingJitterMsAvg:F1} ms</div>"))
            .AppendLine(Invariant($"<div>Snapshot buffer: <b>{tier.snapshotBufferAvg:F1}</b></div>"))
            .AppendLine("<div>Bandwidth: "
                + Invariant($"server {tier.serverSentKiBAvg:F1} KiB/s · client {tier.clientRecvKiBAvg:F1} KiB/s</div>"));
        // The same picture is already among the Scene Captures, so an embedded one is in the page
        // twice. As Base64 takes four characters for three bytes, a PNG of 3 MB adds about 8 MB.
        AppendTierScreenshot(page, tier);
        // The check is needed, as Max in AppendFpsChart throws on an empty list.
        if (tier.samples.Count > 0) AppendFpsChart(page, tier);
        page.AppendLine("</div>");
    }

    private static void AppendFpsChart(StringBuilder page, BenchmarkTierResult tier)
    {
        page.AppendLine("<div class=\"chart\">"
            + "<div style=\"color:#9aa0a6;font-size:13px;margin-bottom:6px\">FPS over time (1s samples)</div>");
        // The best second of this tier fills the bar, so bars of different tiers do not compare:
        // 30 FPS is half a bar where the best was 60, and a quarter where it was 120. The floor of
        // 1 avoids a division by zero when each sample is 0.
        var best = Math.Max(1, tier.samples.Max(static sample => sample.fps));
        foreach (var sample in tier.samples)
            AppendBar(page, Invariant($"{sample.t}s"), "fps", sample.fps / best, valueWidth: 48, Invariant($"{sample.fps:F0}"));
        page.AppendLine("</div>");
    }

    private static void AppendSummary(StringBuilder page, BenchmarkReport report)
    {
        page.AppendLine("<div class=\"card\"><h2>Summary Table</h2><table><thead><tr>")
            .AppendLine("<th>Players</th><th>FPS avg</th><th>FPS min</th><th>FPS max</th><th>Ping avg</th><th>Jitter avg</th>"
                + "<th>Buffer avg</th><th>Server out</th><th>Client in</th>")
            .AppendLine("</tr></thead><tbody>");
        foreach (var tier in report.tiers)
        {
            // The nine cells follow the order of the nine headings above, so a new column has to
            // go into both at the same place.
            page.AppendLine("<tr>").Append(Invariant($"<td>{tier.playerCount}</td>"))
                .Append(Invariant($"<td>{tier.fpsAvg:F1}</td><td>{tier.fpsMin:F1}</td><td>{tier.fpsMax:F1}</td>"))
                .Append(Invariant($"<td>{tier.pingMsAvg:F1} ms</td><td>{tier.pingJitterMsAvg:F1} ms</td>"))
                .Append(Invariant($"<td>{tier.snapshotBufferAvg:F1}</td>"))
                .AppendLine(Invariant($"<td>{tier.serverSentKiBAvg:F1} KiB/s</td><td>{tier.clientRecvKiBAvg:F1} KiB/s</td></tr>"));
        }
        page.AppendLine("</tbody></table></div>");
    }

    /// <summary>
    /// The colour is a class from Head. The scale is a divisor and has to be above 0. The value
    /// function runs twice for each tier, once for the bar and once for the text, so it should only
    /// read.
    /// </summary>
    private static void AppendComparisonChart(
        StringBuilder page, BenchmarkReport report, string label, string colour, float scale, Func<BenchmarkTierResult, float> value)
    {
        page.AppendLine("<div style=\"margin-top:14px\">"
            + $"<div style=\"color:#9aa0a6;font-size:13px;margin-bottom:6px\">{Esc(label)}</div>");
        foreach (var tier in report.tiers)
            AppendBar(page, Invariant($"{tier.playerCount}p"), colour, value(tier) / scale, valueWidth: 72, Invariant($"{value(tier):F1}"));
        page.AppendLine("</div>");
    }

    /// <summary>
    /// Label and value go into the page as they are; callers pass numbers they have already
    /// formatted. The share is cut to between 0 and 1, so 0.5 gives 50.0% and 1.7 gives 100.0%.
    /// Invariant matters for more than looks here: with a decimal comma, 50,0% is not valid CSS and
    /// the browser would ignore the width.
    /// </summary>
    private static void AppendBar(StringBuilder page, string label, string colour, float share, int valueWidth, string value) => page
        .Append($"<div class=\"bar-row\"><div class=\"bar-label\">{label}</div><div class=\"bar-track\"><div class=\"bar-fill {colour}\" ")
        .Append(Invariant($"style=\"width:{Math.Clamp(share, 0, 1) * 100:F1}%\"></div></div>"))
        .AppendLine(Invariant($"<div style=\"width:{valueWidth}px;text-align:right;font-size:12px\">{value}</div></div>"));

    private static bool HasAnyScreenshot(BenchmarkReport report) => report.tiers.Exists(TierHasScreenshot);

    /// <summary>
    /// Either source is enough, and an empty array counts as no picture. AppendTierScreenshot makes
    /// its choice by the same test, so a change here belongs there too.
    /// </summary>
    private static bool TierHasScreenshot(BenchmarkTierResult tier) =>
        tier.screenshotPng is { Length: > 0 } || !string.IsNullOrEmpty(tier.screenshotFileName);

    /// <summary>
    /// The &amp; has to go first: replaced last, it would turn the &amp;lt; just made into
    /// &amp;amp;lt;, and the reader would see the code in place of the sign. Null becomes an empty
    /// text.
    /// </summary>
    private static string Esc(string? text) => (text ?? "").Replace("&", "&amp;").Replace("<", "&lt;").Replace(">", "&gt;");
}

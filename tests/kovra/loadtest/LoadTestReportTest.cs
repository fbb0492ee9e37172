/*
 * Pins the two outputs made from one BenchmarkReport: the JSON text from
 * NetworkRoomLoadTestRunner.SerializeReport and the HTML page from
 * NetworkRoomLoadTestReport.BuildHtml. Both are called directly, without a room or a server. xUnit
 * makes a new instance for each test, so each one starts with a report that has no tiers and adds
 * its own.
 */
using System.Text.Json.Nodes;

namespace Kovra.Tests.LoadTest;

/// <summary>The two forms of a report, which others read.</summary>
public sealed class LoadTestReportTest
{
    /// <summary>
    /// The scene name mixes quotes, a backslash, angle brackets and a line break, so that the
    /// escaping of JSON and of HTML is both put to work.
    /// </summary>
    private readonly BenchmarkReport _report = new()
    {
        scene = "A <\"big\"> \\ hall\n",
        platform = "WindowsPlayer (client)",
        transport = "ClientTransport",
        capturedAtUtc = "2026-01-02T03:04:05.0000000Z",
    };

    [Fact]
    public void Json_is_one_line_with_fixed_members_that_any_reader_takes()
    {
        // The voice rate is written with one decimal (49.96 becomes 50.0), the other measurements
        // with two (1234.567 becomes 1234.57).
        var tier = new BenchmarkTierResult { playerCount = 5, voiceLoadTest = true, voicePacketsPerSecond = 49.96f };
        tier.Add(new BenchmarkSample { fps = 1234.567f, pingMs = 12.345f, snapshotBuffer = 3, connections = 5 });
        _report.tiers.Add(tier);
        var json = NetworkRoomLoadTestRunner.SerializeReport(_report);
        Assert.Equal("{\"scene\":\"A <\\\"big\\\"> \\\\ hall\\u000a\",\"platform\":\"WindowsPlayer (client)\","
            + "\"transport\":\"ClientTransport\",\"capturedAtUtc\":\"2026-01-02T03:04:05.0000000Z\","
            + "\"tiers\":[{\"playerCount\":5,\"fpsMin\":1234.57,\"fpsMax\":1234.57,"
            + "\"fpsAvg\":1234.57,\"pingMsAvg\":12.35,\"pingJitterMsAvg\":0.00,\"snapshotBufferAvg\":3.00,\"serverSentKiBAvg\":0.00,"
            + "\"clientRecvKiBAvg\":0.00,\"voiceLoadTest\":true,\"voicePacketsPerSecond\":50.0,\"screenshotFileName\":\"\",\"samples\":["
            + "{\"t\":0,\"fps\":1234.57,\"pingMs\":12.35,\"jitterMs\":0.00,\"snapshotBuffer\":3,\"serverSentKiB\":0.00,"
            + "\"clientRecvKiB\":0.00,\"connections\":5}]}]}", json);
        // Reading the text back shows that the escapes lead to the very same scene name.
        Assert.Equal(_report.scene, (string)JsonNode.Parse(json)!["scene"]!);
    }

    [Fact]
    public void A_step_without_samples_is_no_error()
    {
        var tier = new BenchmarkTierResult { playerCount = 5 };
        _report.tiers.Add(tier);
        // Without samples fpsMin keeps its starting value, the largest float, which must be
        // written as plain digits without an exponent. The averages are 0 and not NaN.
        Assert.Contains("\"fpsMin\":340282346638528859811704183484516925440.00,\"fpsMax\":0.00,\"fpsAvg\":0.00",
            NetworkRoomLoadTestRunner.SerializeReport(_report));
        Assert.DoesNotContain("FPS over time", NetworkRoomLoadTestReport.BuildHtml(_report));
    }

    [Fact]
    public void The_page_holds_its_pictures_and_shows_each_bar_in_its_measure()
    {
        var empty = NetworkRoomLoadTestReport.BuildHtml(_report).ReplaceLineEndings("\n");
        Assert.EndsWith(" UTC</div>\n<p>No tier data recorded.</p></body></html>\n", empty);

        var seen = new BenchmarkTierResult { playerCount = 5, screenshotPng = [1, 2, 3] };
        var unseen = new BenchmarkTierResult { playerCount = 10 };
        foreach (var fps in (float[])[30, 60]) seen.Add(new BenchmarkSample { t = seen.samples.Count, fps = fps });
        // This average has no samples behind it, so it shows only in the chart that compares the
        // tiers. There it is the longest bar, while 30 of 60 fps still fills half of its own
        // chart. With a shared measure that bar would be 12.5% wide.
        unseen.fpsAvg = 240;
        _report.tiers.AddRange([seen, unseen]);
        var page = NetworkRoomLoadTestReport.BuildHtml(_report);
        Assert.Contains("Scene: <b>A &lt;\"big\"&gt; \\ hall", page);
        // Split gives one piece more than there are matches. Only the tier with a picture gets a
        // card.
        Assert.Equal(1, page.Split("<div class=\"shot-card\">").Length - 1);
        Assert.Contains("<img class=\"tier-shot\" alt=\"5 players\" src=\"data:image/png;base64,AQID\"/>", page);
        foreach (var (label, width) in (ReadOnlySpan<(string, string)>)[("0s", "50.0%"), ("10p", "100.0%")])
            Assert.Contains($"<div class=\"bar-label\">{label}</div><div class=\"bar-track\">"
                + $"<div class=\"bar-fill fps\" style=\"width:{width}\"></div></div>", page);
    }
}

/*
 * Sends a small report through NetworkBenchmarkUploader to a scripted service and checks the
 * request body and the one line that the user is told. The service is shared by the tests of the
 * class, so those that read its bodies or script its answers call Reset first. Upload drives the
 * routine in a world of its own until it has reported success or failure.
 */
using Kovra.Engine;

namespace Kovra.Tests.LoadTest;

/// <summary>What the results service gets, and what the user is told when it does not take it.</summary>
public sealed class UploadTest(ScriptedStandIns service) : IClassFixture<ScriptedStandIns>
{
    /// <summary>
    /// Hides System.IO.Path within this class.
    /// </summary>
    private const string Path = "/api/v1/benchmark/results/";

    /// <summary>
    /// The second tier keeps its defaults and has no picture.
    /// </summary>
    private readonly BenchmarkReport _report = new()
    {
        scene = "Hall",
        tiers = [new BenchmarkTierResult { playerCount = 5, fpsMin = 30, screenshotPng = [1, 2, 3] }, new BenchmarkTierResult()],
    };

    [Fact]
    public void The_service_gets_numbers_pictures_and_the_page_and_shows_it()
    {
        service.Reset();
        var answer = Upload(service.Address + Path, key: "secret");
        Assert.StartsWith("Uploaded. Docs run id: ", answer);
        var body = service.Bodies(Path).Single();
        // The order is compared too, not just the set of names.
        string[] members = ["scene", "platform", "transport", "capturedAtUtc", "htmlReport", "tiers"];
        Assert.Equal(members, body.AsObject().Select(member => member.Key));
        // Unlike the JSON file, the body leaves out the samples and carries the picture itself, as
        // Base64.
        Assert.Equal("{\"playerCount\":5,\"fpsMin\":30,\"fpsMax\":0,\"fpsAvg\":0,\"pingMsAvg\":0,\"pingJitterMsAvg\":0,"
            + "\"snapshotBufferAvg\":0,\"serverSentKiBAvg\":0,\"clientRecvKiBAvg\":0,\"voiceLoadTest\":false,"
            + "\"voicePacketsPerSecond\":0,\"screenshotBase64\":\"AQID\"}",
            body["tiers"]![0]!.ToJsonString());
        Assert.Equal("", (string)body["tiers"]![1]!["screenshotBase64"]!);
        using var browser = new HttpClient();
        // The run id is the last word of the answer. The Persian text comes back whole only if
        // both ways use the same encoding.
        Assert.Equal("<p>سلام</p>", browser.GetStringAsync(service.Address + Path + answer.Split(' ')[^1]).Result);
    }

    /// <summary>
    /// The answer is searched from the most to the least telling part: the "error" text, else the
    /// whole body. A success without an id is still a success, but gets a line that names no run.
    /// </summary>
    [Theory]
    [InlineData(500, "oops", "Upload failed: ")]
    [InlineData(200, "{\"success\":", "Invalid API response: ")]
    [InlineData(200, "null", "null")]
    [InlineData(200, "{\"success\":false}", "{\"success\":false}")]
    [InlineData(200, "{\"success\":false,\"error\":\"The disk is full.\"}", "The disk is full.")]
    [InlineData(200, "{\"success\":true,\"data\":{\"id\":\"\"}}", "Uploaded to docs API.")]
    public void Each_refusal_is_told(int status, string body, string told)
    {
        service.Reset();
        service.Trouble(new { path = Path, status, body });
        Assert.StartsWith(told, Upload(service.Address + Path));
    }

    /// <summary>
    /// The host name has a reserved ending that resolves nowhere, so an attempt to send would end
    /// in another message than this one.
    /// </summary>
    [Fact]
    public void Neither_report_nor_key_travels_unencrypted_to_another_machine() =>
        Assert.Contains("is not encrypted", Upload("http://results.example" + Path, key: "secret"));

    [Fact]
    public void Nothing_is_sent_without_an_address_or_without_results()
    {
        // Blanks alone count as no address.
        Assert.Equal("Benchmark API URL is empty.", Upload(" "));
        _report.tiers.Clear();
        Assert.Equal("No tier data to upload.", Upload(service.Address + Path));
    }

    /// <summary>
    /// Both callbacks fill the same list, and Single fails if the routine reports more than once
    /// within that time. The world must exist before the scene object that runs the routine.
    /// </summary>
    private string Upload(string address, string key = "")
    {
        using var test = new TestWorld();
        var told = new List<string>();
        new SceneObject("Runner").Add<Runner>().StartRoutine(
            NetworkBenchmarkUploader.UploadRoutine(_report, "<p>سلام</p>", address, key, told.Add, told.Add));
        test.Until(() => told.Count > 0);
        return told.Single();
    }

    private sealed class Runner : Behaviour;
}

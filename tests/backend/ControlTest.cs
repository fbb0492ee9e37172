/*
 * Checks the backend's two test controls: trouble ordered beforehand for a path, and the log of
 * the requests it has received. xunit builds the class anew for each test and disposes of it
 * afterwards, so every test has a backend of its own and finds no trouble or log entries left by
 * another.
 */
using System.Diagnostics;

namespace Kovra.Tests;

public sealed class ControlTest : IDisposable
{
    private const string Page = "<!DOCTYPE html><title>Bad gateway</title>";

    private readonly LocalBackend _backend = new();
    private readonly Caller _caller;

    public ControlTest() => _caller = new Caller(_backend.Address);

    public void Dispose() => _backend.Dispose();

    [Fact]
    public void Requests_go_wrong_as_often_as_they_are_told_to()
    {
        // Trouble on one path is used up in the order it was given. Calls 1 and 2 get the 502
        // page, call 3 loses its connection and throws, and call 4 succeeds, but not before 0.3
        // seconds have passed.
        _backend.Trouble(new { path = "/api/v1/getLatestDownloads", status = 502, body = Page, times = 2 });
        _backend.Trouble(new { path = "/api/v1/getLatestDownloads", drop = true });
        _backend.Trouble(new { path = "/api/v1/getLatestDownloads", delay = 0.3 });

        for (var i = 0; i < 2; i++)
        {
            var answer = _caller.Get("getLatestDownloads");
            Assert.Equal((502, Page), (answer.Status, answer.Text));
        }
        Assert.Throws<HttpRequestException>(() => _caller.Get("getLatestDownloads"));
        var began = Stopwatch.GetTimestamp();
        Assert.Equal(200, _caller.Get("getLatestDownloads").Status);
        Assert.True(Stopwatch.GetElapsedTime(began).TotalSeconds >= 0.3);
    }

    [Fact]
    public void The_request_log_tells_what_was_sent_but_no_secret()
    {
        var token = (string)_caller.Post("login", ("mobileNumber", "09123456789"), ("password", "kovra-demo"))["data"]!["token"]!;
        new Caller(_backend.Address, token).Get("getInfo");

        // Single also proves that one call leaves exactly one entry.
        var (login, info) = (_backend.Requests("/api/v1/login").Single(), _backend.Requests("/api/v1/getInfo").Single());
        Assert.Equal(["mobileNumber", "password"], login["fields"]!.AsArray().Select(field => (string)field!));
        Assert.Null(login["headers"]!["Authorization"]);
        Assert.Equal(("(secret)", "mina"), ((string)info["headers"]!["Authorization"]!, (string)info["person"]!));

        var everything = string.Concat(_backend.Requests().Select(request => request.ToJsonString())) + _backend.LogText;
        Assert.DoesNotContain(token, everything);
        Assert.DoesNotContain("09123456789", login.ToJsonString());
    }
}

/*
 * Take puts an uploaded report at the end of a queue, List links to all of them, and Show returns
 * the page of one. A report's number is its place in the queue, counted from 1. Nothing is ever
 * removed, so a link holds as long as the process runs, and no longer.
 */
using System.Collections.Concurrent;
using System.Net;

namespace Kovra.StandIns;

/// <summary>Takes the reports of load tests, keeps them in memory, and shows them in a browser.</summary>
public sealed class ResultEndpoints
{
    public const string Root = "/api/v1/benchmark/results/";

    private const string PageStart = """
        <!DOCTYPE html><html lang="en"><meta charset="utf-8"/><title>Benchmark Results</title>
        <style>body{font:16px/1.7 system-ui,sans-serif;margin:40px;background:#12162a;color:#f3f5fb;} a{color:#37d3be;}</style>
        <h1>Benchmark Results</h1>
        """;

    private readonly ConcurrentQueue<(string Title, string Page)> _reports = [];

    public void Map(IEndpointRouteBuilder root)
    {
        root.MapPost(Root, Take);
        root.MapGet(Root, List);
        root.MapGet(Root + "{number:int}", Show);
    }

    private Task Take(HttpContext context)
    {
        var body = Wire.Body(context);
        // The pattern turns away a missing member, one of another type and an empty array alike.
        if (body["tiers"] is not System.Text.Json.Nodes.JsonArray { Count: > 0 }) throw new Refusal(400, "A report has at least one tier.");
        _reports.Enqueue(($"{body.Text("scene")}, {body.Text("capturedAtUtc")}", body.Required("htmlReport")));
        var id = $"{_reports.Count}";
        return context.Response.WriteAsJsonAsync(new { success = true, data = new { id, docsPage = Root, reportPath = Root + id } });
    }

    /// <summary>
    /// Titles come from the upload, so they are encoded, or their characters would be read as
    /// markup. The links count from 1, as Show does.
    /// </summary>
    private Task List(HttpContext context) => Write(context, PageStart + (_reports.IsEmpty
        ? "<p>No load test has uploaded its report yet.</p>"
        : string.Concat(_reports.Select((report, i) => $"<p><a href=\"{Root}{i + 1}\">{WebUtility.HtmlEncode(report.Title)}</a></p>"))));

    private Task Show(HttpContext context, int number)
    {
        // Number 1 is element 0. Outside the queue, as for 0, the default tuple has a null Page,
        // and that becomes the 404.
        var page = _reports.ElementAtOrDefault(number - 1).Page ?? throw new Refusal(404, "There is no such report.");
        return Write(context, page);
    }

    private static Task Write(HttpContext context, string page)
    {
        context.Response.ContentType = "text/html; charset=utf-8";
        return context.Response.WriteAsync(page);
    }
}

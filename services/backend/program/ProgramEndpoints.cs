namespace Kovra.Backend;

/// <summary>The program itself: its newest packages, and what went wrong in it.</summary>
public sealed class ProgramEndpoints(Links links, ILogger log)
{
    private sealed record CrashReport(string exceptionMessage = "", string stackTrace = "", string appVersion = "", string platform = "");

    public void Map(IEndpointRouteBuilder open, IEndpointRouteBuilder members)
    {
        open.MapGet("getLatestDownloads", () => Answer.Data(new
        {
            downloads = Catalogue.Downloads.Select(download => new
            {
                id = download.Id,
                name = download.Name,
                packageName = download.PackageName,
                description = download.Description,
                version = download.Version,
                file = links.Absolute(download.Path),
                accessLevel = "public",
                createdAt = Catalogue.MadeAt,
            }),
            pagination = new { count = Catalogue.Downloads.Length },
        }));

        members.MapPost("sendCrashReport", (Person me, CrashReport report) =>
        {
            log.LogWarning("{Person} reports a crash of {Version} on {Platform}: {Message}\n{Stack}", me.Username, report.appVersion, report.platform, report.exceptionMessage, report.stackTrace);
            return Answer.Data(new { message = "Thank you. We will look into it." });
        });
    }
}

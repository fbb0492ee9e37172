/*
 * Tells clients about the newest package and takes in their crash reports. The download list goes
 * on the open routes, while crash reports go on the members' routes and need a person. Reports are
 * only written to the log.
 */
namespace Kovra.Backend;

/// <summary>The program itself: its newest packages, and what went wrong in it.</summary>
public sealed class ProgramEndpoints(Package package, Links links, ILogger log)
{
    /// <summary>
    /// Fields missing from the JSON become empty strings.
    /// </summary>
    private sealed record CrashReport(string exceptionMessage = "", string stackTrace = "", string appVersion = "", string platform = "");

    public void Map(IEndpointRouteBuilder open, IEndpointRouteBuilder members)
    {
        // The version comes from the same Package that makes the download, so both agree. The
        // count is written by hand and must follow the list.
        open.MapGet("getLatestDownloads", () => Answer.Data(new
        {
            downloads = new[]
            {
                new
                {
                    id = 1,
                    name = "Kovra for phones and headsets",
                    packageName = Package.Id,
                    description = "The newest package.",
                    version = package.Version,
                    file = links.Absolute(Package.Path),
                    accessLevel = "public",
                    createdAt = Catalogue.MadeAt,
                },
            },
            pagination = new { count = 1 },
        }));

        members.MapPost("sendCrashReport", (Person me, CrashReport report) =>
        {
            // Values fill the placeholders by position, not by name, so keep both in the same
            // order.
            log.LogWarning("{Person} reports a crash of {Version} on {Platform}: {Message}\n{Stack}",
                me.Username, report.appVersion, report.platform, report.exceptionMessage, report.stackTrace);
            return Answer.Data(new { message = "Thank you. We will look into it." });
        });
    }
}

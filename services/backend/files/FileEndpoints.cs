/*
 * Serves the file library to signed-in people through three routes: list, upload and download.
 * UserFiles does the storing and looking up, while this class checks the input and turns results
 * into answers. An upload first waits its turn in a filter keyed by the person's number, and only
 * then is its form read and checked.
 */
using Microsoft.AspNetCore.Mvc;

namespace Kovra.Backend;

/// <summary>A person's library: its list, new files for it, and the files themselves.</summary>
public sealed class FileEndpoints(UserFiles files, Links links, bool isOpenToOthers)
{
    private const int LongestName = 200;

    /// <summary>What arrives lies on the disk until it is whole, and some files never are.</summary>
    private readonly Turns _uploads = new(static asked => $"{asked.Features.Get<Person>()!.Id}", ofEach: 4, mostWaiting: 30);

    public void Map(IEndpointRouteBuilder members)
    {
        members.MapGet("userFiles", (Person me, string? type) =>
        {
            var mine = files.For(me, type);
            return Answer.Data(new { files = mine, pagination = new { count = mine.Length } });
        });
        // The limit covers the whole request body, with the form's wrapping around the file.
        members.MapPost("uploadUserFile", Upload).WithMetadata(new RequestSizeLimitAttribute(UserFiles.BiggestBytes))
            .AddEndpointFilter(_uploads.Wait);
        members.MapGet("userFile/{id:int}", (Person me, int id) =>
        {
            // Samples are looked up first; their numbers cannot meet those of uploads, which begin
            // at 101.
            if (Array.Find(Catalogue.Files, sample => sample.Id == id) is { } sample) return Results.Redirect(links.Absolute(sample.Path));
            // A file without an owner counts as the caller's own: for person 3, null becomes 3 and
            // matches, while owner 2 does not. Somebody else's file gets the same answer as a
            // missing one.
            return files.Find(id) is { } file && (file.Owner ?? me.Id) == me.Id
                ? Results.File(files.PathOf(file.StoredAs), file.MimeType, enableRangeProcessing: true)
                : Answer.NotFound("This file of yours");
        });
    }

    /// <param name="asked">In place of its form, which would be read before the filter.</param>
    private async Task<IResult> Upload(Person me, HttpContext asked)
    {
        // Without a form an empty one is checked, so the caller gets the list of mistakes.
        var form = await Fields.BindAsync(asked) ?? new Fields(FormCollection.Empty);
        var (name, file, isForAll) = (form["name"].Trim(), form.File("file"), form["forAll"] == "true");
        var type = file == null ? null : UserFiles.TypeOf(file);
        var mistakes = new Mistakes();
        mistakes.Unless(name.Length is > 0 and <= LongestName, "name", $"A name has 1 to {LongestName} characters.");
        mistakes.Unless(file is { Length: > 0 }, "file", "No file came with this.");
        // Skipped when no file came, so that its absence is reported once.
        mistakes.Unless(file == null || type != null, "file", $"Only these kinds are taken: {UserFiles.Kinds}.");
        mistakes.Unless(!isForAll || !isOpenToOthers, "forAll", "Where people from elsewhere come, nobody gives files to all.");
        // Past this point file and type are not null, which the "!" marks below rely on.
        if (mistakes.Any) return mistakes.Answer("The file could not be kept.");
        // Null means that the person's limit is reached; files for all have no owner and skip that
        // check.
        return await files.Add(isForAll ? null : me, name, file!, type!) is { } kept
            ? Answer.Data(new { message = "The file is in your library.", file = kept })
            : Answer.Refusal(StatusCodes.Status403Forbidden, $"Your files may take {UserFiles.MostBytes >> 20} MB together.");
    }
}

namespace Kovra.Backend;

/// <summary>What is open to everybody who has the link: pictures of rooms, shared files, packages of the program.</summary>
public sealed class MediaEndpoints(UserFiles files)
{
    public void Map(IEndpointRouteBuilder root)
    {
        var media = root.MapGroup("/media");
        media.MapGet("pictures/{name}", (string name) => Pictures.Find(name) is { } picture ? Results.Bytes(picture.Bytes, picture.MimeType) : Answer.NotFound("This picture"));
        media.MapGet("packages/{name}", (string name) => Array.Find(Catalogue.Downloads, download => download.Path.EndsWith($"/{name}", StringComparison.Ordinal)) is { } download
            ? Results.Bytes(Package.Make(download), "application/vnd.android.package-archive")
            : Answer.NotFound("This package"));
        media.MapGet("files/{storedAs}", (string storedAs) => files.FindStored(storedAs) is { } file
            ? Results.File(files.PathOf(file.StoredAs), file.MimeType, enableRangeProcessing: true)
            : Answer.NotFound("This file"));
    }
}

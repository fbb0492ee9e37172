namespace Kovra.Backend;

/// <summary>What is open to everybody who has the link: pictures of rooms, shared files, packages of the program.</summary>
public sealed class MediaEndpoints(UserFiles files, Package package)
{
    public void Map(IEndpointRouteBuilder root)
    {
        var media = root.MapGroup("/media");
        media.MapGet("pictures/{name}", (string name) =>
            Pictures.Find(name) is { } picture ? Results.Bytes(picture.Bytes, picture.MimeType) : Answer.NotFound("This picture"));
        root.MapGet(Package.Path, () => Results.Bytes(package.Make(), "application/vnd.android.package-archive"));
        media.MapGet("files/{storedAs}", (string storedAs) => files.FindStored(storedAs) is { } file
            ? Results.File(files.PathOf(file.StoredAs), file.MimeType, enableRangeProcessing: true)
            : Answer.NotFound("This file"));
    }
}

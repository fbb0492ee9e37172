namespace Kovra.Engine;

/// <summary>
/// Opens a scene straight from the bundles beside a catalog on this machine. A server runs the very bytes that its clients
/// download, without a content service.
/// </summary>
public static class PackedScene
{
    /// <summary>Replaces what is loaded, at once. Fails with a sentence on what is missing or damaged.</summary>
    public static Scene Open(World world, string catalogFile, string address)
    {
        var catalog = ContentCatalog.Read(new Uri(Path.GetFullPath(catalogFile)), File.ReadAllText(catalogFile));
        if (catalog.EntriesOf(address) is not [var entry, ..])
            throw new InvalidDataException($"{catalogFile} has no \"{address}\".{NearestName.Hint(address, catalog.Keys)}");

        var bundles = catalog.Locate(address).Select(location => location.Bundle).OfType<ContentCatalog.Bundle>()
            .Select(bundle => new Bundle(bundle.Address!.LocalPath, bundle.Checksum)).ToArray();
        var resources = new Resources(new BundleFiles(bundles), Resources.Shipped);
        var document = resources.Load<SceneDocument>(entry.File) ?? throw new InvalidDataException($"\"{address}\" is no scene.");
        document.Prepare(); // Else the first guest would wait for the player's template to be read.
        var scene = world.Scenes.LoadNow(entry.File[(entry.File.LastIndexOf('/') + 1)..], document.Make);
        scene.IsFromBundles = true;
        // Components of the room may ask for more out of the same catalog.
        RemoteContent.Of(world).Take(catalog);
        scene.WhenUnloaded(() =>
        {
            resources.Dispose();
            foreach (var bundle in bundles) bundle.Dispose();
        });
        return scene;
    }
}

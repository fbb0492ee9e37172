/*
 * Covers the smaller loaders that stand in a scene as components, as opposed to the room loader of
 * the lobby. The constructor adds a props bundle and some entries to the catalog of a LoaderWorld,
 * publishes it again and has it loaded, so the components find their addresses at once. The tests
 * then follow what is loaded until it is released, and wait for log lines where a component offers
 * no callback.
 */
using Kovra.Engine;
using static Kovra.Tests.RoomLoading.LoaderWorld;

namespace Kovra.Tests.RoomLoading;

public sealed class LocalLoadersTest : IDisposable
{
    /// <summary>
    /// The test framework makes a new instance for each test, so catalog, cache and log lines are
    /// not shared between them.
    /// </summary>
    private readonly LoaderWorld _test = new();

    public LocalLoadersTest()
    {
        _test.Catalog
            .AddBundle("props", ("Lamp.template.yaml", "position: 0, 1, 0"), ("red.material.yaml", "color: \"#FF0000\""),
                ("blue.material.yaml", "color: \"#0000FF\""))
            .AddEntry("lamp", "Template", "props/Lamp", ["props"], "decor")
            .AddEntry("red", "Material", "props/red", ["props"], "decor")
            .AddEntry("blue", "Material", "props/blue", ["props"], "decor")
            .AddEntry("Assets/Scenes/10SitRoom.scene.yaml", "Scene", "yard/yard", ["yard"])
            .Publish();
        // Must come after Publish, or the catalog in memory would lack the entries added above.
        // What a test publishes later is unknown to it at first.
        Assert.Null(_test.Await((done, failed) => _test.Loader.EnsureInitialized(done, failed)));
    }

    public void Dispose() => _test.Dispose();

    [Fact]
    public void What_a_local_loader_has_loaded_lives_until_its_last_use_is_released()
    {
        var loader = new SceneObject("Shelf").Add<AddressableLocalLoader>();
        var lamp = _test.Ask<SceneObject>(answer => loader.InstantiateAsync("lamp", loader.Transform, answer));
        var red = _test.Ask<Material>(answer => loader.LoadAsset("red", answer));
        // Red is now in use twice, once by its address and once by the label it shares with blue.
        // The lamp has the label too, but is no material and is left out.
        var all = _test.Ask<Material[]>(answer => loader.LoadAssetsByLabel("decor", answer));
        Assert.Equal("Shelf/Lamp", lamp.Path);
        Assert.Equal(["props/red", "props/blue"], all.Select(material => material.Name));

        // Releasing an address that was never loaded must do nothing.
        loader.ReleaseAsset("never loaded");
        loader.ReleaseAsset("lamp");
        loader.ReleaseAsset("decor");
        // Releasing the label takes one of red's two uses away, so it still exists. Destroying the
        // loader gives up the other, and then it is gone.
        Assert.Equal((false, true), (lamp.Exists(), red.Exists()));
        loader.DestroyNow();
        Assert.False(red.Exists());
    }

    [Fact]
    public void An_address_of_another_kind_or_of_nothing_is_an_error()
    {
        var loader = new SceneObject("Shelf").Add<AddressableLocalLoader>();
        _test.World.ExpectError("Failed to");
        // The lamp is in the catalog, but as a template and not as a material. The sofa below has
        // no entry at all.
        Assert.Equal("Failed to load asset: lamp", _test.Ask<string>(answer => loader.LoadAsset<Material>("lamp", onError: answer)));
        Assert.Equal("Failed to instantiate: sofa", _test.Ask<string>(answer => loader.InstantiateAsync("sofa", onError: answer)));
    }

    [Fact]
    public void The_example_loads_its_scene_in_place_of_its_own()
    {
        new SceneObject("Example").Add<SceneLoaderExample>();
        _test.World.Until(() => _test.Lines.Contains("Scene loaded: Assets/Scenes/10SitRoom.scene.yaml"));
        // The address leads to the scene inside the yard bundle, so the active scene bears that
        // name and not the one in the address.
        Assert.Equal("yard", _test.ActiveScene);
    }

    [Fact]
    public void The_object_of_a_headset_loader_stands_below_it_and_goes_with_it()
    {
        var loader = new SceneObject("Stage").Add<AddressableXRLoader>(loader => loader.addressableReference = "lamp");
        // This line is awaited because the loader works on its own and gives the test no callback.
        _test.World.Until(() => _test.Lines.Contains("[AddressableXRLoader] XR teleport fixes applied."));
        Assert.NotNull(Search.ByPath("Stage/Lamp"));
        loader.DestroyNow();
        Assert.Null(Search.ByPath("Stage/Lamp"));
    }

    [Fact]
    public void What_a_headset_loader_brings_into_a_room_stands_on_its_server_too()
    {
        using var room = new TestRoom(room: "Atrium",
            scene: () => new SceneObject("Stage").Add<AddressableXRLoader>(loader => loader.addressableReference = "furniture/Sofa"));
        // The search runs in the server's world, so a sofa that only the client had loaded would
        // not end the wait.
        room.Await(() => room.Server.Do(() => Search.ByPath("Stage/Sofa")) != null);
    }

    [Fact]
    public void A_remote_scene_loader_finds_a_room_that_is_newer_than_the_catalog_and_downloads_it_once()
    {
        // Published after the constructor had the catalog loaded, so the first pass must fetch a
        // newer one to find the attic.
        _test.Catalog.AddRoom("attic", "objects: [{ name: Beam }]").Publish();
        foreach (var (catalog, download) in new[] { ("Catalog updated", "Download Complete"), ("already up to date", "already in cache") })
        {
            // Without this the second pass would be satisfied by the success line of the first and
            // end before its own loader had done anything.
            _test.Lines.Clear();
            new SceneObject("Door").Add<RemoteSceneLoader>(loader => loader.sceneReference = "rooms/attic");
            _test.World.Until(() => _test.Lines.Contains("🎉 Successfully loaded scene: attic"));
            Assert.Contains(_test.Lines, line => line.Contains(catalog));
            Assert.Contains(_test.Lines, line => line.Contains(download));
        }
    }

    [Fact]
    public void A_scene_can_begin_without_bundles_and_catalogs()
    {
        // Fills the catalog list and the cache first, since finding them empty would otherwise
        // prove nothing.
        Assert.Null(_test.Join(Hall));
        new SceneObject("Broom").Add<ClearAddressablesCache>();
        _test.World.Frames();
        Assert.Empty(RemoteContent.Current.Catalogs);
        Assert.Empty(Directory.GetFiles(RemoteContent.Current.Caches.Current.Path));
    }
}

/*
 * Follows a user into rooms and out again, and checks what is left behind: the active scene, the
 * loader's own record of the room, network managers and connections. A LoaderWorld supplies the
 * lobby, the rooms and the list of events, and the first test adds a TestSession whose server
 * counts connections. Rooms that need a network manager get it from the RoomSession template, so
 * it exists only once the room stands. Other tests leave at awkward moments, change scenes without
 * the loader, or give it rooms and lobbies that cannot be loaded.
 */
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Network;
using static Kovra.Tests.RoomLoading.LoaderWorld;

namespace Kovra.Tests.RoomLoading;

public sealed class EnterAndLeaveTest
{
    private const string RoomWithManager = "objects: [{ template: RoomSession }]";

    [Fact]
    public void The_room_is_connected_one_frame_after_it_stands_and_leaving_ends_in_the_lobby_without_a_manager()
    {
        using var room = new TestSession(backend: "http://127.0.0.1:1");
        room.ExpectError("NetworkManager destroyed!");
        using var test = new LoaderWorld(room: RoomWithManager);
        test.World.ExpectError("NetworkManager destroyed!");
        (ClientSessionManager.SceneIP, ClientSessionManager.ScenePort) = ("127.0.0.1", 9);
        var loader = test.Loader;
        // The manager comes with the room, so its transport cannot be replaced before this event,
        // and must be replaced before the next frame, in which the client connects.
        loader.OnSceneLoadCompleted.AddListener(_ => NetworkManager.singleton!.NewClientTransport = room.NewTransport);

        Assert.Null(test.Join(Hall));
        Assert.Equal((true, Hall), (loader.HasLoadedAddressableScene, loader.CurrentLoadedSceneAddress));
        // Join answers as soon as the room stands, with the client not yet started. The frames
        // stepped below are what lets it connect.
        Assert.False(NetworkClient.Started);
        Assert.Equal(0, ConnectionsAtServer());
        test.World.Frames();
        Assert.True(NetworkClient.Started);
        Assert.Equal(1, ConnectionsAtServer());
        Assert.Equal(9, NetworkManager.singleton!.Port);

        // An inactive manager that is kept across scenes outlives the change to the lobby by
        // itself and is missed by a search for active objects. It has to be removed on purpose,
        // hence alsoInactive in the check.
        new SceneObject("Forgotten", active: false).Add<SimpleNetworkManager>().SceneObject.KeepAcrossScenes();
        Assert.Null(test.Leave());
        Assert.Equal(Lobby, test.ActiveScene);
        Assert.Empty(Search.All<NetworkManager>(alsoInactive: true));
        Assert.False(NetworkClient.Started || loader.HasLoadedAddressableScene);
        // The lobby is built anew on return and brings another loader with it. The one that lived
        // through the room must stay, and the newcomer must go.
        Assert.Same(loader, Assert.Single(Search.All<AddressableSceneLoader>()));
        Assert.Equal(0, ConnectionsAtServer());

        // Steps the session, counts on its server, and then enters the loader's world again.
        // Without that last step the static lookups in the test would go on asking the wrong
        // world.
        int ConnectionsAtServer()
        {
            room.Frames();
            var count = room.Server.Do(() => NetworkServer.Connections.Count);
            test.World.World.Enter();
            return count;
        }
    }

    [Fact]
    public void Who_leaves_the_moment_the_room_stands_is_not_connected()
    {
        using var test = new LoaderWorld(room: RoomWithManager);
        test.World.ExpectError("NetworkManager destroyed!");
        // With an address set, a missing one cannot be the reason that nothing connects.
        ClientSessionManager.SceneIP = "127.0.0.1";
        // Leaves inside the completed event, before the frame in which the room would have been
        // connected.
        test.Loader.OnSceneLoadCompleted.AddListener(_ => test.Loader.ReturnToLobbyScene(Lobby));
        test.BeginJoin(Hall);
        test.World.Until(() => test.Lines.Contains("[Addressables] Lobby loaded."));
        Assert.DoesNotContain(test.Lines, line => line.Contains("ConnectSessionClient") || line.Contains("to connect after room load"));
    }

    /// <summary>
    /// With null the join is left before a single frame has passed, otherwise as soon as the named
    /// event has been heard.
    /// </summary>
    [Theory]
    [InlineData(null)]
    [InlineData("DownloadStarted")]
    [InlineData("SceneLoadStarted")]
    public void A_join_that_is_left_on_its_way_never_arrives_and_calls_nobody(string? reached)
    {
        using var test = new LoaderWorld();
        test.BeginJoin(Hall);
        if (reached != null) test.World.Until(() => test.Heard.Contains(reached));
        // Leave does not empty Heard, so this copy is compared with the whole list later. Any late
        // event or callback of the abandoned join would make the two differ.
        var heard = test.Heard.ToArray();
        Assert.Null(test.Leave());

        // A download of its own takes longer than what might be left of the join.
        test.World.Until(() => test.Loader.IsCatalogLoaded);
        test.Catalog.Service.Trouble(new { path = "/Android/pond.bundle", delay = 0.5 });
        // Asked of RemoteContent directly and not through the loader, so this download adds
        // nothing to Heard itself.
        var other = RemoteContent.Current.Download(Yard);
        test.World.Until(() => other.IsDone);
        Assert.Equal(heard, test.Heard);
        Assert.Equal((Lobby, null), (test.ActiveScene, test.Loader.CurrentLoadedSceneAddress));
    }

    [Fact]
    public void After_another_way_out_of_a_room_the_next_join_still_shows_its_row()
    {
        using var test = new LoaderWorld();
        Assert.Null(test.Join(Hall));
        // Changes the scene behind the loader's back. The loader must notice on its own that its
        // room is gone, or the next join would start from a stale state.
        test.World.World.Scenes.BeginLoad(Lobby);
        test.World.Until(() => test.ActiveScene == Lobby);
        Assert.False(test.Loader.HasLoadedAddressableScene);

        var (row, shown) = (new SceneObject("Row", active: false).Add<RoomListItem>(), (RoomListItem?)null);
        test.Loader.currentRoomItem = row;
        test.Loader.OnSceneLoadStarted.AddListener((_, item) => shown = item);
        Assert.Null(test.Join(Hall));
        Assert.Same(row, shown);
    }

    [Fact]
    public void A_second_room_takes_the_place_of_the_first_and_can_be_unloaded()
    {
        using var test = new LoaderWorld();
        Assert.Null(test.Join(Hall));
        Assert.Null(test.Join(Yard));
        // Hall is missing from the loaded scenes, so the second room replaces the first and is not
        // added beside it.
        Assert.Equal(["yard", "Persistent"], test.World.World.Scenes.Loaded.Select(scene => scene.Name));
        Assert.Equal(Yard, test.Loader.CurrentLoadedSceneAddress);

        // Unloading takes no error callback, so Await can only answer with null here. Floor is
        // part of both rooms, and finding none below shows that Yard is really gone.
        Assert.Null(test.Await((done, _) => test.Loader.UnloadCurrentScene(done)));
        Assert.Null(Search.ByName("Floor"));
        Assert.False(test.Loader.HasLoadedAddressableScene);
    }

    [Fact]
    public void A_room_that_cannot_be_read_leaves_the_user_in_the_lobby()
    {
        // The text breaks off inside a YAML list. The bundle itself downloads well, and the
        // failure comes only when the room is read, at which point the lobby must still be there.
        using var test = new LoaderWorld(room: "objects: [ {");
        test.World.ExpectError("hall");
        Assert.StartsWith($"Failed to load scene '{Hall}'", test.Join(Hall));
        Assert.Equal("Error", test.Heard[^1]);
        Assert.Equal((Lobby, null), (test.ActiveScene, test.Loader.CurrentLoadedSceneAddress));
    }

    [Theory]
    [InlineData(" ", "Lobby scene name is empty.")]
    [InlineData("Lobyy", "There is no such scene.")]
    public void A_lobby_that_is_not_there_is_an_error_and_the_room_stays(string lobby, string error)
    {
        using var test = new LoaderWorld();
        test.World.ExpectError(error);
        Assert.Null(test.Join(Hall));
        Assert.EndsWith(error, test.Await((done, failed) => test.Loader.ReturnToLobbyScene(lobby, done, failed)));
        Assert.Equal("hall", test.ActiveScene);
    }

    [Fact]
    public void Broken_materials_are_named_when_they_can_be_seen_and_are_not_part_of_an_avatar()
    {
        // Of three broken materials only the one on Poster counts for the room: Hidden is
        // inactive, and EyeLeft is taken for a part of an avatar by its name. Floor has a sound
        // material.
        using var test = new LoaderWorld(room: """
            objects:
              - { name: Wall, children: [{ name: Poster, MeshRenderer: { sharedMaterials: { shader: Kovra/Error } } }] }
              - { name: Hidden, active: false, MeshRenderer: { sharedMaterials: { shader: Kovra/Error } } }
              - { name: EyeLeft, MeshRenderer: { sharedMaterials: { shader: Kovra/Error } } }
              - { name: Floor, MeshRenderer: { sharedMaterials: { color: "#FFFFFF" } } }
            """);
        test.World.ExpectError("on 'Wall/Poster' (shader: Kovra/Error)");
        test.World.ExpectError("Scene 'hall' has 1 broken room material(s).");
        Assert.Null(test.Join(Hall));
        // The avatar line has been written twice by the time these seconds are over, so the check
        // is repeated after the room was entered.
        test.World.Seconds(2.1f);
        Assert.Equal(2, test.Lines.Count(line => line.Contains("1 avatar mesh material(s)")));
    }
}

/*
 * Follows connections through their life: being let in, being lost, stopping, returning and moving
 * to another scene. The tests drive several peers frame by frame and compare the notices their
 * managers collect, the objects left in each world and the messages heard by handlers. Doorkeeper
 * puts a password in front of the room, and SlowDisk holds back the loading of a scene until a
 * test releases it. What a test sets up between Join and the next frames takes effect before the
 * newcomer has been let in.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Manager;

public sealed partial class SessionTest
{
    [NetworkMessage] private partial struct Password { public string word; }
    [NetworkMessage] private partial struct Answer { public bool isRight; }
    [NetworkMessage] private partial struct Remark { public string words; }

    /// <summary>
    /// Lets in who knows the word. The client sends a Password when it is asked to authenticate,
    /// the server replies with an Answer and gives its verdict, and the client settles its own side
    /// when the Answer arrives.
    /// </summary>
    private sealed class Doorkeeper : NetworkAuthenticator
    {
        /// <summary>
        /// Read on the client when it authenticates. The server compares with a fixed "please", so
        /// changing this on one peer does not change what is accepted.
        /// </summary>
        public string Word = "please";

        /// <summary>
        /// The sender has not been let in yet, so the handler must do without authentication;
        /// otherwise the password itself would close the connection.
        /// </summary>
        public override void OnStartServer() => NetworkServer.RegisterHandler<Password>((connection, password) =>
        {
            // Sent ahead of the verdict, while the connection is still there to carry it.
            connection.Send(new Answer { isRight = password.word == "please" });
            if (password.word == "please") ServerAccept(connection);
            else ServerReject(connection);
        }, needsAuthentication: false);

        /// <summary>
        /// Nothing to do on connecting: the verdict waits for the Password message.
        /// </summary>
        public override void OnServerAuthenticate(NetworkConnection connection) { }

        public override void OnStartClient() => NetworkClient.RegisterHandler<Answer>(answer =>
        {
            if (answer.isRight) ClientAccept();
            else ClientReject();
        }, needsAuthentication: false);

        public override void OnClientAuthenticate() => NetworkClient.Send(new Password { word = Word });
    }

    [Fact]
    public void Nobody_is_let_in_without_the_word()
    {
        using var room = new TestPeers(prepareManager: static place => place.Add<Doorkeeper>());
        var honest = room.Join();
        room.Frames(5);
        Assert.NotNull(honest.Player);

        var stranger = room.Join();
        // Changed before the first frame after the join, so the wrong word is the one that gets
        // sent.
        stranger.Manager.SceneObject.Find<Doorkeeper>()!.Word = "open up";
        room.Frames(5);
        Assert.Equal(["client started", "disconnected"], stranger.Manager.Notices);
        // The honest guest is connection 1 and the stranger 2.
        Assert.DoesNotContain("connection 2 let in", room.Server.Manager.Notices);

        // The client was not stopped: it tries again from there.
        stranger.Do(() =>
        {
            stranger.Manager.SceneObject.Find<Doorkeeper>()!.Word = "please";
            stranger.Manager.StartClient();
        });
        room.Frames(5);
        Assert.NotNull(stranger.Player);
    }

    [Fact]
    public void A_message_for_members_closes_the_connection_of_a_stranger()
    {
        using var room = new TestPeers(prepareManager: static place => place.Add<Doorkeeper>());
        var heard = new List<string>();
        // Registered without needsAuthentication: false, so a Remark from somebody not yet let in
        // must not reach this handler.
        room.Server.Do(() => NetworkServer.RegisterHandler<Remark>((connection, remark) => heard.Add($"{connection}: {remark.words}")));
        var impatient = room.Join();
        impatient.Manager.SceneObject.Find<Doorkeeper>()!.Enabled = false;
        impatient.Do(() => NetworkClient.Send(new Remark { words = "hello" }));
        room.Frames(5);
        Assert.Empty(heard);
        Assert.Contains("disconnected", impatient.Manager.Notices);

        var member = room.Join();
        room.Frames(5);
        member.Do(() => NetworkClient.Send(new Remark { words = "hello" }));
        room.Frames(2);
        // The member is number 2 although the stranger has gone: the number of a closed connection
        // is not given out again.
        Assert.Equal(["connection 2: hello"], heard);
    }

    [Fact]
    public void A_lost_client_keeps_its_view_and_gets_a_new_one_when_it_returns()
    {
        using var room = new TestPeers(clients: 2);
        var client = room.Clients[0];
        var (former, other) = (client.Player!, client.Copy(room.Clients[1].Player!.SceneObject.Find<Guest>()!)!);
        // The server ends the connection, so the client loses it without having asked for that.
        room.Server.Do(() => NetworkServer.Connections[0].Disconnect());
        room.Frames(3);
        Assert.Contains("disconnected", client.Manager.Notices);
        Assert.False(client.Do(() => NetworkClient.Active));
        // What the client last saw stays in its world after the loss, its own player included.
        Assert.True(former.Exists() && other.Exists());

        client.Do(() =>
        {
            client.Manager.StartClient();
            client.Manager.StartClient(); // Still connecting: noted and passed over.
        });
        room.Frames(6);
        // The old copies go when the new session brings its own. If they stayed, the count below
        // would be 4 instead of 2.
        Assert.False(former.Exists() || other.Exists());
        Assert.True(client.Player.Exists());
        Assert.Equal(2, client.Do(() => Search.All<Guest>().Count));
        Assert.Equal(2, room.Server.Do(() => Search.All<Guest>().Count));
        Assert.Contains(room.Logged, static line => line.Contains("still connecting"));
    }

    [Fact]
    public void A_client_that_is_stopped_hears_once_that_its_connection_ended()
    {
        using var room = new TestPeers(clients: 2);
        var (leaver, lost) = (room.Clients[0], room.Clients[1]);
        // One client is cut off by the server before it is stopped, the other is still connected
        // when it stops.
        room.Server.Do(() => NetworkServer.Connections[1].Disconnect());
        room.Frames(3);
        foreach (var client in new[] { leaver, lost })
        {
            // Stopped twice on purpose: the second call must add no notice.
            client.Do(client.Manager.StopClient);
            client.Do(client.Manager.StopClient);
            room.Frames(3);
            // Both ways lead to the same list. For the client that was cut off, "disconnected" was
            // noted at the loss and is not repeated by the stop.
            Assert.Equal(["client started", "connected", "disconnected", "client stopped"], client.Manager.Notices);
        }
    }

    [Fact]
    public void Destroying_the_manager_stops_what_runs()
    {
        using var room = new TestPeers(clients: 2);
        // Destroying the object without calling StopClient must still end the session, and the
        // server must notice that one has left.
        room.Clients[0].Do(room.Clients[0].Manager.SceneObject.DestroyNow);
        room.Frames(3);
        Assert.False(room.Clients[0].Do(() => NetworkClient.Started));
        Assert.Single(room.Server.Do(() => NetworkServer.Connections));
        room.Server.Do(room.Server.Manager.SceneObject.DestroyNow);
        room.Frames(3);
        Assert.False(room.Server.Do(() => NetworkServer.Active));
        Assert.Contains("disconnected", room.Clients[1].Manager.Notices);
    }

    [Fact]
    public void A_handler_can_be_replaced_and_removed_and_no_two_messages_share_a_number()
    {
        using var room = new TestPeers(clients: 1);
        var heard = new List<string>();
        // Sends one remark and gives it two frames to arrive, so that the next change of handlers
        // cannot overtake it.
        void Say(string words)
        {
            room.Clients[0].Do(() => NetworkClient.Send(new Remark { words = words }));
            room.Frames(2);
        }
        room.Server.Do(() => NetworkServer.RegisterHandler<Remark>((_, remark) => heard.Add($"former {remark.words}")));
        // A second handler for the same message takes the place of the first; if both ran, "former
        // hello" would be heard too.
        room.Server.Do(() => NetworkServer.RegisterHandler<Remark>((_, remark) => heard.Add(remark.words)));
        Say("hello");
        // Replacing works by name. Another name with the same number is refused, since the
        // receiver could not tell the two messages apart.
        var clash = Assert.Throws<InvalidOperationException>(() =>
            ServerSession.Of(room.Server.World).Handlers.Set("Other", Remark.WireId, static (_, ref _) => { }));
        Assert.Contains("the same number on the wire", clash.Message);
        room.Server.Do(NetworkServer.UnregisterHandler<Remark>);
        Say("anybody?");
        Assert.Equal(["hello"], heard);
    }

    [Fact]
    public void A_script_can_call_a_command_by_its_name()
    {
        using var room = new TestPeers(clients: 1);
        var guest = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        // Finds the command by its name and its number of arguments. Called on the client, it
        // takes the usual way over the server, and the name comes back as a synchronised value.
        room.Clients[0].Do(() => Members.Of(typeof(Guest)).FindOperation("CmdSetName", 1)!.Call(guest, "Mina"));
        room.Frames(5);
        Assert.Equal("Mina", Members.Of(typeof(Guest)).FindReadable("guestName")!.Get(guest));
        // The method that carries out the command must not be open to scripts, or they could run
        // it without going through the server.
        Assert.Null(Members.Of(typeof(Guest)).FindOperation("RunCmdSetName", 1));
    }

    /// <summary>
    /// Waits for a task before it hands the request to the real source, so a test decides when
    /// loading goes on.
    /// </summary>
    private sealed class SlowDisk(ISceneSource source, Task isRead) : ISceneSource
    {
        public async Task<Action<Scene>> Prepare(string name, IProgress<float> progress, CancellationToken cancellation)
        {
            await isRead;
            return await source.Prepare(name, progress, cancellation);
        }
    }

    [Fact]
    public void Who_gets_ready_just_as_the_server_leaves_the_scene_gets_its_player_in_the_next()
    {
        using var room = new TestPeers();
        var client = room.Join();
        var disk = new TaskCompletionSource();
        // The room is itself the source of scenes; this client alone now gets them through the
        // slow disk.
        client.World.Scenes.Source = new SlowDisk(room, disk.Task);
        // Stops at the moment the client has connected, so that its getting ready and the server's
        // change of scene cross each other.
        room.Until(() => client.Manager.Notices.Contains("connected"));
        room.Server.Do(() => room.Server.Manager.ServerChangeScene("Garden"));
        room.Until(() => room.Server.World.Scenes.Active.Name == "Garden");
        room.Frames(5);

        // The server has been in the new scene for 5 frames by now, while the client has been held
        // back in loading.
        disk.SetResult();
        room.Until(() => client.World.Scenes.Active.Name == "Garden");
        room.Frames(5);
        Assert.NotNull(client.Player);
    }

    [Fact]
    public void Everybody_follows_the_server_to_another_scene()
    {
        using var room = new TestPeers(clients: 2, static () =>
        {
            var thing = new SceneObject("Lamp");
            thing.Add<NetworkObject>();
            thing.Add<Lamp>();
        });
        // Copied into an array, since the list is live and would otherwise be compared with
        // itself.
        var connections = room.Server.Do(() => NetworkServer.Connections.ToArray());
        var formerPlayer = room.Clients[0].Player;
        room.Server.Do(() => room.Server.Manager.ServerChangeScene("Garden"));
        // The name of the scene is not enough: the client must also have been given a player other
        // than the one of the old scene.
        room.Until(() => room.Clients.TrueForAll(client => client.World.Scenes.Active.Name == "Garden"
            && client.Player != null && client.Player != formerPlayer));
        room.Frames(5);

        Assert.Equal(connections, room.Server.Do(() => NetworkServer.Connections));
        foreach (var peer in room.Clients.Append(room.Server))
        {
            Assert.Equal(2, peer.Do(() => Search.All<Guest>().Count));
            Assert.Single(peer.Do(() => Search.All<Lamp>()));
            // Looks among inactive objects too, so a second manager brought along by the new scene
            // would be found even if it were switched off.
            Assert.Same(peer.Manager, peer.Do(() => Assert.Single(Search.All<TestManager>(alsoInactive: true))));
        }

        // Whoever comes later is taken along.
        var late = room.Join();
        room.Until(() => late.Player != null);
        Assert.Equal("Garden", late.World.Scenes.Active.Name);
    }
}

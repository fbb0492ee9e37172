/*
 * Checks when room servers start and end, and whom they let in. Two tests send clients into spaces
 * and watch the servers through stage.Servers.Rooms, where Open gives the running server or starts
 * one. The other two use RoomServers alone, feed it a backend answer as JSON and expect a
 * LaunchException that names the cause.
 */
using System.Net.Http.Json;
using System.Net.NetworkInformation;
using System.Text.Json.Nodes;
using System.Text.RegularExpressions;
using Kovra.Launcher;

namespace Kovra.Tests;

/// <summary>Every space has a room server of its own, which runs only while it is needed.</summary>
public sealed class SpacesTest
{
    private const string Reason = "Reason";
    private static readonly (string, string) NoWindow = ("KOVRA_DISPLAY", "None");

    [Fact]
    public async Task A_new_space_for_two_keeps_its_people_apart_from_others_and_tells_the_third_that_it_is_full()
    {
        using var stage = new Rehearsal(Path.Combine("results", "spaces"));
        var mina = stage.Open(DemoPerson.Mina, NoWindow);
        var jonas = stage.Open(DemoPerson.Jonas, NoWindow);
        var sara = stage.Open(DemoPerson.Sara, NoWindow);
        var forTwo = await AddSpace(stage.Servers, capacity: 2);
        // Adding a space starts nothing; its server comes with the first guest.
        Assert.False(stage.Servers.Rooms.OfSpace(forTwo).IsOpen);

        mina.GoTo(forTwo);
        jonas.GoTo(DemoSpace.Atrium);
        foreach (var (visitor, space) in new[] { (mina, forTwo), (jonas, DemoSpace.Atrium) })
        {
            // Each of them must be alone. A second player here would mean that the two spaces
            // share a server.
            visitor.Do("wait", new { @object = Visitor.Player(2), gone = true, atMost = 0 });
            Assert.DoesNotContain("2 in the room", stage.Servers.Rooms.OfSpace(space).Open().LogText);
            Assert.DoesNotContain("Attempting to reconnect", visitor.Process.LogText);
        }

        // Jonas takes the second of two places, and Mina sees him before Sara tries. Otherwise
        // Sara might get the place herself.
        jonas.GoTo(forTwo);
        mina.WaitFor(Visitor.Player(2));
        sara.Knock(forTwo);
        sara.WaitFor(Reason);
        Assert.Equal("The room is full. Try again in a few minutes.",
            (string?)sara.Do("read", new { @object = Reason, component = "Label", member = "Text" }));
    }

    [Fact]
    public async Task A_server_ends_when_nobody_is_left_and_comes_back_for_the_next_guest_and_after_a_crash()
    {
        int port;
        using (var stage = new Rehearsal(Path.Combine("results", "idle-space")))
        {
            var mina = stage.Open(DemoPerson.Mina, NoWindow);
            mina.GoTo(DemoSpace.Atrium);
            var door = stage.Servers.Rooms.OfSpace(DemoSpace.Atrium);
            var first = door.Open();
            port = door.Port;

            // With no idle time allowed, the server would end at once if it were counted as empty.
            // It has to stay while Mina is inside and go after she leaves.
            stage.Servers.Rooms.IdleTime = TimeSpan.Zero;
            mina.Wait(2.5);
            Assert.Same(first, door.Open());
            mina.Leave();
            await Until(() => !door.IsOpen);

            // Long enough that idleness cannot end the second server, which leaves the kill as the
            // cause of the third start.
            stage.Servers.Rooms.IdleTime = TimeSpan.FromMinutes(10);
            mina.GoTo(DemoSpace.Atrium);
            var second = door.Open();
            Assert.NotSame(first, second);

            // Her client knocks again by itself. Whether it is still trying when the server is up depends on the machine.
            second.Kill();
            // The servers of one space write on in the same log, so the three openings are the
            // first, the one after idling and the one after the crash.
            await Until(() => Regex.Count(second.LogText, "is open on port") == 3);
        }
        // Checked after the stage is disposed, which has to end the last server too and free its
        // port.
        Assert.DoesNotContain(IPGlobalProperties.GetIPGlobalProperties().GetActiveUdpListeners(), listener => listener.Port == port);
    }

    [Fact]
    public void A_server_that_cannot_start_says_why()
    {
        using var rooms = new RoomServers(Path.Combine(Programs.BuildFolder, "results", "no-room"), new Dictionary<string, string>());
        // The room's name is misspelt on purpose, so the server ends at its start and its own
        // words have to reach the exception.
        rooms.Answer("""{"name": "space-1", "scene": "rooms/atruim", "capacity": 100000}""");
        Assert.Contains("Did you mean \"rooms/atrium\"?", Assert.Throws<LaunchException>(rooms.OfSpace(1).Open).Message);
    }

    [Fact]
    public void A_server_whose_log_cannot_be_written_says_so_too()
    {
        var folder = Path.Combine(Programs.BuildFolder, "results", "no-log");
        // A folder with the log's name stands in the way, so no file can be opened there. One left
        // by an earlier run does no harm.
        Directory.CreateDirectory(Path.Combine(folder, "space-1-atrium.log"));
        using var rooms = new RoomServers(folder, new Dictionary<string, string>());
        rooms.Answer("""{"name": "space-1", "scene": "rooms/atrium", "capacity": 10}""");
        Assert.Contains("space-1-atrium.log", Assert.Throws<LaunchException>(rooms.OfSpace(1).Open).Message);
    }

    /// <summary>
    /// Signs in as Mina, adds the space with her token and returns its id. An HTTP error throws in
    /// Post, so a refused request cannot pass for a space.
    /// </summary>
    private static async Task<int> AddSpace(Servers servers, int capacity)
    {
        using var backend = new HttpClient { BaseAddress = new Uri($"{servers.Addresses["KOVRA_BACKEND"]}/api/v1/") };
        var form = new FormUrlEncodedContent([new("mobileNumber", DemoPerson.Mina.Number), new("password", DemoPerson.Password)]);
        var signedIn = await Post("login", form);
        backend.DefaultRequestHeaders.Add("Authorization", $"Token {signedIn["token"]}");
        var made = await Post("addSpace", JsonContent.Create(new { name = "For two", capacity, assetBundleRoomId = 1, serverId = 1 }));
        return (int)made["space"]!["id"]!;

        async Task<JsonNode> Post(string path, HttpContent body)
        {
            using var answer = await backend.PostAsync(path, body);
            return JsonNode.Parse(await answer.EnsureSuccessStatusCode().Content.ReadAsStringAsync())!["data"]!;
        }
    }

    /// <summary>
    /// Looks first and then every 100 ms. When Patience.Limit has passed, Task.Delay throws and the
    /// test fails instead of hanging.
    /// </summary>
    private static async Task Until(Func<bool> isSo)
    {
        using var patience = new CancellationTokenSource(Patience.Limit);
        while (!isSo()) await Task.Delay(100, patience.Token);
    }
}

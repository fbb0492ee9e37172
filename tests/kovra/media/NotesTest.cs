/*
 * Checks how sticky notes spread through a room and which requests for them are refused or
 * corrected. Notes are asked for through the spawner on a guest's client, the room is run forward,
 * and the result is counted or read on the server and on other clients. Direct Cmd calls hand over
 * values of the test's own choosing.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

namespace Kovra.Tests.Media;

public class NotesTest
{
    private static readonly Color Yellow = new(1, 0.9f, 0.4f);

    [Theory]
    [InlineData(null)]
    [InlineData("Atrium")]
    [InlineData("Garden")]
    public void A_note_is_read_by_everybody_and_by_a_latecomer(string? place)
    {
        using var room = new TestRoom(room: place);
        var mina = room.Enter("Mina");
        var jonas = room.Enter("Jonas", DeviceKind.Phone);
        mina.Do(() => NetworkNoteSpawner.Instance!.SpawnNote("Ask <b>Sara</b> about the budget", Yellow));
        room.Seconds(0.3f);

        // The object is named after the first ten characters of the text, markup included: "Ask
        // <b>Sar".
        var note = room.Server.Find<NetworkNote>("Note_Ask <b>Sar");
        Near.Equal(mina.Position + mina.Player.Transform.Forward * 0.8f + new Vector3(0, 1.4f, 0), note.Transform.Position);
        foreach (var reader in (Person[])[mina, jonas, room.Enter("Late")])
        {
            var copy = reader.Copy(note);
            Assert.Equal(("Ask <b>Sara</b> about the budget", Yellow), (copy.noteText!.Text, copy.background!.Color));
            Near.Equal(note.Transform.Position, copy.Transform.Position);
        }
    }

    [Fact]
    public void A_blank_note_is_not_sent_and_a_huge_invisible_one_is_made_ordinary()
    {
        using var room = new TestRoom();
        var eve = room.Enter("Eve");
        var spawner = eve.Find<NetworkNoteSpawner>();
        spawner.SpawnNote(" \n ", Yellow);
        // A position of 1e30 and, in the next call, an all-zero rotation each have to be refused,
        // so neither leaves a note.
        spawner.CmdSpawnNote("far", Yellow, new Vector3(1e30f), Quaternion.Identity);
        spawner.CmdSpawnNote("crushed", Yellow, Vector3.One, default);
        spawner.CmdSpawnNote("a" + string.Concat(Enumerable.Repeat("🎉", 9000)), new Color(9, -9, 0, 0), Vector3.One, Quaternion.Identity);
        room.Seconds(1);

        var note = Assert.Single(Notes(eve));
        // The leading "a" is one UTF-16 unit and each emoji two, so whole characters add up to an
        // odd length. A cut at LongestText would split a pair, hence one unit less.
        Assert.Equal(NetworkNoteSpawner.LongestText - 1, note.syncedNoteText.Length);
        // Red 9 and green -9 are clamped to 1 and 0, and alpha is raised from 0 to 0.5 so that the
        // note can be seen.
        Assert.Equal(new Color(1, 0, 0, 0.5f), note.syncedNoteColor);
    }

    [Fact]
    public void A_guest_gets_only_so_many_notes_is_told_why_and_leaves_room_for_the_others()
    {
        using var room = new TestRoom(framesPerSecond: 10);
        var eve = room.Enter("Eve");
        var told = new List<string>();
        eve.Find<NetworkNoteSpawner>().Refused.AddListener(told.Add);
        Flood(eve, 500, seconds: 0.5f);
        Assert.Equal(NetworkNoteSpawner.NotesAtOnce, Notes(room.Server).Count);
        Assert.Equal(BoundedComponent.TooFast, told[0]);
        // Hundreds of requests are refused here, yet the guest hears of it four times at most.
        Assert.InRange(told.Count, 1, 4);

        Fill(eve);
        Assert.Equal(NetworkNoteSpawner.NotesPerGuest, Notes(room.Server).Count);
        Assert.Equal(BoundedComponent.TooMany, told[^1]);

        Fill(room.Enter("Eve again"));
        var mina = room.Enter("Mina");
        Flood(mina, 1, seconds: 1);
        Assert.Equal(NetworkNoteSpawner.NotesPerRoom, Notes(room.Server).Count);

        // Destroying a note on the server must give its place back. Otherwise Mina's next one
        // would be refused and the count would stay one short.
        room.Server.Do(() => NetworkServer.Destroy(Notes(room.Server)[0].NetworkObject!));
        room.Frames();
        Flood(mina, 1, seconds: 1);
        Assert.Equal(NetworkNoteSpawner.NotesPerRoom, Notes(room.Server).Count);

        void Fill(Person guest)
        {
            // Twelve rounds of ten with ten seconds between them get past the limit on speed, so
            // that the limit on number is what stops the guest.
            for (var round = 0; round < 12; round++) Flood(guest, 10, seconds: 10);
        }

        void Flood(Person guest, int count, float seconds)
        {
            for (var i = 0; i < count; i++) guest.Find<NetworkNoteSpawner>().SpawnNote("More", Yellow);
            room.Seconds(seconds);
        }
    }

    private static List<NetworkNote> Notes(RoomPeer peer) => peer.All<NetworkNote>();
}

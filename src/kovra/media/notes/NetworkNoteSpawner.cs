/*
 * Brings a note from a client's request to a spawned object. SpawnNote checks on the client what
 * can be known there, finds a place and sends CmdSpawnNote; RunCmdSpawnNote then checks everything
 * again on the server, because the command may come from anyone. The server fills the note before
 * it spawns it, and counts it against the quotas under its sender. The template must be assigned
 * on the server, and OnCreated registers it for clients.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>Lets a client put a sticky note into the room.</summary>
public sealed partial class NetworkNoteSpawner : PlacingSpawner
{
    /// <summary>Characters. More could not be read on a note; what is longer is cut.</summary>
    public const int LongestText = 300;
    /// <summary>
    /// The first two feed the rate allowance of a guest, the last two the quota of notes.
    /// </summary>
    public const int NotesAtOnce = 10, NotesPerSecond = 1, NotesPerGuest = 100, NotesPerRoom = 200;

    private const int CharactersInName = 10;

    public Template? noteTemplate;

    private readonly GuestAllowance _rate = new(NotesAtOnce, NotesPerSecond);
    private readonly SpawnQuota _notes = new(NotesPerGuest, NotesPerRoom);

    public static NetworkNoteSpawner? Instance => SceneSingleton.Get<NetworkNoteSpawner>() ?? Search.First<NetworkNoteSpawner>();

    [Command(FromAnyone = true)] public partial void CmdSpawnNote(string? noteText, Color noteColor, Vector3 position, Quaternion rotation);

    private protected override (float Distance, Vector3 Offset) UsualPlace => (0.8f, new Vector3(0, 1.4f, 0));

    /// <param name="spawnPoint">The note is upright for whoever looks along its forward axis.</param>
    public void SpawnNote(string? noteText, Color noteColor, Transform? spawnPoint = null)
    {
        if (!NetworkClient.Active) Log.Error("❌ Not connected to network!");
        else if (!RoomPermissionHelper.LocalUserCanSpawnContent())
            Log.Warning("[NetworkNoteSpawner] Spawning is restricted to admins in this room.");
        else if (string.IsNullOrWhiteSpace(noteText)) Log.Warning("❌ Note text is empty!");
        else
        {
            // A given spawn point is optional; FindPlace gets null when the caller leaves it out.
            var (position, rotation) = FindPlace(spawnPoint);
            Log.Info($"📝 Requesting to spawn note: '{PeerText.OneLine(noteText)}' at {position}");
            CmdSpawnNote(noteText.CutTo(LongestText), noteColor, position, rotation);
        }
    }

    protected override void OnCreated()
    {
        // Only the instance that the singleton registration accepts goes on to register the
        // template.
        if (SceneSingleton.Register(this) && noteTemplate != null) NetworkClient.RegisterTemplate(noteTemplate);
    }

    private void RunCmdSpawnNote(string? noteText, Color noteColor, Vector3 position, Quaternion rotation)
    {
        if (!RoomPermissionHelper.ServerConnectionCanSpawnContent(Sender)) return;
        if (noteTemplate == null)
        {
            Log.Error("❌ The note template is not assigned!");
            return;
        }
        // The order matters: a request with an unsound place ends here before it reaches the rate
        // and the quota.
        if (!SpawnPlace.IsSound(Sender, position, rotation) || !Admits(Sender, _rate, _notes)) return;

        // Cut again, since a sender need not have gone through SpawnNote. A missing text becomes
        // an empty one.
        var text = (noteText ?? "").CutTo(LongestText);
        Log.Info($"📝 [Server] Spawning note: '{PeerText.OneLine(text)}'");
        var thing = noteTemplate.Instantiate(position, rotation);
        thing.Name = $"Note_{PeerText.OneLine(text.CutTo(CharactersInName))}";
        // Without the component there is nothing to fill, so the instance is destroyed before it
        // is counted or spawned.
        if (thing.FindInChildren<NetworkNote>(alsoInactive: true) is not { } note)
        {
            Log.Error("❌ The spawned note has no NetworkNote component!");
            thing.Destroy();
            return;
        }
        // Must come before the spawn. The colour is brought into range first: a red of 3 becomes
        // 1, and an alpha of 0.1 becomes 0.5.
        note.ServerInitialize(text, AsPaper(noteColor));
        _notes.Add(thing, Sender);
        NetworkServer.Spawn(thing);
    }

    /// <summary>A note that cannot be seen would not be found and deleted either.</summary>
    private static Color AsPaper(Color color) =>
        new(Math.Clamp(color.R, 0, 1), Math.Clamp(color.G, 0, 1), Math.Clamp(color.B, 0, 1), Math.Clamp(color.A, 0.5f, 1));
}

/*
 * Shows a text on coloured paper and keeps both in synced fields for the clients. The server calls
 * ServerInitialize on a fresh instance, which fills the fields and paints the server's own copy. A
 * client paints its copy in OnStartClient, and the hooks paint again when one value changes,
 * taking the other from its field. All these paths end in ApplyNoteDataDirect.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>A sticky note in the room. Its text and colour never change.</summary>
public sealed partial class NetworkNote : NetworkComponent
{
    /// <summary>Paper that is darker than this gets light ink.</summary>
    private const float DarkPaper = 0.45f;

    public Label? noteText;
    public Image? background;

    [Synced(Hook = nameof(OnNoteTextChanged))] public partial string syncedNoteText { get; private set; } = "";
    [Synced(Hook = nameof(OnNoteColorChanged))] public partial Color syncedNoteColor { get; private set; } = Color.White;

    /// <summary>Before the note is spawned.</summary>
    public void ServerInitialize(string text, Color color)
    {
        if (!NetworkServer.Active) return;
        Log.Info($"📝 [Server] Setting note data: '{PeerText.OneLine(text)}' with color {color}");
        syncedNoteText = text;
        syncedNoteColor = color;
        ApplyNoteDataDirect(text, color);
    }

    /// <summary>Changes this copy alone.</summary>
    public void ApplyNoteDataDirect(string text, Color color)
    {
        // What the scene left unset is looked up once and then kept.
        noteText ??= SceneObject.FindInChildren<Label>(alsoInactive: true);
        background ??= Find<Image>();
        noteText?.Text = text;
        // The ink follows the brightness of the paper: a grayscale of 0.3 gets Theme.Text, while
        // exactly 0.45 already gets Theme.Night.
        noteText?.Color = color.Grayscale < DarkPaper ? Theme.Text : Theme.Night;
        background?.Color = color;
        Log.Info($"📝 Applied note data: '{PeerText.OneLine(text)}' with color {color}");
    }

    protected override void OnStartClient()
    {
        Log.Info($"📝 [Client] Received note: '{PeerText.OneLine(syncedNoteText)}' with color {syncedNoteColor}");
        ApplyNoteDataDirect(syncedNoteText, syncedNoteColor);
    }

    private void OnNoteTextChanged(string before, string now) => ApplyNoteDataDirect(now, syncedNoteColor);

    private void OnNoteColorChanged(Color before, Color now) => ApplyNoteDataDirect(syncedNoteText, now);
}

/*
 * Sends the typed text, in the chosen colour, to NetworkNoteSpawner and shows a preview on the
 * paper. A refusal arrives only after AddNote has emptied the field, so the text is kept in
 * _sentText and OnRefused can put it back. Buttons and colours belong together by their index;
 * SelectColor sets the colour for both the preview and the next note.
 */
using Kovra.Engine;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>Lets the user write a note, choose its colour, and put it into the room.</summary>
public sealed class TabletNotesApp : Behaviour
{
    public TextField? noteInputField;

    /// <summary>The note as it will look.</summary>
    public Image? paper;
    public Label? paperText;

    public Button? addNoteButton, colorPickerButton;
    public SceneObject? colorPickerPanel;
    public TabletSpawnPoint? locationNotes;
    public Button?[] colorButtons = [];

    public Color[] availableColors =
        [new(1, 0.8f, 0.8f), new(0.8f, 1, 0.8f), new(0.8f, 0.8f, 1), new(1, 1, 0.8f), new(1, 0.8f, 1), new(0.8f, 1, 1)];

    private readonly Listening _listening = new();
    private Color currentColor;
    private string _sentText = "";

    public void AddNote()
    {
        // Fails only when there is no field or no text object. An empty text passes and is caught
        // by the next check, which tells the user.
        if (noteInputField?.Text is not { } text)
        {
            Log.Error("Missing references in TabletNotesApp!");
            return;
        }
        if (string.IsNullOrWhiteSpace(text))
        {
            Log.Warning("Cannot create empty note!");
            TabletNotice.ShowTrouble("Write something first.");
            return;
        }
        var spawner = NetworkNoteSpawner.Instance;
        if (spawner == null) Log.Error("❌ NetworkNoteSpawner not found! Make sure it's in the scene.");
        else Log.Info($"📝 Spawning networked note: '{text}' with color {currentColor}");
        var place = locationNotes?.Place(spawner);
        spawner?.SpawnNote(text, currentColor, place);
        TabletNotice.ShowSpawned(spawner, place);
        // Then nothing was sent, and the text stays.
        if (spawner == null || !RoomPermissionHelper.LocalUserCanSpawnContent()) return;
        // Has to be stored before the field is emptied. Only the latest text is kept.
        _sentText = text;
        noteInputField.Text = "";
        colorPickerPanel?.ActiveSelf = false;
    }

    public void ToggleColorPicker() => colorPickerPanel?.ActiveSelf = !colorPickerPanel.ActiveSelf;

    public void SelectColor(int colorIndex)
    {
        // An index outside the colours is ignored; with the six defaults, 0 to 5 are valid.
        if (colorIndex < 0 || colorIndex >= availableColors.Length) return;
        currentColor = availableColors[colorIndex];
        UpdateInputFieldColor();
        colorPickerPanel?.ActiveSelf = false;
        Log.Info($"🎨 Selected color: {currentColor}");
    }

    protected override void OnStarted()
    {
        // Needs at least one entry in availableColors, or the start fails here.
        currentColor = availableColors[0];
        UpdateInputFieldColor();
        _listening.To(addNoteButton?.Clicked, AddNote);
        _listening.To(colorPickerButton?.Clicked, ToggleColorPicker);
        _listening.To(noteInputField?.ValueChanged, text => paperText?.Text = text);
        _listening.To(NetworkNoteSpawner.Instance?.Refused, OnRefused);
        // Zip stops at the shorter of the two: four buttons with six colours offer the first four.
        // Each handler captures the index of its own round.
        foreach (var (index, (button, color)) in colorButtons.Zip(availableColors).Index())
        {
            button?.NormalColor = color;
            _listening.To(button?.Clicked, () => SelectColor(index));
        }
        colorPickerPanel?.ActiveSelf = false;
    }

    /// <summary>
    /// Otherwise the picker would still be open when the app is shown again.
    /// </summary>
    protected override void OnDisabled() => colorPickerPanel?.ActiveSelf = false;

    protected override void OnDestroyed() => _listening.End();

    private void OnRefused(string reason)
    {
        TabletNotice.ShowRefusal(reason);
        // Nobody wants to write it again. The next one may have been begun, though.
        if (noteInputField is { Text: "" }) noteInputField.Text = _sentText;
    }

    private void UpdateInputFieldColor() => paper?.Color = currentColor;
}

/*
 * Shows one meeting as a row: Setup fills the texts and leaves the row in its loading state, and
 * SetSprite ends that state once the picture is known.
 */
using Kovra.Engine;

/// <summary>A meeting with its picture and the code to join by.</summary>
public sealed class MeetingListItem() : GrowingRow(animationSpeed: 10)
{
    public Label? nameText;
    public Label? codeText;
    public Image? spritemeet;
    public Button? button;
    public SceneObject? selectionOverlay;
    public SceneObject? loadingIndicator;
    public Picture? defaultSp;

    public void Setup(string? meetingName, string? meetingCode, Action? onClick)
    {
        nameText?.Text = meetingName ?? "";
        codeText?.Text = Texts.Of("Code: {0}", meetingCode);
        loadingIndicator?.ActiveSelf = true;
        spritemeet?.SceneObject.ActiveSelf = false;
        // Without this, a second Setup on the same row would run the earlier click action too.
        button?.Clicked.RemoveAllListeners();
        button?.Clicked.AddListener(() => onClick?.Invoke());
        SetSelected(false);
    }

    public void SetSprite(Picture? sprite)
    {
        loadingIndicator?.ActiveSelf = false;
        spritemeet?.SceneObject.ActiveSelf = true;
        spritemeet?.Picture = sprite ?? defaultSp;
        // With neither a picture nor a default, the image is switched off.
        spritemeet?.Enabled = spritemeet.Picture != null;
    }

    public void SetSelected(bool state) => selectionOverlay?.ActiveSelf = state;
}

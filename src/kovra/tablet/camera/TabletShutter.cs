/*
 * Reads the camera page's View at the end of a frame, turns it into a JPEG in the background and
 * uploads it, while a flash runs over the display. isProcessing blocks further presses from the
 * capture until OnUploaded, or until the capture fails or is cut short.
 */
using Kovra.API;
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Takes a picture of what the camera page shows, and adds it to the user's files.</summary>
[Requires(typeof(TabletCameraPage))]
public sealed class TabletShutter : Behaviour
{
    private const float FlashSeconds = 0.4f;
    private const int JpegQuality = 75;

    public Button? captureButton;

    /// <summary>Shown until the backend has answered.</summary>
    public SceneObject? busySign;
    public string screenshotName = "Screenshot";

    /// <summary>
    /// True from the start of Upload until the answer, which tells OnDisabled whether work is still
    /// under way.
    /// </summary>
    private bool _isUploading;

    [NotInScenes] public bool isProcessing { get; private set { field = value; busySign.OrNone()?.ActiveSelf = value; } }

    private TextureImage? Display => Find<TabletCameraPage>()?.cameraDisplay.OrNone();

    public void OnCaptureButtonClicked()
    {
        if (isProcessing) return;
        // The flash tints only the image on the page, not the texture that is read for the
        // picture.
        StartRoutine(FlashEffect());
        StartRoutine(CaptureAndUpload());
    }

    /// <summary>It goes on when the page is hidden or the room is left.</summary>
    public async Task Upload(Picture picture)
    {
        isProcessing = _isUploading = true;
        var jpeg = await Task.Run(() => PictureFile.ToJpeg(picture, JpegQuality));
        // Only after the await, since the encoder reads the picture on another thread until then.
        picture.Destroy();
        KovraApiManager.Instance.UploadFile(screenshotName, jpeg, "screenshot.jpg", "image/jpeg", OnUploaded);
    }

    protected override void OnCreated() => captureButton?.Clicked.AddListener(OnCaptureButtonClicked);

    // Hiding the page ends both routines.
    protected override void OnDisabled()
    {
        // A capture cut short before Upload frees the button; a running upload keeps it blocked
        // until OnUploaded.
        isProcessing = _isUploading;
        Display?.Color = Color.White;
    }

    private IEnumerator<Wait> FlashEffect()
    {
        for (var elapsed = 0f; elapsed < FlashSeconds; elapsed += Time.UnscaledDelta)
        {
            // After 0.1 of the 0.4 s, the tint is a quarter of the way to black.
            Display?.Color = Color.Lerp(Color.White, Color.Black, elapsed / FlashSeconds);
            yield return Wait.Frame;
        }
        Display?.Color = Color.White;
    }

    private IEnumerator<Wait> CaptureAndUpload()
    {
        isProcessing = true;
        yield return Wait.EndOfFrame;
        // View is null while the page is disabled; then nothing is uploaded and the button is
        // freed at once.
        if (Find<TabletCameraPage>()!.View?.Read() is { } picture) _ = Upload(picture);
        else isProcessing = false;
    }

    private void OnUploaded(bool success, string message)
    {
        // Comes before the check for success, so that a failed upload can be tried again.
        isProcessing = _isUploading = false;
        if (!success)
        {
            Log.Error($"Upload failed: {message}");
            TabletNotice.ShowTrouble("The picture was not saved. Check your connection and try again.");
            return;
        }
        Log.Info("Upload complete!");
        TabletNotice.ShowSuccess("The picture is among your files.");
        FileDataManager.Instance.LoadFiles();
    }
}

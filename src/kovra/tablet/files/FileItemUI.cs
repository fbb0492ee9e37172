/*
 * Fills one row of the file list and reports a click on it. The list calls Setup on each row it
 * makes. Setup asks FileDataManager for the category, which decides icon and colour, and stores
 * the file and the callback that OnFileClicked uses later.
 */
using System.Globalization;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>One file in the tablet's list.</summary>
public sealed class FileItemUI : Behaviour
{
    public Image? iconImage;
    public Label? fileNameText, fileTypeText;

    /// <summary>When it was uploaded. That tells photos apart, which all have the same name.</summary>
    public Label? fileTimeText;
    public Button? selectButton;
    public Picture? imageIcon, videoIcon, pdfIcon, modelIcon, defaultIcon;

    public Color imageColor = new(0.2f, 0.8f, 0.4f);
    public Color videoColor = new(1, 0.3f, 0.3f);
    public Color pdfColor = new(0.9f, 0.2f, 0.2f);
    public Color modelColor = new(0.3f, 0.6f, 1);
    public Color defaultColor = new(0.7f, 0.7f, 0.7f);

    private FileData? _fileData;
    private Action<FileData>? _onFileSelected;

    public void Setup(FileData fileData, Action<FileData> onFileSelected)
    {
        _fileData = fileData;
        _onFileSelected = onFileSelected;
        var category = FileDataManager.GetFileCategory(fileData);
        fileNameText?.Text = fileData.name ?? "";
        // Demo files show LOCAL. For others the type is put in capitals, so "image/png" becomes
        // "IMAGE/PNG", and a missing type leaves the label empty.
        fileTypeText?.Text = Texts.Of(TabletFileManagerUI.IsLocalDemoFile(fileData) ? "LOCAL" : fileData.type?.ToUpperInvariant() ?? "");
        // A time without an offset is read as UTC. Null or unreadable text makes the parse fail
        // without an exception, and the label stays empty.
        var hasTime = DateTimeOffset.TryParse(
            fileData.created_at, CultureInfo.InvariantCulture, DateTimeStyles.AssumeUniversal, out var time);
        fileTimeText?.Text = hasTime ? DayAndHour.Exactly(time) : "";
        iconImage?.Picture = GetIconForFile(category);
        iconImage?.Color = GetColorForFile(category);
    }

    /// <summary>
    /// The fallback after the switch covers two cases: a file of no known kind, and a known kind
    /// whose own picture is not assigned.
    /// </summary>
    public Picture? GetIconForFile(FileCategory category) => category switch
    {
        FileCategory.Images => imageIcon,
        FileCategory.Videos => videoIcon,
        FileCategory.PDFs => pdfIcon,
        FileCategory.Models => modelIcon,
        _ => null,
    } ?? defaultIcon;

    public Color GetColorForFile(FileCategory category) => category switch
    {
        FileCategory.Images => imageColor,
        FileCategory.Videos => videoColor,
        FileCategory.PDFs => pdfColor,
        FileCategory.Models => modelColor,
        _ => defaultColor,
    };

    /// <summary>
    /// Listens once per row, not in Setup, so a second Setup would replace file and callback
    /// without doubling the clicks.
    /// </summary>
    protected override void OnCreated() => selectButton?.Clicked.AddListener(OnFileClicked);

    private void OnFileClicked()
    {
        if (_fileData == null) return;
        Log.Info($"📄 File clicked: {_fileData.name}");
        _onFileSelected?.Invoke(_fileData);
    }
}

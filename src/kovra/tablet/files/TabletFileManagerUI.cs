/*
 * Shows the file list of the tablet and decides what is in it. Category, search term and the demo
 * flag together determine what PickFiles returns, and UpdateFileDisplay rebuilds the rows from
 * that. Loading is asynchronous: LoadFiles only asks FileDataManager, whose events later lead to
 * OnFilesLoaded or OnLoadError. A click on a row goes straight to TabletFileOpener on the same
 * object.
 */
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Lists the user's files, or the two that come with the program, by kind or by name.</summary>
[Requires(typeof(TabletFileOpener))]
public sealed class TabletFileManagerUI : Behaviour
{
    public Transform? fileListContainer;
    public Template? fileItemTemplate;
    public TextField? searchInput;
    public SceneObject? loadingPanel;
    public Label? errorText;

    /// <summary>For a list without rows: there is no such file, or the search has found none.</summary>
    public SceneObject? noFilesPanel, noMatchPanel;

    public Button? btnImages, btnVideos, btnPDFs, btnModels, btnRefresh, btnDemo;
    public Color activeButtonColor = new(0.2f, 0.6f, 1);
    public Color inactiveButtonColor = new(0.8f, 0.8f, 0.8f);

    public string demoVideoFileName = "underwater-360.mp4", demoVideoDisplayName = "Demo Video";
    public string demoPdfFileName = "demo-sample.pdf", demoPdfDisplayName = "Demo PDF";

    private readonly List<FileItemUI> _instantiatedItems = [];
    private readonly Listening _listening = new();
    /// <summary>
    /// Starts as All, the first value of the enum, so at first the list is unfiltered and none of
    /// the four category buttons is lit.
    /// </summary>
    private FileCategory _currentCategory;
    private string _currentSearchTerm = "";
    private bool _showingDemoFiles;

    /// <summary>What the user has seen before a player asked for a file of its kind.</summary>
    private FileCategory? _categoryBefore;

    private (Button? Button, FileCategory Category)[] Filters =>
    [
        (btnImages, FileCategory.Images),
        (btnVideos, FileCategory.Videos),
        (btnPDFs, FileCategory.PDFs),
        (btnModels, FileCategory.Models),
    ];

    /// <summary>
    /// BuildDemoFiles gives its entries negative ids, and this test relies on that. Null is no demo
    /// file.
    /// </summary>
    public static bool IsLocalDemoFile(FileData? file) => file is { id: < 0 };

    public static string ResolveLocalPlaybackUrl(FileData file) => VideoPathUtility.ResolvePlaybackUrl(file.url ?? "");

    /// <summary>
    /// The flag has to fall before the answer comes, because OnFilesLoaded draws nothing while demo
    /// files are shown. The rows go at once and return with the answer.
    /// </summary>
    public void RefreshFiles()
    {
        Log.Info("🔄 Refreshing files...");
        _showingDemoFiles = false;
        UpdateButtonStates();
        ClearFileList();
        LoadFiles();
    }

    /// <summary>
    /// Loading panel and error text are hidden before the list is drawn, since either would keep
    /// the panel for an empty list away. A load that is still running is not cancelled; its answer
    /// finds the flag set and leaves the rows alone.
    /// </summary>
    public void ShowDemoFiles()
    {
        Log.Info("🎬 Showing bundled demo files...");
        _showingDemoFiles = true;
        ShowLoading(false);
        HideError();
        UpdateButtonStates();
        UpdateFileDisplay();
    }

    /// <summary>
    /// Leaves the search term as it is. While there is one, PickFiles ignores the category, so only
    /// the buttons would change; Choose therefore empties the search first.
    /// </summary>
    public void SetCategory(FileCategory category)
    {
        _currentCategory = category;
        UpdateButtonStates();
        UpdateFileDisplay();
    }

    /// <summary>For a player that asks for a file. Whoever comes back from elsewhere looks for others, too.</summary>
    public void OfferOnly(FileCategory category)
    {
        // Choose forgets the remembered category, so it is read before and put back after. Whoever
        // looks at Images and is offered Videos and then PDFs still returns to Images, because the
        // first remembered value wins.
        var before = _categoryBefore ?? _currentCategory;
        Choose(category);
        _categoryBefore = before;
    }

    protected override void OnStarted()
    {
        if (TabletOwnership.IsOnForeignTablet(this))
        {
            Log.Info("📱 [TabletFileManagerUI] This tablet belongs to another player - UI disabled");
            Enabled = false;
            return;
        }
        Log.Info("📱 [TabletFileManagerUI] Initializing for owner");
        // Each round of the loop has its own category variable, so each button keeps its own
        // value.
        foreach (var (button, category) in Filters) _listening.To(button?.Clicked, () => Choose(category));
        _listening.To(btnRefresh?.Clicked, RefreshFiles);
        _listening.To(btnDemo?.Clicked, ToggleDemoFiles);
        _listening.To(searchInput?.ValueChanged, OnSearchChanged);
        // The manager is kept across scenes and can outlive this list, so these listeners have to
        // be ended in OnDestroyed. They are added before LoadFiles, or a quick answer could be
        // missed.
        _listening.To(FileDataManager.Instance.OnFilesLoaded, OnFilesLoaded);
        _listening.To(FileDataManager.Instance.OnLoadError, OnLoadError);
        LoadFiles();
    }

    protected override void OnEnabled()
    {
        // Choose also clears the remembered category, so this happens once per offer. Without an
        // offer the user's category and search stay.
        if (_categoryBefore is { } category) Choose(category);
    }

    protected override void OnDestroyed() => _listening.End();

    /// <summary>Who has only looked at them expects the lit button to lead back to the own files.</summary>
    private void ToggleDemoFiles()
    {
        if (_showingDemoFiles) RefreshFiles();
        else ShowDemoFiles();
    }

    /// <summary>A search goes through all categories, so that its words would hide what a button promises.</summary>
    private void Choose(FileCategory category)
    {
        _categoryBefore = null;
        // The term that PickFiles reads is _currentSearchTerm, which is written only in
        // OnSearchChanged.
        searchInput?.Text = "";
        SetCategory(category);
    }

    private void LoadFiles()
    {
        Log.Info("📱 Loading files for tablet...");
        ShowLoading(true);
        HideError();
        FileDataManager.Instance.LoadFiles();
    }

    /// <summary>
    /// The loading panel goes first, because UpdateFileDisplay reports an empty list only when that
    /// panel is off. While demo files are shown, the new files just wait in the manager.
    /// </summary>
    private void OnFilesLoaded(List<FileData> files)
    {
        Log.Info($"✅ Files loaded in tablet UI: {files.Count}");
        ShowLoading(false);
        if (!_showingDemoFiles) UpdateFileDisplay();
    }

    private void OnLoadError(string error)
    {
        Log.Error($"❌ File load error: {error}");
        ShowLoading(false);
        // The error text takes the place of a list that has nothing to show. If files are known or
        // demo files are on view, a passing notice is enough.
        if (_showingDemoFiles || FileDataManager.Instance.AllFiles.Count > 0) TabletNotice.ShowTrouble(error);
        else ShowError(error);
        // RefreshFiles has already removed the rows, so the files still known are drawn again.
        // This comes after ShowError, whose text keeps the panel for an empty list hidden.
        if (!_showingDemoFiles) UpdateFileDisplay();
    }

    private void OnSearchChanged(string searchTerm)
    {
        _currentSearchTerm = searchTerm;
        UpdateFileDisplay();
    }

    private void UpdateFileDisplay()
    {
        ClearFileList();
        var files = PickFiles();
        foreach (var file in files) CreateFileItem(file);
        // Goes back to the start, since the old position may lie beyond the end of a shorter list.
        fileListContainer?.SceneObject.FindInParents<ScrollView>(alsoInactive: true)?.Position = default;
        if (files.Count == 0 && loadingPanel is not { ActiveSelf: true } && errorText is not { SceneObject.ActiveSelf: true })
            (_currentSearchTerm == "" ? noFilesPanel : noMatchPanel)?.ActiveSelf = true;
    }

    /// <summary>
    /// With category All and no search, the result is the manager's own list and not a copy, so
    /// callers may only read it.
    /// </summary>
    private List<FileData> PickFiles()
    {
        List<FileData> files;
        if (_showingDemoFiles)
        {
            files = GetFilteredDemoFiles();
            Log.Info($"📋 Displaying {files.Count} bundled demo files");
        }
        else if (_currentSearchTerm == "")
        {
            files = FileDataManager.Instance.FilterByCategory(_currentCategory);
            Log.Info($"📋 Displaying {files.Count} files (Category: {_currentCategory})");
        }
        else
        {
            files = FileDataManager.Instance.SearchFiles(_currentSearchTerm, FileCategory.All);
            Log.Info($"📋 Displaying {files.Count} files (Search: '{_currentSearchTerm}' - All Categories)");
        }
        return files;
    }

    /// <summary>
    /// Follows the same rule as the user's files: a term searches all kinds, and only without one
    /// does the category count. With the default names "demo" finds both files and "pdf" finds one.
    /// </summary>
    private List<FileData> GetFilteredDemoFiles() => _currentSearchTerm == ""
        ? FileDataManager.Filter(BuildDemoFiles(), _currentCategory)
        : FileDataManager.Named(BuildDemoFiles(), _currentSearchTerm);

    private List<FileData> BuildDemoFiles()
    {
        // The types decide the category here, as they do for other files. The address is only a
        // file name, which is resolved when the file is opened.
        List<FileData> files =
        [
            new() { id = -1, name = demoVideoDisplayName, type = "video/mp4", url = demoVideoFileName },
            new() { id = -2, name = demoPdfDisplayName, type = "application/pdf", url = demoPdfFileName },
        ];
        // An entry whose file name is left empty is dropped, so no row leads to nothing.
        return files.FindAll(file => !string.IsNullOrEmpty(file.url));
    }

    private void CreateFileItem(FileData fileData)
    {
        if (fileItemTemplate == null || fileListContainer == null)
        {
            Log.Error("[TabletFileManagerUI] The file item template or its container is not assigned.");
            return;
        }
        var row = Rows.Add<FileItemUI>(fileItemTemplate, fileListContainer, $"File_{fileData.name}", nameof(TabletFileManagerUI));
        if (row == null) return;
        // The opener is there because the Requires attribute asks for it on this object.
        row.Setup(fileData, Find<TabletFileOpener>()!.OnFileSelected);
        // ClearFileList removes only rows that are in this list, so a row left out of it would
        // survive the next rebuild.
        _instantiatedItems.Add(row);
    }

    private void ClearFileList()
    {
        Rows.Clear(_instantiatedItems);
        noFilesPanel?.ActiveSelf = false;
        noMatchPanel?.ActiveSelf = false;
    }

    private void UpdateButtonStates()
    {
        // The demo button is independent of the others, so it can be lit together with a category,
        // which then filters the demo files.
        foreach (var (button, category) in Filters) UpdateButtonState(button, category == _currentCategory);
        UpdateButtonState(btnDemo, _showingDemoFiles);
    }

    private void UpdateButtonState(Button? button, bool isActive)
    {
        button?.NormalColor = isActive ? activeButtonColor : inactiveButtonColor;
        button?.Look = isActive ? ButtonLook.Primary : ButtonLook.Normal;
    }

    private void ShowLoading(bool show) => loadingPanel?.ActiveSelf = show;

    private void ShowError(string message)
    {
        errorText?.Text = Texts.Of(message);
        errorText?.SceneObject.ActiveSelf = true;
    }

    private void HideError() => errorText?.SceneObject.ActiveSelf = false;
}

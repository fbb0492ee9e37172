using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>As a filter, All keeps every file; as an answer, it is a file of no known kind.</summary>
public enum FileCategory { All, Images, Videos, PDFs, Models }

/// <summary>Keeps the user's files as the backend last listed them, across rooms, and knows of what kind each is.</summary>
public sealed class FileDataManager : Behaviour
{
    private const string NotLoaded = "Failed to load files from server";

    private static readonly (FileCategory Category, string[] Types, string[] Endings)[] Kinds =
    [
        (FileCategory.Images, ["image", "jpeg", "jpg", "png", "gif", "webp"], [".jpg", ".jpeg", ".png", ".gif", ".bmp", ".webp", ".jfif"]),
        (FileCategory.Videos, ["video", "mp4", "avi", "mov", "webm"], [".mp4", ".avi", ".mov", ".webm", ".mkv", ".flv"]),
        (FileCategory.PDFs, ["pdf"], [".pdf"]),
        (FileCategory.Models, ["model", "glb", "gltf", "obj", "fbx"], [".glb", ".gltf", ".obj", ".fbx", ".dae", ".blend"]),
    ];

    private List<FileData> _allFiles = [];

    /// <summary>The sign-in that they were loaded with.</summary>
    private string _token = "";

    public static FileDataManager Instance => SceneSingleton.GetOrCreate<FileDataManager>();

    [NotInScenes] public SceneEvent<List<FileData>> OnFilesLoaded { get; } = new();
    [NotInScenes] public SceneEvent<string> OnLoadError { get; } = new();
    [NotInScenes] public List<FileData> AllFiles => _allFiles;

    /// <summary>The type wins over the ending of the address. The name does not count.</summary>
    public static FileCategory GetFileCategory(FileData? file)
    {
        const StringComparison AnyCase = StringComparison.OrdinalIgnoreCase;
        foreach (var kind in Kinds)
            if (kind.Types.Any(type => file?.type?.Contains(type, AnyCase) == true)) return kind.Category;
        foreach (var kind in Kinds)
            if (kind.Endings.Any(ending => file?.url?.EndsWith(ending, AnyCase) == true)) return kind.Category;
        return FileCategory.All;
    }

    /// <param name="extension">With its dot, in small letters.</param>
    public static bool IsOfModels(string? extension) =>
        Array.Exists(Kinds, kind => kind.Category == FileCategory.Models && kind.Endings.Contains(extension));

    public static string GetFileIcon(FileData? file) => GetFileCategory(file) switch
    {
        FileCategory.Images => "icon_image",
        FileCategory.Videos => "icon_video",
        FileCategory.PDFs => "icon_pdf",
        FileCategory.Models => "icon_3d",
        _ => "icon_file",
    };

    public static List<FileData> Filter(List<FileData> files, FileCategory category) =>
        category == FileCategory.All ? files : files.FindAll(file => GetFileCategory(file) == category);

    public static List<FileData> Named(List<FileData> files, string searchTerm) =>
        files.FindAll(file => file.name?.Contains(searchTerm, StringComparison.OrdinalIgnoreCase) == true);

    public List<FileData> FilterByCategory(FileCategory category) => Filter(_allFiles, category);

    public List<FileData> SearchFiles(string? searchTerm, FileCategory category) =>
        string.IsNullOrEmpty(searchTerm) ? FilterByCategory(category) : Named(FilterByCategory(category), searchTerm);

    public void LoadFiles()
    {
        Log.Info("📂 Loading files from API...");
        _ = LoadFilesAsync();
    }

    /// <summary>While the backend cannot be reached, the files that are known stay.</summary>
    public async Task LoadFilesAsync()
    {
        try
        {
            var token = ClientSessionManager.GetUserToken();
            var files = await KovraApiManager.Instance.LoadUserFilesAsync();
            // Whoever has signed out meanwhile leaves nothing to the next user either.
            if (ClientSessionManager.GetUserToken() != token) return;
            if (files == null)
            {
                OnLoadError.Invoke(NotLoaded);
                return;
            }
            (_allFiles, _token) = (files, token);
            _allFiles.RemoveAll(file => file == null);
            Log.Info($"✅ Loaded {_allFiles.Count} files");
            var types = _allFiles.CountBy(file => string.IsNullOrWhiteSpace(file.type) ? "(none)" : file.type);
            Log.Info($"   File types: {string.Join(", ", types.Select(type => $"{type.Key}: {type.Value}"))}");
            OnFilesLoaded.Invoke(_allFiles);
        }
        catch (Exception failure)
        {
            Log.Error($"❌ Failed to load files: {failure.Message}");
            OnLoadError.Invoke(NotLoaded);
        }
    }

    protected override void OnCreated()
    {
        if (!SceneSingleton.Register(this)) return;
        SceneObject.KeepAcrossScenes();
        KovraApiManager.Instance.OnUserChanged.AddListener(ForgetFilesOfOthers);
    }

    // The next user of this device would find them in the list until their own have come. Nobody is told of a sign-in that expires,
    // so the next one counts as well.
    private void ForgetFilesOfOthers(User? user)
    {
        if (user?.token != _token) _allFiles = [];
    }
}

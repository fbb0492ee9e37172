namespace Kovra.Engine;

/// <summary>A video among the resources of the program or of a room. It is read while it plays, not when it is loaded.</summary>
public sealed class VideoClip : Asset
{
    private readonly Func<Stream> _open;

    internal VideoClip(AssetFile file) => _open = file.Open;

    /// <summary>A file of this machine. Never give it a path that another guest can choose.</summary>
    public VideoClip(string path)
    {
        Name = Path.GetFileName(path);
        _open = () => File.OpenRead(path);
    }

    internal Stream Open() => _open();
}

internal sealed class VideoClipLoader : AssetLoader<VideoClip>
{
    public override IReadOnlyList<string> Endings => [".mp4", ".webm", ".mov", ".mkv", ".ogv"];
    protected override VideoClip Load(AssetFile file) => new(file);
}

namespace Kovra.Engine;

/// <summary>A video among the resources of the program or of a room. It is read while it plays, not when it is loaded.</summary>
public sealed class VideoClip : Asset
{
    private readonly AssetFile _file;

    internal VideoClip(AssetFile file) => _file = file;

    internal Stream Open() => _file.Open();
}

internal sealed class VideoClipLoader : AssetLoader<VideoClip>
{
    public override IReadOnlyList<string> Endings => [".mp4", ".webm", ".mov", ".mkv", ".ogv"];
    protected override VideoClip Load(AssetFile file) => new(file);
}

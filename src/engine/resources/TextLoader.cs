namespace Kovra.Engine;

internal sealed class TextLoader : AssetLoader<string>
{
    public override IReadOnlyList<string> Endings => [".txt", ".json", ".csv", ".md", ".lua", ""];
    protected override string Load(AssetFile file) => file.ReadText();
}

/// <summary>Any file as it is; its name is given with its ending.</summary>
internal sealed class BytesLoader : AssetLoader<byte[]>
{
    public override IReadOnlyList<string> Endings => [""];
    protected override byte[] Load(AssetFile file) => file.ReadBytes();
}

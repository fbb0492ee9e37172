using Kovra.Engine;

namespace Kovra.Network;

/// <summary>A 3D model that a guest has named.</summary>
public sealed class ModelDownload : MediaDownload<Model>
{
    private readonly string _fileName;

    /// <param name="extension">Says which kind of file it is, such as ".glb"; the address need not.</param>
    public ModelDownload(string address, string extension) : base(address)
    {
        _fileName = "model." + string.Concat(extension.Where(char.IsAsciiLetterOrDigit)).ToLowerInvariant();
        Begin(RequestFor(address, Model.LargestFile));
    }

    protected override async Task<Outcome> Read(byte[] file, CancellationToken cancellation)
    {
        var model = await Model.TryRead(file, _fileName, cancellation);
        return model.Succeeded ? new Outcome(model.Value) : Failure(ModelErrors.SentenceOf(model.Error), model.Error);
    }

    protected override void Free(Model value) => value.Destroy();
}

using Kovra.Engine;

namespace Kovra.Network;

/// <summary>A PDF document from a web address or from the shipped media. It is held in memory, and open until this is disposed.</summary>
public sealed class PdfDownload : MediaDownload<PdfDocument>
{
    public PdfDownload(string address) : base(address)
    {
        if (!SharedAddress.IsRemote(address)) BeginShipped();
        else Begin(RequestFor(address, PdfDocument.LargestFile));
    }

    protected override async Task<Outcome> Read(byte[] file, CancellationToken cancellation)
    {
        var opened = await PdfDocument.Open(file, cancellation);
        if (!opened.Succeeded)
            return Failure(opened.Error == PdfDocument.LockedError ? MediaErrors.Locked : MediaErrors.NoDocument, opened.Error);
        // Its process must end also when the world is gone, and no main loop is left to free it.
        cancellation.Register(opened.Value.Dispose);
        return new Outcome(opened.Value);
    }

    protected override void Free(PdfDocument value) => value.Dispose();
}

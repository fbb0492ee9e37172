using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>Asks for the pixels of a page; without a width, for its size.</summary>
internal readonly record struct PdfPageRequest(int Index, int Width = 0, int Height = 0)
{
    public byte[] ToBytes() => MemoryMarshal.AsBytes([this]).ToArray();
}

/// <summary>
/// Keeps one document open in a guarded process. The first request is the file, and is answered with the number of its pages;
/// each later one is a <see cref="PdfPageRequest"/>.
/// </summary>
internal sealed unsafe class PdfWorker : IGuardedWorker
{
    private const string DamagedPage = "This page is damaged.";

    private nint _document, _form;

    public byte[] Answer(byte[] request, Func<string, byte[]?> readFile)
    {
        if (_document == 0) return BitConverter.GetBytes(Open(request));
        var page = MemoryMarshal.Read<PdfPageRequest>(request);
        return page.Width == 0 ? MemoryMarshal.AsBytes([SizeOf(page.Index)]).ToArray() : Render(page);
    }

    private int Open(byte[] file)
    {
        Pdfium.InitLibrary();
        // The library goes on reading from it for as long as the process lives.
        var kept = (byte*)NativeMemory.Alloc((nuint)file.Length);
        file.CopyTo(new Span<byte>(kept, file.Length));
        _document = Pdfium.LoadDocument(kept, file.Length, null);
        if (_document == 0)
        {
            throw new InvalidDataException((int)Pdfium.GetLastError().Value is Pdfium.PasswordError or Pdfium.SecurityError
                ? PdfDocument.LockedError
                : "It is no PDF file, or a damaged one.");
        }
        if (Pdfium.GetFormType(_document) != Pdfium.NoForm) _form = OpenForm();
        return Pdfium.GetPageCount(_document);
    }

    /// <summary>Signatures are part of it, too. Nobody fills it in here, so it needs nothing of its viewer.</summary>
    private nint OpenForm()
    {
        var host = (Pdfium.FormHost*)NativeMemory.AllocZeroed((nuint)sizeof(Pdfium.FormHost));
        host->Version = 1;
        return Pdfium.OpenForm(_document, host);
    }

    private Vector2 SizeOf(int index)
    {
        Vector2 size;
        var isKnown = Pdfium.GetPageSize(_document, index, &size) != 0 && float.IsFinite(size.X + size.Y);
        return isKnown && size is { X: > 0, Y: > 0 } ? size : throw new InvalidDataException(DamagedPage);
    }

    private byte[] Render(PdfPageRequest request)
    {
        var page = Pdfium.LoadPage(_document, request.Index);
        if (page == 0) throw new InvalidDataException(DamagedPage);
        var pixels = GC.AllocateUninitializedArray<byte>(request.Width * request.Height * 4);
        Array.Fill(pixels, byte.MaxValue); // White paper.
        fixed (byte* first = pixels)
        {
            var bitmap = Pdfium.CreateBitmap(request.Width, request.Height, Pdfium.FourBytesWithAlpha, first, request.Width * 4);
            const int flags = Pdfium.WithAnnotations | Pdfium.RedFirst | Pdfium.SmallImageCache;
            Pdfium.RenderPage(bitmap, page, 0, 0, request.Width, request.Height, 0, flags);
            // With the page come all annotations but the fields of a form.
            if (_form != 0)
            {
                Pdfium.RenderForm(_form, bitmap, page, 0, 0, request.Width, request.Height, 0, flags);
                Pdfium.LeavePageOfForm(page, _form);
            }
            Pdfium.DestroyBitmap(bitmap);
        }
        Pdfium.ClosePage(page);
        return pixels;
    }
}

/*
 * Hands calls straight to the native pdfium library, with documents, pages, bitmaps and forms as
 * bare handles. InitLibrary has to come first, then LoadDocument, whose handle the page and form
 * calls build on. To draw, a loaded page and then its form go into one bitmap over the caller's
 * pixels. Failures come back as 0, not as exceptions, so the caller checks.
 */
using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>The few calls of the PDF library that are needed. Only a <see cref="PdfWorker"/> may make them.</summary>
internal static unsafe partial class Pdfium
{
    public const int PasswordError = 4, SecurityError = 5;
    public const int FourBytesWithAlpha = 4;
    public const int NoForm = 0;
    /// <summary>
    /// Bits to be joined: PdfWorker passes 0x01 | 0x10 | 0x200 = 0x211 for page and form alike.
    /// </summary>
    public const int WithAnnotations = 0x01, RedFirst = 0x10, SmallImageCache = 0x200;

    private const string Library = "pdfium";

    [LibraryImport(Library, EntryPoint = "FPDF_InitLibrary")]
    public static partial void InitLibrary();

    [LibraryImport(Library, EntryPoint = "FPDF_LoadMemDocument")]
    public static partial nint LoadDocument(byte* data, int length, byte* password);

    /// <summary>
    /// C's unsigned long has 32 bits on Windows and 64 on 64-bit Linux, hence CULong.
    /// </summary>
    [LibraryImport(Library, EntryPoint = "FPDF_GetLastError")]
    public static partial CULong GetLastError();

    [LibraryImport(Library, EntryPoint = "FPDF_GetPageCount")]
    public static partial int GetPageCount(nint document);

    /// <summary>
    /// Vector2 matches the two floats that the library writes, width first.
    /// </summary>
    [LibraryImport(Library, EntryPoint = "FPDF_GetPageSizeByIndexF")]
    public static partial int GetPageSize(nint document, int index, Vector2* size);

    [LibraryImport(Library, EntryPoint = "FPDF_LoadPage")]
    public static partial nint LoadPage(nint document, int index);

    [LibraryImport(Library, EntryPoint = "FPDF_ClosePage")]
    public static partial void ClosePage(nint page);

    /// <summary>
    /// Draws into the caller's memory, which must stay pinned until DestroyBitmap; that does not
    /// free it. The stride is in bytes: 1600 for 400 pixels of four.
    /// </summary>
    [LibraryImport(Library, EntryPoint = "FPDFBitmap_CreateEx")]
    public static partial nint CreateBitmap(int width, int height, int format, byte* pixels, int stride);

    [LibraryImport(Library, EntryPoint = "FPDFBitmap_Destroy")]
    public static partial void DestroyBitmap(nint bitmap);

    [LibraryImport(Library, EntryPoint = "FPDF_RenderPageBitmap")]
    public static partial void RenderPage(nint bitmap, nint page, int left, int top, int width, int height, int rotation, int flags);

    [LibraryImport(Library, EntryPoint = "FPDF_GetFormType")]
    public static partial int GetFormType(nint document);

    /// <param name="host">Its version, 1, and then what the form can ask of its viewer. It has to stay.</param>
    [LibraryImport(Library, EntryPoint = "FPDFDOC_InitFormFillEnvironment")]
    public static partial nint OpenForm(nint document, FormHost* host);

    [LibraryImport(Library, EntryPoint = "FPDF_FFLDraw")]
    public static partial void RenderForm(
        nint form, nint bitmap, nint page, int left, int top, int width, int height, int rotation, int flags);

    /// <summary>Before the page itself is closed.</summary>
    [LibraryImport(Library, EntryPoint = "FORM_OnBeforeClosePage")]
    public static partial void LeavePageOfForm(nint page, nint form);

    public struct FormHost
    {
        public int Version;
        public Callbacks None;

        /// <summary>
        /// Room for 15 pointers, null when zeroed. In a 64-bit process they start at byte 8, after
        /// padding, and make the struct 128 bytes.
        /// </summary>
        [System.Runtime.CompilerServices.InlineArray(15)]
        public struct Callbacks { public nint Callback; }
    }
}

/*
 * Serves the native importer files from byte arrays, through tables of function pointers. Over
 * wraps the lookup delegate in a GC handle; Open recovers it, asks it for the bytes and hands out
 * an unmanaged OpenFile with a handle to a stream over them. The other callbacks reach that stream
 * through StreamOf, until Close releases both.
 */
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>
/// The only files that the importer sees. It never gets at the disk, so a model cannot name a file of the user and take it in.
/// </summary>
internal static unsafe class AssimpFiles
{
    public struct FileSystem
    {
        public delegate* unmanaged<FileSystem*, byte*, byte*, OpenFile*> Open;
        public delegate* unmanaged<FileSystem*, OpenFile*, void> Close;
        public nint Finder;
    }

    public struct OpenFile
    {
        public delegate* unmanaged<OpenFile*, byte*, nuint, nuint, nuint> Read, Write;
        public delegate* unmanaged<OpenFile*, nuint> Tell, Length;
        public delegate* unmanaged<OpenFile*, nint, SeekOrigin, int> Seek;
        public delegate* unmanaged<OpenFile*, void> Flush;
        public nint Stream;
    }

    public static FileSystem Over(Func<string, byte[]?> find) =>
        new() { Open = &Open, Close = &Close, Finder = GCHandle.ToIntPtr(GCHandle.Alloc(find)) };

    [UnmanagedCallersOnly]
    private static OpenFile* Open(FileSystem* system, byte* name, byte* mode)
    {
        var find = (Func<string, byte[]?>)GCHandle.FromIntPtr(system->Finder).Target!;
        // Only modes that begin with r, such as "rb", reach the lookup. Null tells the importer
        // that the file could not be opened.
        if (*mode != 'r' || find(Marshal.PtrToStringUTF8((nint)name)!) is not { } bytes) return null;
        var file = (OpenFile*)NativeMemory.Alloc((nuint)sizeof(OpenFile));
        var stream = GCHandle.ToIntPtr(GCHandle.Alloc(new MemoryStream(bytes)));
        *file = new OpenFile { Read = &Read, Write = null, Tell = &Tell, Length = &Length, Seek = &Seek, Flush = null, Stream = stream };
        return file;
    }

    [UnmanagedCallersOnly]
    private static void Close(FileSystem* system, OpenFile* file)
    {
        // The handle is read out of the struct, so it must be freed before the struct's memory.
        GCHandle.FromIntPtr(file->Stream).Free();
        NativeMemory.Free(file);
    }

    /// <summary>
    /// Counts whole elements, as fread does: with 10 bytes left, size 4 and count 3 give 2, though
    /// the position moves by 10. Size 0 would divide by zero.
    /// </summary>
    [UnmanagedCallersOnly]
    private static nuint Read(OpenFile* file, byte* target, nuint size, nuint count) =>
        size == 0 ? 0 : (nuint)StreamOf(file).Read(new Span<byte>(target, (int)Math.Min(size * count, int.MaxValue))) / size;

    [UnmanagedCallersOnly]
    private static nuint Tell(OpenFile* file) => (nuint)StreamOf(file).Position;

    [UnmanagedCallersOnly]
    private static nuint Length(OpenFile* file) => (nuint)StreamOf(file).Length;

    [UnmanagedCallersOnly]
    private static int Seek(OpenFile* file, nint offset, SeekOrigin origin)
    {
        var stream = StreamOf(file);
        // The switch binds tighter than the plus, so the offset is added to the chosen base: -10
        // from the end of 100 bytes gives 90. The end itself is allowed; beyond it the position
        // stays unchanged.
        var place = offset + origin switch { SeekOrigin.Begin => 0, SeekOrigin.Current => stream.Position, _ => stream.Length };
        if (place < 0 || place > stream.Length) return -1;
        stream.Position = place;
        return 0;
    }

    private static MemoryStream StreamOf(OpenFile* file) => (MemoryStream)GCHandle.FromIntPtr(file->Stream).Target!;
}

using System.Reflection;
using System.Runtime.InteropServices;
using System.Text;

namespace Kovra.Engine;

/// <summary>
/// The few calls of the importer's C interface that are needed, all of them the same in its versions 5 and 6. Only a
/// <see cref="ConversionWorker"/> may make them.
/// </summary>
internal static unsafe partial class Assimp
{
    public const uint JoinVertices = 0x2, Triangulate = 0x8, SmoothNormals = 0x40, LimitBoneWeights = 0x200, SortByPrimitive = 0x8000;
    public const int PointsAndLines = 0x3;

    private const string Library = "assimp";

    /// <summary>On Linux the system's own comes first: the packaged one needs a newer C library than many systems have.</summary>
    public static void Load()
    {
        var library = (nint)0;
        var assembly = Assembly.GetExecutingAssembly();
        string[] names = OperatingSystem.IsLinux() ? ["libassimp.so.6", "libassimp.so.5", Library] : [Library];
        if (!names.Any(name => NativeLibrary.TryLoad(name, assembly, null, out library)))
            throw new InvalidDataException(OperatingSystem.IsWindows()
                // The library comes with the program, and this is all that it needs besides.
                ? "This kind of model needs the Visual C++ Redistributable. Install it, or use glTF."
                : "This kind of model needs the library assimp. Install it (on Debian: libassimp5), or use glTF.");
        NativeLibrary.SetDllImportResolver(assembly, (name, _, _) => name == Library ? library : 0);
    }

    [LibraryImport(Library, EntryPoint = "aiCreatePropertyStore")]
    public static partial nint CreateOptions();

    [LibraryImport(Library, EntryPoint = "aiSetImportPropertyInteger", StringMarshalling = StringMarshalling.Utf8)]
    public static partial void SetInteger(nint options, string name, int value);

    [LibraryImport(Library, EntryPoint = "aiSetImportPropertyFloat", StringMarshalling = StringMarshalling.Utf8)]
    public static partial void SetFloat(nint options, string name, float value);

    [LibraryImport(Library, EntryPoint = "aiImportFileExWithProperties", StringMarshalling = StringMarshalling.Utf8)]
    public static partial Scene* Import(string name, uint steps, AssimpFiles.FileSystem* files, nint options);

    [LibraryImport(Library, EntryPoint = "aiGetErrorString")]
    public static partial nint GetError();

    [LibraryImport(Library, EntryPoint = "aiExportSceneToBlob", StringMarshalling = StringMarshalling.Utf8)]
    public static partial Blob* Export(Scene* scene, string format, uint steps);

#pragma warning disable CS0649 // The library fills these in.
    public struct Blob
    {
        public nuint Length;
        public byte* Bytes;
    }

    public struct Scene
    {
        // Its flags and root, then a count and an address for each of meshes, materials, animations, textures, lights and cameras.
        public Skipped Contents;
        public Metadata* Metadata;

        [System.Runtime.CompilerServices.InlineArray(14)]
        public struct Skipped { public nint Word; }
    }

    public struct Metadata
    {
        private const int IntType = 1, FloatType = 3, DoubleType = 4;

        public uint Count;
        public Text* Keys;
        public Entry* Values;

        public readonly float? Find(string key)
        {
            for (var i = 0; i < Count; i++)
            {
                if (Encoding.UTF8.GetString(Keys[i].Bytes, Keys[i].Length) != key) continue;
                var value = Values[i].Value;
                return Values[i].Type switch
                {
                    IntType => *(int*)value,
                    FloatType => *(float*)value,
                    DoubleType => (float)*(double*)value,
                    _ => null,
                };
            }
            return null;
        }
    }

    public struct Text
    {
        public int Length;
        public fixed byte Bytes[1024];
    }

    public struct Entry
    {
        public int Type;
        public void* Value;
    }
#pragma warning restore CS0649
}

/*
 * Binds the native assimp library for the conversion worker. Load has to run first, since it
 * decides which library the name in the imported calls stands for. After it, an option store is
 * made and filled, Read imports a model through in-memory files, the worker edits the resulting
 * scene in place, and Export turns that scene into a blob. The structs lie directly over the
 * library's own memory, so the order and size of their fields are part of the contract: a field
 * moved or resized makes later ones read something else.
 */
using System.Numerics;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;

namespace Kovra.Engine;

/// <summary>
/// The few calls of the importer's C interface that are needed, all of them the same in its versions 5 and 6. Only an
/// <see cref="IGuardedWorker"/> may make them.
/// </summary>
internal static unsafe partial class Assimp
{
    public const uint Triangulate = 0x8, SmoothNormals = 0x40, LimitBoneWeights = 0x200, SortByPrimitive = 0x8000, FindLines = 0x10000;
    public const int PointsAndLines = 0x3;

    private const string Library = "assimp";

    /// <summary>The packaged one needs a newer C library than some Linux systems have. There the system's own takes its place.</summary>
    public static void Load()
    {
        var library = (nint)0;
        var assembly = Assembly.GetExecutingAssembly();
        string[] names = OperatingSystem.IsLinux() ? [Library, "libassimp.so.6", "libassimp.so.5"] : [Library];
        // Any stops at the first name that opens, so the handle left in library belongs to that
        // one. On Linux the packaged library is tried first, then the system's version 6, then 5.
        if (!names.Any(name => NativeLibrary.TryLoad(name, assembly, null, out library)))
            throw ModelErrors.Refusal(ModelErrors.NoLibrary, OperatingSystem.IsWindows()
                // The library comes with the program, and this is all that it needs besides.
                ? "Install the Visual C++ Redistributable."
                : "Install assimp; on Debian: libassimp5.");
        // Zero for another name leaves it to the runtime's usual search. An assembly takes only
        // one resolver and a second call throws, so Load may run once in a process.
        NativeLibrary.SetDllImportResolver(assembly, (name, _, _) => name == Library ? library : 0);
    }

    /// <param name="options">What <see cref="CreateOptions"/> gave.</param>
    /// <exception cref="InvalidDataException">Tells why the file cannot be used.</exception>
    public static Scene* Read(string name, uint steps, nint options, Func<string, byte[]?> readFile)
    {
        // The importer opens each file several times.
        var known = new Dictionary<string, byte[]?>();
        // A null answer is kept too, so a missing file is looked up only once. The struct lies on
        // this stack frame, and its address is good only until this method returns.
        var files = AssimpFiles.Over(other => known.TryGetValue(other, out var bytes) ? bytes : known[other] = readFile(other));
        var scene = Import(name, steps, &files, options);
        if (scene != null) return scene;
        var error = Marshal.PtrToStringUTF8(GetError()) ?? "";
        // The library begins its message so when removing points and lines has left no mesh. Every
        // other failure counts as damage; the message goes along in both cases.
        var hasNoFaces = error.StartsWith("No meshes remaining", StringComparison.Ordinal);
        throw ModelErrors.Refusal(hasNoFaces ? ModelErrors.NoFaces : ModelErrors.Damaged, error);
    }

    [LibraryImport(Library, EntryPoint = "aiCreatePropertyStore")]
    public static partial nint CreateOptions();

    [LibraryImport(Library, EntryPoint = "aiSetImportPropertyInteger", StringMarshalling = StringMarshalling.Utf8)]
    public static partial void SetInteger(nint options, string name, int value);

    [LibraryImport(Library, EntryPoint = "aiSetImportPropertyFloat", StringMarshalling = StringMarshalling.Utf8)]
    public static partial void SetFloat(nint options, string name, float value);

    [LibraryImport(Library, EntryPoint = "aiImportFileExWithProperties", StringMarshalling = StringMarshalling.Utf8)]
    private static partial Scene* Import(string name, uint steps, AssimpFiles.FileSystem* files, nint options);

    /// <summary>
    /// Returned as a bare pointer because the text belongs to the library; a string as return type
    /// would make the marshaller free it.
    /// </summary>
    [LibraryImport(Library, EntryPoint = "aiGetErrorString")]
    private static partial nint GetError();

    /// <summary>
    /// Gives null on failure, which the caller has to check before it reads the blob.
    /// </summary>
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
        public nint Flags;
        public Node* Root;
        public uint MeshCount;
        public Mesh** Meshes;

        public List Materials, Animations, Textures, Lights, Cameras;
        public Metadata* Metadata;
    }

    public struct List
    {
        public uint Count;
        public void* Items;
    }

    public struct Node
    {
        public Text Name;
        public Matrix4x4 Place;
        public Node* Parent;
        public uint ChildCount;
        public Node** Children;
        public uint MeshCount;
        public uint* Meshes;
        public Metadata* Metadata;
    }

    public struct Mesh
    {
        // Three counts, the lists of vertices with all that they have, and the faces.
        public Skipped Contents;
        public uint BoneCount;

        /// <summary>Each begins with its name.</summary>
        public Text** Bones;

        /// <summary>
        /// 27 words are 216 bytes in a 64-bit process, which puts BoneCount where the library has
        /// it.
        /// </summary>
        [InlineArray(27)]
        public struct Skipped { public nint Word; }
    }

    public struct Metadata
    {
        private const int BoolType = 0, IntType = 1, FloatType = 3, DoubleType = 4;

        public uint Count;
        public Text* Keys;
        public Entry* Values;

        /// <summary>
        /// The first entry with the key counts. A missing key or another type gives null, and
        /// comparisons such as "&lt;= 0" are false for null, so an object without the setting stays
        /// visible.
        /// </summary>
        public readonly float? Find(string key)
        {
            for (var i = 0; i < Count; i++)
            {
                if (Encoding.UTF8.GetString(Keys[i].Bytes, Keys[i].Length) != key) continue;
                var value = Values[i].Value;
                return Values[i].Type switch
                {
                    BoolType => *(byte*)value,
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
        private const int Capacity = 1024;

        public int Length;
        public fixed byte Bytes[Capacity];

        public void Append(char letter)
        {
            // One byte stays reserved for the closing zero. At length 1022 the letter still fits
            // and the length becomes 1023; from then on the name stays unchanged. The letter is
            // stored as one byte, so it must be ASCII to keep the text valid UTF-8.
            if (Length + 1 >= Capacity) return;
            Bytes[Length++] = (byte)letter;
            Bytes[Length] = 0;
        }
    }

    public struct Entry
    {
        public int Type;
        public void* Value;
    }
#pragma warning restore CS0649
}

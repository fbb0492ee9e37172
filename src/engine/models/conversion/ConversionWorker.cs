using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;

namespace Kovra.Engine;

/// <summary>
/// Turns one model into GLB, in a guarded process that ends afterwards and so frees nothing. The request is the name of the
/// file. The answer is a matrix that takes the model to metres with y up, and then the GLB.
/// </summary>
internal sealed unsafe class ConversionWorker : IGuardedWorker
{
    /// <summary>Where a file has no normals, faces that meet at more degrees than this keep their edge.</summary>
    private const float SmoothingAngle = 50;
    private const float MetresInCentimetre = 0.01f;

    /// <summary>
    /// Ends the name of every object, since the exporter crashes where a bone has the name of a material. It can go once the avatar
    /// other-format.fbx, whose head has, is read without it.
    /// </summary>
    public const char EndOfName = '\u0001';

    public byte[] Answer(byte[] request, Func<string, byte[]?> readFile)
    {
        Assimp.Load();
        var name = Encoding.UTF8.GetString(request);
        var scene = Import(name, readFile);
        var isFbx = name.EndsWith(".fbx", StringComparison.OrdinalIgnoreCase);
        HiddenParts.Remove(scene);
        var placement = isFbx && scene->Metadata != null ? PlacementOf(*scene->Metadata) : Matrix4x4.Identity;
        // They would move the top objects in the file's own units and axes.
        scene->Animations.Count = 0;
        MarkNames(scene->Root);
        for (var i = 0u; i < scene->MeshCount; i++)
            for (var bone = 0u; bone < scene->Meshes[i]->BoneCount; bone++) scene->Meshes[i]->Bones[bone]->Append(EndOfName);
        var glb = Assimp.Export(scene, "glb2", 0);
        if (glb == null) throw new InvalidDataException(ModelErrors.Damaged);
        return [.. MemoryMarshal.AsBytes([placement]), .. new ReadOnlySpan<byte>(glb->Bytes, checked((int)glb->Length))];
    }

    private static void MarkNames(Assimp.Node* node)
    {
        node->Name.Append(EndOfName);
        for (var i = 0u; i < node->ChildCount; i++) MarkNames(node->Children[i]);
    }

    private static Assimp.Scene* Import(string name, Func<string, byte[]?> readFile)
    {
        var options = Assimp.CreateOptions();
        Assimp.SetInteger(options, "PP_SBP_REMOVE", Assimp.PointsAndLines);
        Assimp.SetFloat(options, "PP_GSN_MAX_SMOOTHING_ANGLE", SmoothingAngle);
        // Equal vertices become one as the GLB is written. Asked for here as well, that would be undone there.
        var steps = Assimp.Triangulate | Assimp.SortByPrimitive | Assimp.SmoothNormals | Assimp.LimitBoneWeights;
        // An OBJ file may have an edge as a face of two corners.
        if (name.EndsWith(".obj", StringComparison.OrdinalIgnoreCase)) steps |= Assimp.FindLines;
        return Assimp.Read(name, steps, options, readFile);
    }

    /// <summary>An FBX file says how many centimetres its unit has, and which of its axes point right, up and forward.</summary>
    private static Matrix4x4 PlacementOf(Assimp.Metadata settings)
    {
        var axes = new Matrix4x4 { M44 = 1 };
        foreach (var (ours, name) in new[] { "CoordAxis", "UpAxis", "FrontAxis" }.Index())
        {
            var theirs = settings.Find(name) is { } axis and (0 or 1 or 2) ? (int)axis : ours;
            axes[theirs, ours] = settings.Find(name + "Sign") < 0 ? -1 : 1;
        }
        if (axes.GetDeterminant() == 0) axes = Matrix4x4.Identity;
        var centimetres = settings.Find("UnitScaleFactor") is { } unit and > 0 ? unit : 1;
        return axes * Matrix4x4.CreateScale(centimetres * MetresInCentimetre);
    }
}

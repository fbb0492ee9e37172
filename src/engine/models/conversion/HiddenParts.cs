using System.Text;

namespace Kovra.Engine;

/// <summary>Takes away what nobody should see: objects that an FBX file hides, and all levels of detail but one.</summary>
internal static unsafe class HiddenParts
{
    public static void Remove(Assimp.Scene* scene)
    {
        var shown = new HashSet<uint>();
        Remove(scene->Root, isHidden: false, shown);
        // One skin is written for all meshes, which the first one of each bone decides.
        for (var i = 0u; i < scene->MeshCount; i++)
            if (!shown.Contains(i)) scene->Meshes[i]->BoneCount = 0;
    }

    private static void Remove(Assimp.Node* node, bool isHidden, HashSet<uint> shown)
    {
        var settings = node->Metadata;
        if (settings != null && (settings->Find("Visibility") <= 0 || settings->Find("Show") == 0)) isHidden = true;
        if (isHidden) node->MeshCount = 0;
        for (var i = 0; i < node->MeshCount; i++) shown.Add(node->Meshes[i]);

        var children = new ReadOnlySpan<nint>(node->Children, (int)node->ChildCount).ToArray();
        var areShown = LevelsOfDetail.Shown(Array.ConvertAll(children, child => NameOf((Assimp.Node*)child)));
        for (var i = 0; i < children.Length; i++) Remove((Assimp.Node*)children[i], isHidden || !areShown[i], shown);
    }

    private static string NameOf(Assimp.Node* node) =>
        Encoding.UTF8.GetString(node->Name.Bytes, node->Name.Length).Split(PivotObjects.Mark)[0];
}

using Kovra.Engine;

namespace Kovra.ContentTool.Rooms;

/// <summary>Does for a bundle what an author does in a 3D tool: it saves a model file of the bundle's name.</summary>
internal abstract class ModelMaker(string bundle) : Maker
{
    public override string Folder => $"packs/{bundle}";

    public override string[] Sources => ["tool/rooms"];

    public override void Make(string folder)
    {
        var meshes = Pieces().Select(piece => piece.ToMesh()).ToArray();
        var materials = meshes.SelectMany(mesh => mesh.Finishes).Distinct().ToDictionary(finish => finish, finish => finish.MakeMaterial());
        var model = GltfWriter.Write(meshes.Select(made => (made.Mesh, Array.ConvertAll(made.Finishes, finish => materials[finish]))));
        File.WriteAllBytes(Path.Combine(folder, $"{bundle}.glb"), model);
    }

    protected abstract IEnumerable<Piece> Pieces();
}

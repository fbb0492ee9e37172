/*
 * Writes scenes built in code with GltfWriter, loads the bytes again through Resources and
 * compares both sides. Save joins the two halves: it wraps the written bytes in OneFile, a source
 * that knows a single path, so the model never touches the disk. The tests then ask for the whole
 * model, or for a part of it by a name after a #, and check places, meshes, materials and clips.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Models;

public sealed class GltfWriterTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    private sealed class OneFile(string name, byte[] data) : IAssetSource
    {
        public IReadOnlyCollection<string> Files => [name];
        public Stream Open(string file) => new MemoryStream(data);
    }

    private static Resources Save(SceneObject thing, params AnimationClip[] clips) =>
        new(new OneFile("models/garden.glb", GltfWriter.Write(thing, clips)));

    [Fact]
    public void What_was_made_in_code_comes_back_from_its_file()
    {
        var garden = new SceneObject("Garden");
        // The cup has no placement of its own, so its world matrix comes wholly from the bench.
        // Turning the bench and scaling it unevenly makes a wrong order of scale, turn and move
        // show up in the comparison of matrices.
        var bench = new SceneObject("Bench", garden.Transform);
        (bench.Transform.LocalPosition, bench.Transform.LocalAngles, bench.Transform.LocalScale) =
            (new Vector3(3, 0, 1), new Vector3(10, 50, 0), new Vector3(1, 2, 1));
        var cup = new SceneObject("Cup", bench.Transform);
        var checks = new Picture(2, 2, [255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255, 255, 255, 255]) { Name = "checks" };
        var paint = new Material(Shaders.Standard) { Name = "Paint" }.SetColor(Material.MainColor, new Color(0.25f, 0.5f, 0.75f))
            .SetFloat("roughnessFactor", 0.3f).SetTexture(Material.MainTexture, checks);
        var mesh = SimpleMesh.Cylinder(0.1f, 0.2f, 8);
        mesh.Colors = [.. mesh.Positions.Select(_ => new Color(1, 0.5f, 0.2f))];
        cup.Add<MeshRenderer>(renderer => (renderer.Mesh, renderer.SharedMaterials) = (mesh, [paint]));

        var resources = Save(garden);
        var copy = resources.Load<Template>("garden")!.Instantiate().Transform.FindChild("Bench/Cup")!;
        AssertNear(cup.Transform.ToWorld, copy.ToWorld);
        var renderer = copy.Find<MeshRenderer>()!;
        Assert.Equal(mesh.Positions, renderer.Mesh!.Positions);
        Assert.Equal(mesh.Normals, renderer.Mesh.Normals);
        Assert.Equal(mesh.Triangles[0], renderer.Mesh.Triangles[0]);
        // Colours may differ in the fifth decimal, while positions, normals and triangles must
        // come back exactly.
        Assert.Equal(0.5f, renderer.Mesh.Colors[3].G, 4);

        var same = renderer.SharedMaterial!;
        Assert.Equal(("Paint", 0.3f), (same.Name, same.GetFloat("roughnessFactor")));
        Assert.Equal(0.25f, same.GetColor(Material.MainColor).R, 4);
        Assert.Equal(checks.Pixels, ((Picture)same.GetTexture(Material.MainTexture)!).Pixels);

        // A mesh asked for by name must be the very object that the template's renderer holds, not
        // an equal copy.
        Assert.Same(renderer.Mesh, resources.Load<Mesh>("garden#Cylinder"));
        Assert.Equal("Cup", resources.Load<Template>("models/garden#Bench")!.Instantiate().Transform.Children[0].Name);
        // The error has to be announced before the load that causes it.
        _test.ExpectError("It has no \"Bnech\". Did you mean \"Bench\"?");
        resources.Load<Template>("garden#Bnech");
    }

    [Fact]
    public void Movements_come_back_without_what_they_never_move()
    {
        var person = new SceneObject("Person");
        var hips = new SceneObject("Hips", person.Transform);
        hips.Transform.LocalPosition = new Vector3(0, 1, 0);
        // The same place as the hips already have, with an unused fourth number. Both keys
        // therefore change nothing, and the track may be dropped.
        var still = new Vector4(0, 1, 0, 0);
        var turned = Rotation.FromAngles(0, 90, 0).AsVector4();
        // Two rotation keys share time 1, which makes a jump: no turn at 0.9, the full quarter
        // turn at 1.1.
        var nod = new AnimationClip("Nod",
            new AnimationTrack("Hips", Moves.Position, [0, 2], [still, still]),
            new AnimationTrack("Hips", Moves.Rotation, [0, 1, 1],
                [Quaternion.Identity.AsVector4(), Quaternion.Identity.AsVector4(), turned]));

        var clip = Save(person, nod).Load<AnimationClip>("garden#Nod")!;
        // Only the position track lasts until 2. The clip must keep that length although this
        // track is left out and the rotation ends at 1.
        Assert.Equal(("Nod", 2f), (clip.Name, clip.Length));
        var track = Assert.Single(clip.Tracks);
        Assert.Equal(("Hips", Moves.Rotation), (track.Target, track.Moves));
        Assert.Equal(0, Rotation.Angle(track.At(0.9f).AsQuaternion(), Quaternion.Identity), 3);
        Assert.Equal(0, Rotation.Angle(track.At(1.1f).AsQuaternion(), turned.AsQuaternion()), 3);
    }

    private static void AssertNear(Matrix4x4 expected, Matrix4x4 found)
    {
        for (var row = 0; row < 4; row++)
            Assert.True(Vector4.Distance(expected[row], found[row]) < 0.0001f, $"Expected {expected}, found {found}.");
    }
}

/*
 * Reads small models built in memory and checks the scene objects, meshes, materials and bones
 * that come out. Make runs the whole path from bytes over Model.Read to an instance of the
 * template, and Flag supplies a model with a skin, a shape and two materials. Files count x to the
 * other side, so expected positions have the x of the file negated; directions, triangles and bone
 * matrices have to follow.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Models;

public sealed class GltfReaderTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    private SceneObject Make(byte[] file, string name = "anna.gltf")
    {
        // Reading goes on while the world runs, so frames have to pass until it is done. Result is
        // null for a broken file, so use this only for good ones.
        var reading = Model.Read(file, name);
        _test.Until(() => reading.IsCompleted);
        return reading.Result!.Template.Instantiate();
    }

    [Fact]
    public void Who_faces_z_in_the_file_faces_forward_with_the_left_hand_on_the_left()
    {
        // In the file x points to the left hand, and a quarter turn about y leads from z to x.
        var anna = Make(new HandMadeModel().Write("""
            "scenes": [{ "nodes": [0] }],
            "nodes": [
              { "name": "Hips", "translation": [0, 1, 0], "children": [1] },
              { "name": "LeftHand", "translation": [0.7, 0.5, 0.2], "rotation": [0, 0.70710678, 0, 0.70710678] }]
            """));
        Assert.Equal("anna", anna.Name);
        var hand = anna.Transform.FindChild("Hips/LeftHand")!;
        // The hips add their height, 1 + 0.5 = 1.5, and x changes its sign.
        AssertNear(new Vector3(-0.7f, 1.5f, 0.2f), hand.Position);
        AssertNear(-Vector3.UnitX, hand.Forward);
    }

    [Fact]
    public void The_arms_of_a_person_hang_down_at_the_rest_angles_that_players_get()
    {
        // As 3D tools set up shoulders: y runs along the stretched arm, z points to the floor.
        var anna = Make(new HandMadeModel().Write("""
            "scenes": [{ "nodes": [0, 3] }],
            "nodes": [
              { "name": "LeftShoulder", "translation": [0.1, 1.4, 0], "rotation": [0.5, 0.5, -0.5, 0.5], "children": [1] },
              { "name": "LeftArm", "translation": [0, 0.1, 0], "children": [2] },
              { "name": "LeftHand", "translation": [0, 0.5, 0] },
              { "name": "RightShoulder", "translation": [-0.1, 1.4, 0], "rotation": [0.5, -0.5, 0.5, 0.5], "children": [4] },
              { "name": "RightArm", "translation": [0, 0.1, 0], "children": [5] },
              { "name": "RightHand", "translation": [0, 0.5, 0] }]
            """)).Transform;
        var (left, right) = (anna.FindChild("LeftShoulder/LeftArm")!, anna.FindChild("RightShoulder/RightArm")!);
        // The arm lies along the file's x: 0.1 + 0.1 + 0.5 = 0.7, mirrored to -0.7 for the left
        // side.
        AssertNear(new Vector3(-0.7f, 1.4f, 0), left.Children[0].Position);
        AssertNear(new Vector3(0.7f, 1.4f, 0), right.Children[0].Position);

        // These angles replace the rest pose and let the hands sink from 1.4 to 0.96. The expected
        // places are rounded to two decimals, hence the wider tolerance.
        left.LocalAngles = new Vector3(61.4442f, 343.33017f, 344.4763f);
        right.LocalAngles = new Vector3(60.650005f, 23.366999f, 15.164997f);
        AssertNear(new Vector3(-0.43f, 0.96f, 0.01f), left.Children[0].Position, 0.01f);
        AssertNear(new Vector3(0.44f, 0.96f, -0.05f), right.Children[0].Position, 0.01f);
    }

    /// <summary>A square flag that hangs on two bones, with a shape that lifts it, in two materials.</summary>
    private static byte[] Flag()
    {
        // Floats and Whole store an array and return what the JSON below uses to refer to it.
        var file = new HandMadeModel();
        var positions = file.Floats("VEC3", 0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0);
        var normals = file.Floats("VEC3", 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1);
        var coordinates = file.Floats("VEC2", 0, 1, 1, 1, 1, 0, 0, 0);
        var lifted = file.Floats("VEC3", 0, 0, 0, 0.5f, 1, 0, 0.5f, 1, 0, 0, 0, 0);
        // Together with the weights: vertex 0 hangs on the pole, 1 and 2 on the tip, and 3 half on
        // either.
        var joints = file.Whole("VEC4", 0, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0);
        var weights = file.Floats("VEC4", 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0.5f, 0.5f, 0, 0);
        // Undoes the rest place of the bones, column by column: nothing for the pole, -1 in x for
        // the tip, which stands at x = 1.
        var binding = file.Floats("MAT4", 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, -1, 0, 0, 1);
        var (lower, upper) = (file.Whole("SCALAR", 0, 1, 2), file.Whole("SCALAR", 0, 2, 3));
        var attributes = $$"""
            "attributes": { "POSITION": {{positions}}, "NORMAL": {{normals}}, "TEXCOORD_0": {{coordinates}},
                "JOINTS_0": {{joints}}, "WEIGHTS_0": {{weights}} },
            "targets": [{ "POSITION": {{lifted}} }]
            """;
        return file.Write($$"""
            "scenes": [{ "nodes": [0, 1] }],
            "nodes": [
              { "name": "Flag", "mesh": 0, "skin": 0 },
              { "name": "Pole", "children": [2] },
              { "name": "Tip", "translation": [1, 0, 0] }],
            "skins": [{ "joints": [1, 2], "inverseBindMatrices": {{binding}} }],
            "materials": [
              { "name": "Cloth", "doubleSided": true,
                  "pbrMetallicRoughness": { "baseColorFactor": [0.2140411, 0, 1, 1], "roughnessFactor": 0.4 } },
              { "name": "Lace", "alphaMode": "MASK", "alphaCutoff": 0.3 }],
            "meshes": [{ "name": "FlagMesh", "extras": { "targetNames": ["windy"] }, "primitives": [
              { {{attributes}}, "indices": {{lower}}, "material": 0 },
              { {{attributes}}, "indices": {{upper}}, "material": 1 }] }]
            """);
    }

    [Fact]
    public void Meshes_keep_faces_pictures_and_shapes_the_right_way_round()
    {
        var renderer = Make(Flag()).FindInChildren<SkinnedMeshRenderer>()!;
        var mesh = renderer.Mesh!;
        // Both parts of the mesh use the same attributes, so they share four vertices and do not
        // make eight.
        Assert.Equal(("Flag", "FlagMesh", 4), (renderer.Name, mesh.Name, mesh.Positions.Length));
        AssertNear(new Vector3(-1, 1, 0), mesh.Positions[2]);
        // The file has (1, 0) here, as it counts v from the top; the reader turns v into 1 - v.
        Assert.Equal(new Vector2(1, 1), mesh.TextureCoordinates[2]);
        // Mirroring x alone would turn the cross product of a triangle to -z, so the order of its
        // corners has to change as well.
        foreach (var triangle in mesh.Triangles)
            AssertNear(Vector3.UnitZ, Vector3.Cross(mesh.Positions[triangle[1]] - mesh.Positions[triangle[0]],
                mesh.Positions[triangle[2]] - mesh.Positions[triangle[0]]));
        Assert.Equal(0, mesh.FindBlendShape("windy"));
        AssertNear(new Vector3(-0.5f, 1, 0), mesh.BlendShapes[0].PositionOffsets[1]);

        var (cloth, lace) = (renderer.SharedMaterials[0], renderer.SharedMaterials[1]);
        Assert.Equal(("Cloth", Shaders.Standard, true), (cloth.Name, cloth.Shader, cloth.HasKeyword(Shader.DoubleSidedKeyword)));
        // Colour factors are linear in the file: 0.2140411 is 0.5 in sRGB.
        AssertNear(new Vector3(0.5f, 0, 1), cloth.GetVector(Material.MainColor).AsVector3());
        // The file leaves out metallicFactor, for which glTF prescribes 1.
        Assert.Equal((0.4f, 1f), (cloth.GetFloat("roughnessFactor"), cloth.GetFloat("metallicFactor")));
        Assert.Equal((true, 0.3f), (lace.HasKeyword(Shader.CutOutKeyword), lace.GetFloat("_Cutoff")));
    }

    [Fact]
    public void Bones_carry_their_vertices_and_shapes_lift_them()
    {
        var flag = Make(Flag()).Transform;
        var renderer = flag.FindChild("Flag")!.Find<SkinnedMeshRenderer>()!;
        // At rest the bones and their binding cancel out.
        for (var i = 0; i < 4; i++) AssertNear(renderer.Mesh!.Positions[i], renderer.PlaceOf(i));

        flag.FindChild("Pole/Tip")!.LocalAngles = new Vector3(0, 0, 90);
        flag.Position = new Vector3(0, 0, 5);
        // Vertex 2 stands 1 above the tip at x = -1. The quarter turn lays it 1 further along -x,
        // to -2, and moving the flag adds z = 5.
        AssertNear(new Vector3(-2, 0, 5), renderer.PlaceOf(2));
        // The pole leaves vertex 3 at (0, 1), the tip takes it to (-2, 1), and half of each is
        // (-1, 1).
        AssertNear(new Vector3(-1, 1, 5), renderer.PlaceOf(3), 0.001f);

        // 50 means half the shape, applied before the bones: vertex 1 goes from (-1, 0) to (-1.25,
        // 0.5), and the turn about the tip then brings it to (-1.5, -0.25).
        renderer.SetWeight(0, 50);
        AssertNear(new Vector3(-1.5f, -0.25f, 5), renderer.PlaceOf(1));
    }

    /// <summary>
    /// Name, content and a part of the expected message: no model inside, a buffer outside the
    /// model's own folder, and an unknown ending.
    /// </summary>
    public static TheoryData<string, string, string> Broken => new()
    {
        { "anna.glb", "not a model at all", "anna.glb cannot be used" },
        { "anna.gltf", """
            { "asset": { "version": "2.0" }, "buffers": [{ "byteLength": 4, "uri": "../../secret.bin" }], "bufferViews": [{ "buffer": 0 }] }
            """, "secret.bin" },
        { "anna.doc", "", "Models end in .glb, .gltf" },
    };

    [Theory, MemberData(nameof(Broken))]
    public void A_broken_model_is_one_line_in_the_log(string name, string content, string message)
    {
        _test.ExpectError(message);
        var reading = Model.Read(System.Text.Encoding.UTF8.GetBytes(content), name);
        _test.Until(() => reading.IsCompleted);
        Assert.Null(reading.Result);
    }

    [Fact]
    public void A_box_of_the_error_material_stands_in_for_a_broken_model_in_a_scene()
    {
        _test.ExpectError("chair.gltf");
        var files = new TestFiles(("Room.scene.yaml", "objects:\n  - { template: chair, position: [2, 0, 0] }"), ("chair.gltf", "{ torn"));
        World.Current.Scenes.LoadNow("Room", new Resources(files).Load<SceneDocument>("Room")!.Make);
        var box = Assert.Single(Search.All<MeshRenderer>());
        Assert.Equal((Shaders.Error, new Vector3(2, 0, 0)), (box.SharedMaterial!.Shader, box.Bounds.Center));
    }

    private static void AssertNear(Vector3 expected, Vector3 found, float tolerance = 0.0001f) =>
        Assert.True(Vector3.Distance(expected, found) <= tolerance, $"Expected {expected}, found {found}.");
}

/*
 * Checks how SkinnedMeshRenderer moves vertices by bones and blend shapes. The tests of its form
 * bend one square, call Covered and compare the area with one worked out by hand: at rest it
 * begins at 80 - 8 = 72 and 45 - 8 = 37 and is 16 pixels wide and high. The last test draws a
 * crowd instead, and counts draw calls and allocations.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>A white square of one metre is bent, and the pixels that it then covers are counted. A metre is 16 pixels.</summary>
public sealed class SkinningTest : IDisposable
{
    private readonly Studio _studio = new();
    private readonly SkinnedMeshRenderer _square;

    /// <summary>
    /// Sets no mesh, so a test has to give the square one before it calls Covered.
    /// </summary>
    public SkinningTest()
    {
        _square = new SceneObject("Square").Add<SkinnedMeshRenderer>();
        _square.Transform.Position = new Vector3(0, 0, 5);
        _square.SharedMaterial = Studio.Plain(Color.White);
    }

    [Theory, InlineData(2), InlineData(300)]
    public void Each_vertex_goes_with_its_bones_by_their_weights(int bones)
    {
        // The left edge hangs on the first bone, the right edge on that by a quarter and on the last by three quarters.
        _square.Mesh = Square(place => place.X < 0 ? new(0, 0, 0, 0, Vector4.UnitX)
            : new(0, bones - 1, 0, 0, new Vector4(0.25f, 0.75f, 0, 0)), bones);
        // The bones start at the place of the object. With 300 of them the last index is 299, more
        // than a byte can hold.
        _square.Bones = [.. Enumerable.Range(0, bones).Select(_ => new SceneObject("Bone", _square.Transform).Transform)];
        Assert.Equal(new PixelArea(72, 37, 16, 16), Covered());

        _square.Bones[^1]!.LocalPosition = new Vector3(2, 0, 0);
        // The right edge follows the last bone by 0.75 x 2 metres = 24 pixels.
        Assert.Equal(new PixelArea(72, 37, 16 + 24, 16), Covered());
        _square.Bones[0]!.LocalPosition = new Vector3(-1, 0, 0);
        // The left edge goes 16 pixels to the left, the right edge only a quarter of that, 4.
        Assert.Equal(new PixelArea(72 - 16, 37, 16 + 16 + 24 - 4, 16), Covered());
    }

    [Fact]
    public void A_bone_that_is_missing_holds_its_vertices_at_the_place_of_the_object()
    {
        _square.Mesh = Square(_ => new(1, 0, 0, 0, Vector4.UnitX), bones: 2);
        var bone = new SceneObject("Bone", _square.Transform).Transform;
        bone.LocalPosition = new Vector3(0, 1, 0);
        // No vertex uses the null at index 0. The bone at 1 lifts the square by 16 pixels, from 37
        // to 21, as y counts downwards.
        _square.Bones = [null, bone];
        Assert.Equal(new PixelArea(72, 21, 16, 16), Covered());

        bone.SceneObject.DestroyNow();
        Assert.Equal(new PixelArea(72, 37, 16, 16), Covered());
        // Now index 1 lies beyond the end of the list.
        _square.Bones = [];
        Assert.Equal(new PixelArea(72, 37, 16, 16), Covered());
    }

    [Fact]
    public void Blend_shapes_add_up_by_their_weights_and_another_mesh_begins_without()
    {
        var mesh = _square.Mesh = WithShapes();
        // Upper and lower case are told apart, and -1 means that there is no such shape.
        Assert.Equal(-1, mesh.FindBlendShape("Wide"));
        _square.SetWeight(mesh.FindBlendShape("wide"), 100);
        Assert.Equal(new PixelArea(72, 37, 16 + 32, 16), Covered());
        _square.SetWeight(mesh.FindBlendShape("wide"), 25);
        _square.SetWeight(mesh.FindBlendShape("tall"), 50);
        // A quarter of 2 metres widens it by 8 pixels, and half of 1 metre raises its top by 8.
        Assert.Equal(new PixelArea(72, 37 - 8, 16 + 8, 16 + 8), Covered());

        // The same shapes in a new mesh: the weights set above must not carry over.
        _square.Mesh = WithShapes();
        Assert.Equal(new PixelArea(72, 37, 16, 16), Covered());

        static Mesh WithShapes()
        {
            var mesh = SimpleMesh.Wall(1, 1);
            mesh.BlendShapes =
            [
                new("wide", [.. mesh.Positions.Select(place => new Vector3(place.X > 0 ? 2 : 0, 0, 0))]),
                new("tall", [.. mesh.Positions.Select(place => new Vector3(0, place.Y > 0 ? 1 : 0, 0))]),
            ];
            return mesh;
        }
    }

    [Fact]
    public void A_crowd_takes_the_calls_of_one_person_and_its_frames_allocate_nothing()
    {
        new SceneObject("Sun").Add<Light>().Type = LightType.Sun;
        var (mesh, material) = (Square(_ => new(0, 0, 0, 0, Vector4.UnitX), bones: 1), new Material(Shaders.Standard));
        for (var i = 0; i < 30; i++)
        {
            var person = new SceneObject("Person").Add<SkinnedMeshRenderer>();
            person.Transform.Position = new Vector3(i % 6 - 3, 0, 2 + i);
            (person.Mesh, person.SharedMaterial, person.Bones) = (mesh, material, [person.Transform]);
        }
        // These frames come first so that what is allocated only once is done with before the
        // measuring.
        for (var frame = 0; frame < 150; frame++) _studio.World.Step(0.02f);
        Assert.Equal(2, Engine.Screen.Current.Statistics.DrawCalls);

        Allocations.AssertNone(() =>
        {
            for (var frame = 0; frame < 70; frame++) _studio.World.Step(0.02f);
        });
    }

    public void Dispose() => _studio.Dispose();

    private static Mesh Square(Func<Vector3, BoneWeights> weightsAt, int bones)
    {
        // With identity as bind pose, a bone at the origin of the mesh leaves it unbent, so the
        // LocalPosition of a bone is just the shift of its vertices.
        var mesh = SimpleMesh.Wall(1, 1);
        (mesh.BoneWeights, mesh.BindPoses) = ([.. mesh.Positions.Select(weightsAt)], [.. Enumerable.Repeat(Matrix4x4.Identity, bones)]);
        return mesh;
    }

    private PixelArea Covered()
    {
        var (picture, area) = (_studio.Shoot(), default(PixelArea));
        // The area grows from an empty one over each pixel with more than half of full red, which
        // the white square has and the black background has not.
        for (var y = 0; y < picture.Height; y++)
            for (var x = 0; x < picture.Width; x++)
                if (picture.ColorAt(x, y).R > 0.5f) area = area.Including(new PixelArea(x, y, 1, 1));
        return area;
    }
}

/*
 * Checks the scripts that prepare looks: worn edges baked into vertex colours, whole rooms moved
 * to another shader, and grass built as a mesh. Much of it is about ownership: a script may
 * replace what its renderer uses, but must leave shared meshes and materials as they were. Setups
 * run once the world steps its frames, while the static baking and Rebuild are called directly.
 * The last test renders a picture, as vertex counts alone do not show where grass grows.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class SurfacesTest
{
    /// <summary>A tent without a floor. The rim is open; its top is worn only where the roofs meet at a sharp angle.</summary>
    [Theory]
    [InlineData(0.2f, false)]
    [InlineData(1, true)]
    public void Only_sharp_edges_are_worn_and_wear_spreads_to_their_neighbours(float height, bool isSharp)
    {
        // Vertex 0 is the top, 1 to 4 are the rim. Neighbouring roofs have normals about 16
        // degrees apart at height 0.2 and 60 at height 1, on either side of the limit of 35 passed
        // below.
        var mesh = new Mesh
        {
            Positions = [new(0, height, 0), new(-1, 0, -1), new(1, 0, -1), new(1, 0, 1), new(-1, 0, 1)],
            Triangles = [[0, 2, 1, 0, 3, 2, 0, 4, 3, 0, 1, 4]],
        };
        EdgeWornRustSetup.BakeSharpEdgeColors(mesh, 35, 0, 0.55f);
        // With no rounds of spreading, the top shows only its own sharpness.
        Assert.Equal(isSharp ? 1 : 0, mesh.Colors[0].R);
        // A rim edge belongs to a single triangle and counts as worn whatever the height.
        Assert.Equal(1, mesh.Colors[1].R);
        EdgeWornRustSetup.BakeSharpEdgeColors(mesh, 35, 1, 0.55f);
        // One round hands the neighbours' wear on at 0.55, so a blunt top gets 1 * 0.55 from the
        // rim, while a sharp one keeps its higher value of 1.
        Assert.Equal(isSharp ? 1 : 0.55f, mesh.Colors[0].R, 0.001f);
    }

    [Fact]
    public void Worn_metal_gets_its_own_mesh_and_bounds_and_shares_its_material()
    {
        using var world = new TestWorld();
        var root = new SceneObject("Machine");
        var (mesh, material) = (SimpleMesh.Box(0.1f), new Material(EdgeWornRustSetup.ShaderName));
        var (worn, plain) = (Thing(root, "Wheel", material), Thing(root, "Seat", new Material(Shaders.Standard)));
        // Both renderers share one mesh, so colours baked straight into it would also show on the
        // seat.
        worn.Mesh = plain.Mesh = mesh;
        root.Add<EdgeWornRustSetup>();
        world.Frames(2);
        Assert.Equal("Box_EdgeMask", worn.Mesh!.Name);
        Assert.Same(mesh, plain.Mesh);
        // The original mesh stays without colours; they are in the copy named above.
        Assert.Empty(mesh.Colors);
        Assert.Same(material, worn.SharedMaterial);
        // The thickness sits in the renderer's overrides, which is how it can differ per object
        // while the material stays shared.
        Assert.Equal(0.004f, worn.Overrides!.Numbers["_EdgeThickness"].X, 0.0005f);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_room_changes_its_look_and_keeps_its_colours_but_not_that_of_glass(bool drawn)
    {
        using var world = new TestWorld();
        var root = new SceneObject("Room");
        // A glow this faint has to count as none: the changed wall must not switch on emission,
        // while the white lamp must keep it.
        var (color, faintGlow) = (new Color(1, 0, 0), new Color(0, 0.0005f, 0));
        var wall = new Material(Shaders.Standard).SetColor(Material.MainColor, color).SetColor("_EmissionColor", faintGlow);
        var glass = new Material(Shaders.Standard).SetKeyword(Shader.BlendKeyword, true);
        var lamp = new Material(Shaders.Standard).SetColor("_EmissionColor", Color.White);
        var (one, other) = (Thing(root, "One", wall, glass), Thing(root, "Other", wall, lamp));
        // The outline is so thin that the toon look is expected to leave its outline keyword off.
        RoomMaterialSetup setup = drawn ? root.Add<RoomToonSetup>(room => room.outlineWidth = 0.00005f) : root.Add<RoomViewSetup>();
        world.Frames(2);

        var changed = one.SharedMaterials[0];
        Assert.Equal(drawn ? "Custom/RoomToon" : "Custom/RoomView", changed.Shader);
        Assert.Equal(color, changed.GetColor(Material.MainColor));
        Assert.False(changed.HasKeyword("_EMISSION") || changed.HasKeyword("_OUTLINE_ON"));
        Assert.Equal(drawn ? 1.2f : 1.08f, changed.GetFloat("_Saturation"));
        Assert.Same(glass, one.SharedMaterials[1]);
        Assert.Equal(Shaders.Standard, wall.Shader);
        // Both things use the same wall material, yet each gets a changed copy of its own.
        Assert.NotSame(changed, other.SharedMaterials[0]);
        Assert.True(other.SharedMaterials[1].HasKeyword("_EMISSION"));

        // The second time only tunes what is there.
        (setup as RoomToonSetup)?.ApplyToRoom();
        (setup as RoomViewSetup)?.ApplyToRoom();
        // Applying again must find the earlier copy and keep it; a new one each time would pile up
        // materials.
        Assert.Same(changed, one.SharedMaterials[0]);
    }

    [Fact]
    public void Grass_is_the_same_each_time_and_stays_within_bounds_whatever_a_room_asks_for()
    {
        using var world = new TestWorld();
        var grass = new SceneObject("Grass").Add<GrassRingSetup>();
        var renderer = grass.Find<MeshRenderer>()!;
        Assert.Equal((480, 288), (renderer.Mesh!.Positions.Length, renderer.Mesh.Triangles[0].Length / 3));
        var first = renderer.Mesh.Positions;
        grass.Rebuild();
        // Compares the positions by value, so a blade placed by fresh random numbers would fail
        // here.
        Assert.Equal(first, renderer.Mesh.Positions);
        Assert.Equal(GrassRingSetup.QuestShaderName, renderer.SharedMaterial!.Shader);

        grass.shaderMode = GrassRingSetup.GrassShaderMode.GeometryShaderDesktop;
        grass.Rebuild();
        Assert.Equal(GrassRingSetup.DesktopShaderName, renderer.SharedMaterial!.Shader);
        // The desktop mesh holds one part that is drawn 18 times: 16 * 18 = 288 triangles, as many
        // as the other make has in a single mesh.
        Assert.Equal((48, 16, 18), (renderer.Mesh.Positions.Length, renderer.Mesh.Triangles[0].Length / 3, renderer.Copies));
        Assert.Equal(0.819375f, renderer.Mesh.Bounds.Center.Y, 0.0001f);
        Assert.Equal(4.68f, renderer.Mesh.Bounds.Extents.X, 0.0001f);

        (grass.pointCount, grass.bladesPerPoint) = (2, 0);
        grass.Rebuild();
        // Values that are too small are raised: 2 * 0 would leave no grass, but three blades
        // remain.
        Assert.Equal(3, grass.TotalBlades);
        (grass.pointCount, grass.bladesPerPoint) = (int.MaxValue, int.MaxValue);
        grass.Rebuild();
        // The product of these two values does not fit an int, so they have to be limited before
        // they are multiplied or the count could wrap round.
        Assert.InRange(grass.TotalBlades, 1, 100_000);
    }

    [Theory, InlineData(GrassRingSetup.GrassShaderMode.QuestCompatible), InlineData(GrassRingSetup.GrassShaderMode.GeometryShaderDesktop)]
    public void Grass_of_either_make_grows_all_around_its_ring(GrassRingSetup.GrassShaderMode mode)
    {
        using var studio = new Studio();
        new SceneObject("Grass").Add<GrassRingSetup>(grass => (grass.shaderMode, grass.bladeWidth) = (mode, 0.1f))
            .Transform.Position = new Vector3(0, -0.3f, 8);
        var picture = studio.Shoot($"grass {mode}");
        // Looks at five strips, each 20 columns wide, from column 30 to 129. An index splits into
        // column at / 90 and row at % 90, and one green pixel is enough for a strip.
        for (var x = 30; x < 130; x += 20)
            Assert.Contains(Enumerable.Range(x * 90, 20 * 90), at => picture.ColorAt(at / 90, at % 90).G > 0.1f);
    }

    private static MeshRenderer Thing(SceneObject root, string name, params Material[] materials) =>
        new SceneObject(name, root.Transform).Add<MeshRenderer>(renderer => renderer.SharedMaterials = materials);
}

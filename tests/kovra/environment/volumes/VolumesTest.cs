/*
 * Checks beams of light and bodies of darkness in three ways: by the size of their meshes, by the
 * values they take over from a lamp, and by pixels of a rendered picture. A beam copies its lamp's
 * settings while the world steps its frames, so changes to a lamp are followed by a frame before
 * anything is read. Each volume works on its own copy of the material it is given.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class VolumesTest
{
    [Fact]
    public void Their_bodies_have_no_more_triangles_than_they_need()
    {
        // Five sides give two rings of five vertices, ten triangles around and three for each of
        // the two caps: 16.
        Is(10, 16, VolumetricLight.BuildConeMesh(5, 2, 1, 0.02f));
        // 24 around and 12 rings plus two poles make 24 * 12 + 2 = 290 vertices. The poles take 48
        // triangles and the 11 bands between rings 528, together 576.
        Is(290, 576, VolumetricLight.BuildSphereMesh(24, 1));
        Is(290, 576, DarkVolumetric.BuildSphereMesh(24, 0.5f));
        Is(8, 12, DarkVolumetric.BuildBoxMesh(1));

        static void Is(int vertices, int triangles, Mesh mesh) =>
            Assert.Equal((vertices, triangles), (mesh.Positions.Length, mesh.Triangles[0].Length / 3));
    }

    /// <summary>
    /// The spot's radius is range * tan(angle / 2) = 10 * tan(30°) = 5.7735, and the point's is
    /// half its range, 8 / 2 = 4. The sun's 0.7 and 2.5 follow from neither range nor angle.
    /// </summary>
    [Theory]
    [InlineData(LightType.Spot, 10, 60, VolumetricLight.VolumeShape.Spot, 5.7735f, 10)]
    [InlineData(LightType.Point, 8, 60, VolumetricLight.VolumeShape.Point, 4, 8)]
    [InlineData(LightType.Sun, 8, 60, VolumetricLight.VolumeShape.Spot, 0.7f, 2.5f)]
    public void A_beam_follows_its_lamp(
        LightType type, float range, float angle, VolumetricLight.VolumeShape shape, float radius, float length)
    {
        using var world = new TestWorld();
        var lamp = new SceneObject("Lamp").Add<Light>(light => light.Type = LightType.Sun);
        var beam = Beam(light => light.sourceLight = lamp);
        (lamp.Type, lamp.Range, lamp.SpotAngle, lamp.Intensity, lamp.Color) = (type, range, angle, 2, new Color(0, 1, 0));
        world.Frames();
        Assert.Equal((shape, length, 0.7f, lamp.Color), (beam.shape, beam.length, beam.intensity, beam.color));
        Assert.Equal(radius, beam.radius, 0.001f);
        var shown = beam.Find<MeshRenderer>()!;
        Assert.Equal(radius, shown.SharedMaterial!.GetFloat("_Radius"), 0.001f);
        Assert.Equal(type == LightType.Point ? "VolumetricSphere" : "VolumetricCone", shown.Mesh!.Name);

        lamp.Enabled = false;
        world.Frames();
        Assert.Equal(0, beam.intensity);
    }

    [Fact]
    public void Each_has_a_material_of_its_own_that_follows_the_settings_and_costs_no_memory()
    {
        using var world = new TestWorld();
        var shared = new Material("Kovra/LightVolume").SetKeyword("_LIGHTMODE_POINT", true);
        var lamp = new SceneObject("Lamp").Add<Light>();
        // The flicker keeps the lamp changing, so the beam has something to follow in the frames
        // whose memory is counted.
        lamp.SceneObject.Add<CampfireLightFlicker>();
        var beam = Beam(light => (light.materialOverride, light.sourceLight) = (shared, lamp));
        var own = beam.Find<MeshRenderer>()!.SharedMaterial!;
        Assert.NotSame(shared, own);

        // Following has to be off before the shape is set, or the lamp's type would decide the
        // shape again.
        beam.syncFromLight = beam.fadeAtSurfaces = false;
        beam.shape = VolumetricLight.VolumeShape.Spot;
        world.Frames();
        // The copy began with the point keyword of the shared material; it must be replaced, not
        // joined, by that of the spot.
        Assert.Equal(["_LIGHTMODE_SPOT"], own.Keywords);
        Assert.Equal(0, own.GetFloat("_UseDepthFade"));
        beam.syncFromLight = beam.fadeAtSurfaces = true;
        // Five frames let the switch back settle, so that one-time work is not counted below.
        world.Frames(5);
        Allocations.AssertNone(() => world.Frames(20));

        beam.Destroy();
        world.Frames();
        Assert.True(own.IsDestroyed);
        Assert.False(shared.IsDestroyed);
    }

    /// <summary>Dark behind and around, but not in front; hidden by a wall; and dark for who stands within.</summary>
    [Fact]
    public void Darkness_lies_where_it_is_and_ends_at_what_stands_in_it()
    {
        using var studio = new Studio();
        // The columns checked below rest on perspective: what is further away moves towards the
        // middle of the picture.
        studio.Camera.Orthographic = false;
        studio.Add(SimpleMesh.Wall(60, 60), Studio.Plain(Color.White), new(0, 0, 20));
        // Stands at Z 7, where the darkness of size 6 around Z 10 begins, so nothing dark lies in
        // front of it.
        studio.Add(SimpleMesh.Wall(0.4f, 4), Studio.Plain(Color.White), new(-0.6f, 0, 7));
        var middle = studio.Add(SimpleMesh.Wall(0.4f, 4), Studio.Plain(Color.White), new(0.6f, 0, 10));
        var darkness = new SceneObject("Darkness").Add<DarkVolumetric>(dark =>
            (dark.materialOverride, dark.noiseStrength) = (new Material("Kovra/DarkVolume"), 0));
        darkness.size = 6; // As a script would.
        darkness.Transform.Position = new(0, 0, 10);

        var outside = studio.Shoot("darkness");
        Assert.Equal(6, darkness.Transform.LocalScale.X);
        Assert.Equal(1, outside.ColorAt(5, 45).R);
        Assert.Equal(1, outside.ColorAt(73, 45).R);
        var (within, behind) = (outside.ColorAt(85, 45).R, outside.ColorAt(80, 45).R);
        Assert.InRange(behind, 0, 0.5f);
        // The wall at Z 10 has 3 m of darkness before it and the background all 6, so it must be
        // dimmed, but clearly less.
        Assert.InRange(within, behind + 0.1f, 0.9f);

        // The camera now stands inside the volume, where the faces turned towards an outside
        // viewer are behind it or out of sight.
        studio.Camera.Transform.Position = new(0, 0, 10.2f);
        Assert.InRange(studio.Shoot("within darkness").ColorAt(80, 45).R, 0, 0.6f);

        studio.Camera.Transform.Position = default;
        middle.Transform.Position = new(0, 0, 5);
        // Now at Z 5 and 30 m wide, the wall hides the whole volume, so the middle must be fully
        // white again.
        middle.Mesh = SimpleMesh.Wall(30, 30);
        Assert.Equal(1, studio.Shoot().ColorAt(80, 45).R);
    }

    private static VolumetricLight Beam(Action<VolumetricLight> prepare) => new SceneObject("Beam").Add<VolumetricLight>(light =>
    {
        // Set before prepare runs, so that a test can still put its own material in its place.
        light.materialOverride = new Material("Kovra/LightVolume");
        prepare(light);
    });
}

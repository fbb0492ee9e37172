/*
 * Checks the light that is measured in the background, and the block model of a room. The first
 * test photographs the same closed cellar in two scenes; the second asks single blocks of a
 * BlockModel.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class RoomLightTest
{
    [Fact]
    public void The_light_that_was_measured_in_one_scene_does_not_fall_on_the_next()
    {
        using var studio = new Studio();
        Engine.Screen.Current.Quality.RoomLight = true;
        // Otherwise the camera would go with the scene in which it was made.
        studio.Camera.SceneObject.KeepAcrossScenes();
        var plaster = new Material(Shaders.Standard).SetColor(Material.MainColor, Color.White);
        void Cellar(Scene scene)
        {
            // Six slabs of 7 x 7 x 1 metres, each 3 metres from the camera, close it in on all
            // sides.
            foreach (var side in new[] { Vector3.UnitX, Vector3.UnitY, Vector3.UnitZ })
                foreach (var distance in new[] { -3, 3 })
                    studio.Add(SimpleMesh.Box(new Vector3(7) - side * 6), plaster, side * distance);
        }

        studio.World.Scenes.LoadNow("First", Cellar);
        var unmeasured = studio.Shoot().ColorAt(80, 45);
        Patience.Until(() => MathF.Abs(studio.Shoot().ColorAt(80, 45).G - unmeasured.G) >= 0.1f, () => { }, "the walls keep out the sky");

        studio.World.Scenes.LoadNow("Second", Cellar);
        // The very first frame must look as the first cellar did before its light was measured.
        Studio.Same(unmeasured, studio.Shoot(), 80, 45);
    }

    [Fact]
    public void Of_a_thing_that_reaches_to_the_end_of_the_world_only_the_part_in_the_room_counts()
    {
        var room = new BlockModel(default, 0.1f, 20, 20, 20);
        var needle = new Mesh { Positions = [new(1, 1, 1), new(1, 1.1f, 1), new(1e30f, 1, 1)], Triangles = [[0, 1, 2]] };
        var beyondNumbers = new Mesh { Positions = [new(0.5f, 0, 1), new(0.5f, 1, 1), new(float.MaxValue, 1, 1)], Triangles = [[0, 1, 2]] };
        foreach (var mesh in new[] { needle, beyondNumbers }) room.Add(new LitShape(mesh, 0, Matrix4x4.Identity, null));
        // The blocks of 0.1 reach to 2, so the needle, which starts at x = 1, fills the block at
        // 1.85 but not the one at 0.85.
        Assert.True(room.IsSolid(new Vector3(1.85f, 1.05f, 1.05f)));
        Assert.False(room.IsSolid(new Vector3(0.85f, 1.05f, 1.05f)));
    }
}

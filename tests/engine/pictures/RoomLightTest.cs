using System.Diagnostics;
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
        studio.Camera.SceneObject.KeepAcrossScenes();
        var plaster = new Material(Shaders.Standard).SetColor(Material.MainColor, Color.White);
        void Cellar(Scene scene)
        {
            foreach (var side in new[] { Vector3.UnitX, Vector3.UnitY, Vector3.UnitZ })
                foreach (var distance in new[] { -3, 3 })
                    studio.Add(SimpleMesh.Box(new Vector3(7) - side * 6), plaster, side * distance);
        }

        studio.World.Scenes.LoadNow("First", Cellar);
        var unmeasured = studio.Shoot().ColorAt(80, 45);
        var patience = Stopwatch.StartNew();
        while (MathF.Abs(studio.Shoot().ColorAt(80, 45).G - unmeasured.G) < 0.1f)
            Assert.True(patience.Elapsed < TimeSpan.FromMinutes(1), "The walls never kept out the sky.");

        studio.World.Scenes.LoadNow("Second", Cellar);
        Studio.Same(unmeasured, studio.Shoot(), 80, 45);
    }
}

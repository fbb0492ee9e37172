/*
 * Sends the mannequin and its walk through a GLB file and checks in rendered pictures that limbs
 * appear where their bones are. It covers writing, reading, playing the clip and skinning in one
 * go.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.People;

public sealed class WalkingPersonTest
{
    [Fact]
    public void An_imported_person_walks_and_is_drawn_where_the_bones_are()
    {
        using var studio = new Studio(480, 480);
        studio.Camera.OrthographicHalfHeight = 1.2f; // 200 pixels a metre.
        studio.Camera.Transform.Position = new Vector3(3, 1, 0);
        studio.Camera.Transform.LookAt(new Vector3(0, 1, 0));
        var sun = new SceneObject("Sun").Add<Light>(light => light.Type = LightType.Sun);
        sun.Transform.Angles = new Vector3(40, -60, 0);

        var reading = Model.Read(GltfWriter.Write(Mannequin.Make(), Mannequin.Walk()), "person.glb");
        while (!reading.IsCompleted) studio.World.Step(0);
        // The person that was written still stands in the scene and would be drawn over the
        // imported one.
        studio.World.Scenes.Active.FindByPath("Person")!.DestroyNow();
        var person = reading.Result!.Template.Instantiate();
        person.Add<ClipPlayer>(player => player.Add(reading.Result.Clips[0]).Loop = true);

        for (var i = 0; i < 4; i++)
        {
            // Twelve steps of 0.02 s put the pictures 0.24 s apart, spread over the clip of one
            // second.
            for (var frame = 0; frame < 12; frame++) studio.World.Step(0.02f);
            var picture = studio.Shoot($"walking person {i + 1}");
            foreach (var bone in (string[])["Armature/Hips/LeftUpLeg/LeftLeg", "Armature/Hips/Spine/RightArm/RightForeArm"])
            {
                var seen = studio.Camera.ToScreen(person.Transform.FindChild(bone)!.ToWorldPoint(new Vector3(0, -0.3f, 0)));
                // Screen y counts from below and picture rows from the top, hence the subtraction.
                Assert.True(picture.ColorAt((int)seen.X, 480 - (int)seen.Y).G > 0.2f, $"{bone} is not drawn where it is.");
            }
        }
    }
}

/*
 * Looks straight down at a white floor and checks that GroundShade darkens it below an object at
 * heights 0 and 0.8, but not at 3.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class GroundShadeTest
{
    [Theory, InlineData(0, true), InlineData(0.8f, true), InlineData(3, false)]
    public void The_spot_stays_on_the_floor_until_its_object_is_far_above(float height, bool isSeen)
    {
        using var studio = new Studio();
        var floor = studio.Add(SimpleMesh.Box(), Studio.Plain(Color.White), new Vector3(0, -0.5f, 5));
        floor.SceneObject.Add<BoxCollider>();
        (studio.Camera.Transform.Position, studio.Camera.Transform.Angles) = (new Vector3(0, 0.5f, 5), new Vector3(90, 0, 0));
        new SceneObject("Person").Add<GroundShade>().Transform.Position = new Vector3(0, height, 5);
        // White has a green of about 1, so less than 0.8 means a spot.
        Assert.Equal(isSeen, studio.Shoot().ColorAt(80, 45).G < 0.8f);
    }
}

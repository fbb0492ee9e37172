using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Rides;

public class RoundaboutTest
{
    [Theory]
    [InlineData(30)]
    [InlineData(120)]
    public void A_slow_roundabout_takes_along_its_rider_and_their_view(int framesPerSecond)
    {
        using var room = new TestRoom(() =>
        {
            var disc = Fair.AddBox("Disc", new Vector3(10, 0.1f, 0), new Vector3(6, 0.2f, 6));
            disc.Add<RotationScript>(script => script.rotationSpeed = 9);
        }, framesPerSecond: framesPerSecond);
        var mina = room.EnterDesktop();
        mina.Put(new Vector3(10, 0.3f, 2));
        var disc = mina.Find<RotationScript>().Transform;
        var (place, look) = (disc.ToLocalPoint(mina.Position), Look());
        for (var frame = 0; frame < 10 * framesPerSecond; frame++)
        {
            room.Frames();
            Near.Equal(place, disc.ToLocalPoint(mina.Position), 0.01f);
            Assert.Equal(look, Look(), 0.5f);
        }

        float Look() => Rotation.Difference(disc.Angles.Y, mina.Player.playerCamera!.Transform.Angles.Y);
    }
}

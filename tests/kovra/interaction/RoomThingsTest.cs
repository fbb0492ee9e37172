/*
 * Checks things in the shipped rooms, which TestRoom loads by name instead of building a scene in
 * code. One test lets a room run and compares its grabbable things with their recorded spawn
 * poses, the other turns the Atrium's knob by hand and reads the lamp.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interaction;

public class RoomThingsTest
{
    [Theory]
    [InlineData("Atrium")]
    [InlineData("Garden")]
    public void The_things_of_a_room_lie_still_where_its_author_put_them(string name)
    {
        using var room = new TestRoom(room: name);
        var things = room.Server.All<GrabbableSpawnSnapshot>();
        room.Seconds(5);

        // Assert.All passes on an empty list, so without this line a room that lost its things
        // would pass too.
        Assert.NotEmpty(things);
        Assert.All(things, thing =>
        {
            thing.TryGetSpawnTransform(out var position, out var rotation);
            Near.Equal(position, thing.Transform.Position);
            Assert.InRange(Rotation.Angle(rotation, thing.Transform.WorldRotation), 0, 5);
            Near.Equal(default, thing.Find<RigidBody>()!.Velocity, 0.001f);
        });
    }

    [Fact]
    public void The_knob_of_the_Atrium_dims_its_lamp()
    {
        using var room = new TestRoom(room: "Atrium");
        var mina = (HeadsetHolder)Holder.Enter(room, DeviceKind.Headset);
        var bulb = mina.Person.Find<Light>("Bulb");
        Assert.False(bulb.Enabled);

        mina.Reach(mina.Right, mina.Person.Find<XRZelkaKnob>().Transform.Position + new Vector3(-0.05f, 0.05f, 0.05f));
        mina.Grip(mina.Right, true);
        // The hand starts 0.05 to the left of the knob and ends 0.05 to the right, staying 0.05
        // off along Z. Seen from above it goes from -45 to 45 degrees, a quarter turn round the
        // knob.
        mina.Move(mina.Right, Vector3.UnitX * 0.1f, seconds: 1);
        room.Seconds(0.2f);
        Assert.True(bulb.Enabled);
        Assert.Equal(0.8f, bulb.Intensity, 0.05f);
    }
}

/*
 * Builds simple rides and obstacles in code, and places players on them. The Add methods are meant
 * for the scene of a room; Board and Put then move a person by way of the server. Objects with
 * network parts are created inactive and switched on last, so that their parts start only when all
 * of them are there and set.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Rides;

/// <summary>Rides and obstacles, as plain as they can be, for the scene of a <see cref="TestRoom"/>.</summary>
internal static class Fair
{
    public const float WheelRadius = 4;

    public static readonly Vector3 WheelCenter = new(0, 8, 20);

    /// <summary>With four wagons that have a floor of 2 by 2 metres and no walls.</summary>
    public static void AddWheel()
    {
        var wheel = new SceneObject("Wheel");
        wheel.Transform.Position = WheelCenter;
        var (pivots, wagons) = (new Transform[4], new Transform[4]);
        for (var i = 0; i < 4; i++)
        {
            pivots[i] = new SceneObject($"Pivot {i}", wheel.Transform).Transform;
            // The pivots stand at 0, 90, 180 and 270 degrees, so number 3 is straight below the
            // centre, at a height of 8 - 4 = 4. The wagons are not children of the wheel; the
            // rotator gets both lists, paired by index.
            pivots[i].LocalPosition = Vector3.Transform(Vector3.UnitX * WheelRadius, Rotation.About(Vector3.UnitZ, 90 * i));
            wagons[i] = AddBox($"Wagon {i}", default, new Vector3(2, 0.1f, 2)).Transform;
        }
        wheel.Add<FerrisWheelRotator>(rotator => (rotator.pivots, rotator.wagons, rotator.wagonRotationX) = (pivots, wagons, 0));
    }

    /// <summary>A floor of 3 by 3 metres that goes from its place so far, and back.</summary>
    public static void AddPlatform(string name, Vector3 place, Vector3 way, float speed = 2, bool runs = true)
    {
        var platform = new SceneObject(name, active: false);
        platform.Transform.Position = place;
        platform.Add<NetworkObject>();
        platform.Add<NetworkTransform>();
        platform.Add<RigidBody>(body => (body.IsKinematic, body.UsesGravity, body.IsSmooth) = (true, false, true));
        platform.Add<BoxCollider>(floor => floor.Size = new Vector3(3, 0.2f, 3));
        platform.Add<PlatformSurface>();
        // The platform has no parent, so its local positions are the same as those in the world.
        platform.Add<PongPong>(mover =>
            (mover.localPositionA, mover.localPositionB, mover.speed, mover.playOnEnable) = (place, place + way, speed, runs));
        var zone = new SceneObject("Riders", platform.Transform);
        // The zone reaches from 0.1 to 1.5 above the platform's centre. It begins at the top of
        // the floor, which is 0.2 thick, and so covers whoever stands on it.
        zone.Add<BoxCollider>(box => (box.Size, box.Center, box.IsTrigger) = (new(3, 1.4f, 3), new(0, 0.8f, 0), true));
        zone.Add<MovingPlatformRiderZone>();
        platform.ActiveSelf = true;
    }

    public static void AddSeat(Vector3 place)
    {
        var seat = new SceneObject("Seat", active: false);
        seat.Transform.Position = place;
        // The seat's child is there before NetworkSit is added.
        _ = new SceneObject("SitPoint", seat.Transform);
        seat.Add<NetworkObject>();
        seat.Add<NetworkSit>();
        seat.ActiveSelf = true;
    }

    public static void AddReset()
    {
        var reset = new SceneObject("Reset", active: false);
        reset.Add<NetworkObject>();
        reset.Add<RoomResetManager>();
        reset.ActiveSelf = true;
    }

    public static SceneObject AddBox(string name, Vector3 position, Vector3 size)
    {
        var box = new SceneObject(name);
        box.Transform.Position = position;
        box.Add<BoxCollider>(collider => collider.Size = size);
        return box;
    }

    /// <summary>Wagon 3 is the lowest one when the room opens.</summary>
    public static void Board(this Person person, int wagon, float x = 0) =>
        person.Put(person.Find<PlatformSurface>($"Wagon {wagon}").Transform.Position + new Vector3(x, 0.5f, 0));

    /// <summary>Puts somebody there, and waits until they have come to rest.</summary>
    public static void Put(this Person person, Vector3 place)
    {
        var player = person.OnServer;
        // Teleporting is done on the server, within its own world, and the person's side follows.
        person.Room.Server.Do(() => player.ServerTeleportTo(place.X, place.Y, place.Z, false, 0));
        person.Room.Seconds(1);
    }
}

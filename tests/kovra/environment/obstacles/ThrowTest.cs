/*
 * Puts or runs people into four kinds of obstacle and measures how far and how high they are
 * thrown. Add builds an obstacle at Place, with its foot on the ground, and the tests then compare
 * positions with that point. Several tests repeat this at different frame rates, since a blow must
 * not grow or double with the length of a step. Others check where no push may happen, or where it
 * has to end.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Rides;

public class ThrowTest
{
    private static readonly Vector3 Place = new(10, 0, 0);

    /// <summary>
    /// An obstacle that has moved into somebody sets them beside it, here by 0.1 to 0.3 m. Then its blow of 10, 22, 30 or 18 metres
    /// a second carries them an eighth of that far.
    /// </summary>
    [Theory]
    [InlineData("Block", 1.54f, 0, 0.1f)]
    [InlineData("Hammer", 3, 0, 1.2f)]
    [InlineData("Ball", 3.87f, 0, 2.37f)]
    [InlineData("Spinner", 2.4f, -1.75f, 1.74f)]
    public void Each_obstacle_throws_as_far_at_any_frame_rate(string kind, float away, float along, float height)
    {
        // For the block, 10 m/s give 1.25 m, and 0.29 m for being set beside it make 1.54. The
        // hammer's 22 give 2.75 and 0.25 more make 3. The spinner also throws sideways, by 1.75 m.
        foreach (var framesPerSecond in (int[])[30, 60, 120])
        {
            using var room = new TestRoom(() => Add(kind), framesPerSecond: framesPerSecond);
            var mina = room.EnterDesktop();
            // The boxes reach 0.5 m from their centre, so at 0.75 m it is her body that overlaps
            // them and not her middle. The ball needs a start farther out.
            var start = Place + Vector3.UnitX * (kind == "Ball" ? 1.25f : 0.75f);
            mina.Do(() => mina.Player.Transform.Position = start);
            var peak = 0f;
            for (var frame = 0; frame < 3 * framesPerSecond; frame++)
            {
                room.Frames();
                peak = Math.Max(peak, mina.Position.Y);
            }
            Near.Equal(start + new Vector3(away, 0, along), mina.Position);
            Assert.Equal(height, peak, 0.05f);
        }
    }

    [Theory]
    [InlineData("Block", 1.75f)]
    [InlineData("Hammer", 3.2f)]
    [InlineData("Ball", 4.66f)]
    [InlineData("Spinner", 2.66f)]
    public void Who_runs_into_an_obstacle_gets_one_blow_at_any_frame_rate(string kind, float end)
    {
        foreach (var framesPerSecond in (int[])[20, 30, 60, 120])
        {
            using var room = new TestRoom(() => Add(kind), framesPerSecond: framesPerSecond);
            var mina = room.EnterDesktop();
            // She starts 4 m out and faces the obstacle, so that W runs her straight into it. The
            // half second lets the teleport reach her own screen.
            room.Server.Do(() => mina.OnServer.ServerTeleportTo(Place.X + 4, 0, 0, true, -90));
            room.Seconds(0.5f);
            mina.Input.FeedKey(Key.W, true);
            var nearest = float.MaxValue;
            // The loop goes on while she comes nearer or stands still, and ends with the first
            // frame that carries her back. The key is released right then, or she would run in
            // again.
            while (mina.Position.X <= nearest)
            {
                nearest = mina.Position.X;
                room.Frames();
            }
            mina.Input.FeedKey(Key.W, false);
            room.Seconds(3);
            // Where exactly the obstacle catches a runner differs a little. A second blow would add more than a metre.
            Assert.Equal(end, mina.Position.X - Place.X, 0.3f);
        }
    }

    /// <summary>On a slow machine it takes several steps to push them out, and they fly only after those.</summary>
    [Fact]
    public void Who_is_suddenly_deep_in_a_hammer_gets_one_blow()
    {
        using var room = new TestRoom(() => Add("Hammer"), framesPerSecond: 5);
        var mina = room.EnterDesktop();
        mina.Do(() =>
        {
            // Three times its size, the hammer reaches 1.5 m from its centre, and she is put 0.2 m
            // from it.
            mina.Find<AnimatedObstaclePush>().Transform.LocalScale = new Vector3(3);
            mina.Player.Transform.Position = Place + 0.2f * Vector3.UnitX;
        });
        room.Seconds(2);
        // From the face at 1.5 m, one blow of 22 / 8 = 2.75 m leads to 4.25 m. A second one would
        // take her to 7 m.
        Assert.InRange(mina.Position.X - Place.X, 3, 5);
    }

    [Theory]
    [InlineData("Block")]
    [InlineData("Hammer")]
    [InlineData("Ball")]
    [InlineData("Spinner")]
    public void A_script_can_make_obstacles_stronger(string kind)
    {
        using var room = new TestRoom(() => Add(kind));
        var mina = room.EnterDesktop();
        mina.Do(() =>
        {
            // The forces are set before she is moved, because the blow falls as soon as she
            // touches the obstacle. By the rule of an eighth, 80 gives 10 m, to which her start at
            // 0.75 m is added.
            foreach (var block in Search.All<ObstacleKnockback>()) (block.knockbackForce, block.upwardForce) = (80, 20);
            foreach (var hammer in Search.All<AnimatedObstaclePush>()) (hammer.pushForce, hammer.upwardForce) = (80, 20);
            foreach (var ball in Search.All<BallObstacle>()) (ball.pushForce, ball.upwardForce) = (80, 20);
            foreach (var spinner in Search.All<RotatingKnockbackPlatform>()) (spinner.radialForce, spinner.upwardForce) = (80, 20);
            mina.Player.Transform.Position = Place + Vector3.UnitX * 0.75f;
        });
        var peak = 0f;
        for (var frame = 0; frame < 240; frame++)
        {
            room.Frames();
            peak = Math.Max(peak, mina.Position.Y);
        }
        Assert.InRange(mina.Position.X - Place.X, 9, 12);
        Assert.InRange(peak, 4.5f, 5.2f);
    }

    [Theory]
    [InlineData(0)]
    [InlineData(45)]
    [InlineData(90)]
    public void A_bar_pushes_whom_it_touches_from_end_to_end_and_nobody_else(float heading)
    {
        using var room = new TestRoom(() =>
        {
            var bar = Fair.AddBox("Bar", Place + Vector3.UnitY / 2, new Vector3(0.3f, 0.3f, 6));
            bar.Transform.Angles = new Vector3(0, heading, 0);
            bar.Add<ObstacleKnockback>();
        });
        var mina = room.EnterDesktop();
        foreach (var (x, z, isPushed) in ((float, float, bool)[])[(0.35f, 2.8f, true), (1, 0, false), (1, 2, false), (0, 3.6f, false)])
        {
            // The places turn with the bar, which reaches 0.15 m to its sides and 3 m to its ends.
            // At 45 degrees a box along the world's axes would reach 2.23 m both ways and wrongly
            // take in the place (1, 2), which turns to about (2.12, 0.71).
            var place = Place + Vector3.Transform(new Vector3(x, 0, z), Rotation.FromAngles(0, heading, 0));
            mina.Put(place);
            Assert.Equal(isPushed, Vector3.Distance(place, mina.Position) > 0.5f);
        }
    }

    [Fact]
    public void A_post_pushes_that_is_tiny_in_its_model_and_large_in_the_room()
    {
        using var room = new TestRoom(() =>
        {
            var post = Fair.AddBox("Post", Place + Vector3.UnitY / 2, new Vector3(0.004f, 0.01f, 0.004f));
            post.Transform.LocalScale = new Vector3(100);
            post.Add<ObstacleKnockback>();
        });
        var mina = room.EnterDesktop();
        // In the room the post is 0.4 m wide, so its face is 0.2 m from her. Reckoned by the size
        // in its model she would be out of reach.
        mina.Put(Place + Vector3.UnitX * 0.4f);
        Assert.True(mina.Position.X > Place.X + 1);
    }

    [Theory]
    [InlineData("Block")]
    [InlineData("Hammer")]
    [InlineData("Ball")]
    [InlineData("Spinner")]
    public void What_is_switched_off_pushes_nobody(string kind)
    {
        using var room = new TestRoom(() => Add(kind));
        var mina = room.EnterDesktop();
        // The script of the obstacle stays enabled. The collider alone decides whether it pushes,
        // and it must be off before she arrives, 0.1 m from the face of a box.
        mina.Do(() => mina.Find<Collider>(kind).Enabled = false);
        var place = Place + Vector3.UnitX * 0.6f;
        mina.Put(place);
        Near.Equal(place, mina.Position);
    }

    [Fact]
    public void Nobody_is_pushed_through_a_wall()
    {
        using var room = new TestRoom(() =>
        {
            Fair.AddBox("Block", Place + Vector3.UnitY, new Vector3(1, 2, 1)).Add<ObstacleKnockback>();
            Fair.AddBox("Wall", Place + new Vector3(1.3f, 1, 0), new Vector3(0.1f, 2, 4));
        });
        var mina = room.EnterDesktop();
        mina.Put(Place + new Vector3(0.85f, 0, 0));
        // The gap between block and wall runs from 10.5 to 11.25. From 10.85 a free throw of 1.25
        // m would end behind the wall.
        Assert.InRange(mina.Position.X, 10.5f, 11.25f);
    }

    private static void Add(string kind)
    {
        if (kind == "Ball")
        {
            // The ball gets no collider here, yet a test finds one on it, so it comes with these
            // components.
            var ball = new SceneObject(kind);
            ball.Transform.Position = Place + Vector3.UnitY;
            ball.Add<MeshRenderer>(shown => shown.Mesh = SimpleMesh.Sphere(1));
            ball.Add<BallObstacle>();
            return;
        }
        var size = new Vector3(1, 2, 1);
        var box = Fair.AddBox(kind, Place + Vector3.UnitY, size);
        box.Add<MeshRenderer>(shown => shown.Mesh = SimpleMesh.Box(size));
        if (kind == "Block") box.Add<ObstacleKnockback>();
        else if (kind == "Hammer") box.Add<AnimatedObstaclePush>();
        else
        {
            // A bar that turned would throw in a direction that depends on the moment.
            box.Add<RotationScript>(script => script.rotationSpeed = 0);
            box.Add<RotatingKnockbackPlatform>();
        }
    }
}

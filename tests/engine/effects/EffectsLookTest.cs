/*
 * Checks lines, trails and particles by single pixels of the pictures they give. Each test sets up
 * one effect in a Studio, shoots, and compares pixels worked out from metres: x is 80 + 16 times
 * the metres to the right, y is 45 - 16 times the metres up. Shooting also moves time on, which is
 * how the trail and the spark fade.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Effects;

/// <summary>Drawn in the studio: each metre is 16 pixels, and (80, 45) is the middle.</summary>
public sealed class EffectsLookTest
{
    private static readonly Color Red = new(0.8f, 0.2f, 0.1f), Blue = new(0.1f, 0.3f, 0.9f);

    [Fact]
    public void A_line_has_its_width_and_colours_and_turns_to_the_camera()
    {
        using var studio = new Studio();
        var line = new SceneObject("Line").Add<LineRenderer>();
        line.SetPoints(new Vector3(-3, 0, 5), new Vector3(3, 0, 9));
        line.SetWidth(1, 2);
        line.SetColors(Red, Blue);
        var picture = studio.Shoot("line");
        // Half of the width 1 is 8 pixels, so the line's upper edge is at y = 37: 38 is inside, 35
        // outside.
        Studio.Same(Red, picture, 33, 45, 0.08f);
        Studio.Same(Red, picture, 33, 38, 0.08f);
        Studio.Same(Color.Black, picture, 33, 35);
        // Here the width is almost 2, which puts the edge near y = 29. The line ends at x = 128,
        // so 130 is black.
        Studio.Same(Blue, picture, 126, 31, 0.08f);
        Studio.Same(Color.Black, picture, 126, 28);
        Studio.Same(Color.Black, picture, 130, 45);

        (line.InWorld, line.Transform.Position) = (false, new Vector3(0, 2, 0));
        // Moving up 2 metres shifts the line from y = 45 to 13. The round cap has a radius of 1
        // metre around x = 128: 138 is in it, but 143, 0 is 1.24 metres away, where only a square
        // cap would reach.
        line.CapPoints = 4;
        picture = studio.Shoot("line that goes with its object");
        Studio.Same(Red, picture, 33, 13, 0.08f);
        Studio.Same(Blue, picture, 138, 13, 0.08f);
        Studio.Same(Color.Black, picture, 143, 0);
    }

    [Fact]
    public void A_long_line_is_coarse_from_afar_and_gets_its_wiggles_back_from_near()
    {
        using var studio = new Studio();
        var line = new SceneObject("Line").Add<LineRenderer>();
        // Two cosine waves: y is 0.5 at x = 0, -0.5 at x = -1 and 1, and 0 at x = 0.5, hence the
        // pixels below.
        line.Points = [.. Enumerable.Range(-200, 401).Select(i => new Vector3(i / 100f, MathF.Cos(i * MathF.PI / 100) / 2, 5))];
        line.SetWidth(0.3f, 0.3f);
        studio.Camera.Orthographic = false;
        studio.Camera.Transform.Position = new Vector3(0, 0, -200);
        studio.Shoot();
        var fromAfar = line.DrawnMesh!.IndicesInUse;

        studio.Camera.Transform.Position = default;
        var picture = studio.Shoot("long line");
        foreach (var (x, y) in new[] { (80, 37), (64, 53), (96, 53), (88, 45) }) Studio.Same(Color.White, picture, x, y, 0.1f);
        Studio.Same(Color.Black, picture, 80, 53);
        // Coming near must add indices, yet no more than 240; all 400 stretches at six each would
        // take 2,400.
        Assert.InRange(line.DrawnMesh.IndicesInUse!.Value, fromAfar!.Value + 1, 40 * 6);
    }

    [Fact]
    public void A_closed_line_keeps_its_width_around_corners()
    {
        using var studio = new Studio();
        var frame = new SceneObject("Frame").Add<LineRenderer>();
        frame.SetPoints(new Vector3(-2, -2, 5), new Vector3(-2, 2, 5), new Vector3(2, 2, 5), new Vector3(2, -2, 5));
        frame.SetWidth(0.5f, 0.5f);
        // Joins the last point to the first; the pixel 80, 77 lies on that side.
        frame.Closed = true;
        var picture = studio.Shoot("frame");
        foreach (var (x, y) in new[] { (48, 45), (112, 45), (80, 13), (80, 77), (46, 11), (114, 79), (46, 79), (114, 11) })
            Studio.Same(Color.White, picture, x, y);
        Studio.Same(Color.Black, picture, 80, 45);

        frame.CornerPoints = 4;
        picture = studio.Shoot("frame with round corners");
        // A sharp corner reaches out to here, 4 pixels both ways. That is 5.7 pixels from the
        // corner point, beyond the round one's radius of 4.
        Studio.Same(Color.Black, picture, 44, 9);
        Studio.Same(Color.White, picture, 46, 45);
    }

    [Fact]
    public void A_trail_follows_its_object_and_fades()
    {
        using var studio = new Studio();
        var ball = new SceneObject("Ball");
        var trail = ball.Add<TrailRenderer>();
        trail.Seconds = 0.4f;
        trail.StartWidth = 1;
        trail.EndWidth = 1;
        trail.Colors = Gradient.Between(Red, Red);
        // The ball ends at x = 4. It passed pixel 80 16 steps earlier and pixel 50 more than 23
        // steps earlier; the trail's 0.4 seconds run out between the two.
        for (var x = -4f; x <= 4; x += 0.25f)
        {
            ball.Transform.Position = new Vector3(x, 0, 5);
            studio.Shoot();
        }
        var picture = studio.Shoot("trail");
        Studio.Same(Red, picture, 140, 45);
        Studio.Same(Red, picture, 80, 45);
        Studio.Same(Color.Black, picture, 50, 45);
        trail.Clear();
        Studio.Same(Color.Black, studio.Shoot(), 80, 45);
    }

    [Fact]
    public void Particles_face_the_camera_in_their_colours_of_life()
    {
        using var studio = new Studio();
        // Seen from the side, a particle lying flat in the plane of x and y would show only its
        // edge.
        studio.Camera.Transform.Position = new Vector3(5, 0, 5);
        studio.Camera.Transform.LookAt(new Vector3(0, 0, 5));
        var spark = new SceneObject("Spark").Add<ParticleSystem>(system =>
        {
            system.Burst = 1;
            system.PerSecond = 0;
            system.Radius = 0;
            system.Speed = 0;
            system.Size = 4;
            system.Lifetime = 2;
            (system.Color, system.ColorOverLife) = (Red, Gradient.Between(Color.White, Color.White.WithAlpha(0)));
        });
        spark.Transform.Position = new Vector3(0, 0, 5);
        studio.Shoot();
        Studio.Same(Red, studio.Shoot("spark"), 80, 45, 0.08f);
        for (var i = 0; i < 50; i++) studio.Shoot();
        // The colour over life multiplies Red, so halfway its 0.8 has sunk to about 0.4 on black.
        Assert.InRange(studio.Shoot("half faded spark").ColorAt(80, 45).R, 0.3f, 0.6f);
    }
}

/*
 * Renders small scenes and checks the pixels, draw statistics, log errors or memory that result. A
 * test opens a Studio, adds meshes with materials, and calls Shoot, which draws a frame and
 * returns it as a picture. With the studio's orthographic camera, one metre takes 16 pixels and
 * the origin lies at pixel (80, 45), so x = 1 lands on column 96; rows count downwards. Settings
 * and statistics are reached through the shared Screen.Current, so statistics must be read after
 * the Shoot they belong to and before the next one.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public class DrawingTest
{
    private static readonly Color Red = new(0.8f, 0.2f, 0.1f), Green = new(0.1f, 0.7f, 0.3f), Blue = new(0.1f, 0.2f, 0.9f);

    [Fact]
    public void A_face_keeps_more_of_its_triangles_at_a_distance_than_a_plain_ball()
    {
        var (plain, face) = (TrianglesOfFarBall(hasShapes: false), TrianglesOfFarBall(hasShapes: true));
        Assert.True(face >= plain * 2, $"{face} triangles for the face, {plain} for the ball");

        static int TrianglesOfFarBall(bool hasShapes)
        {
            using var studio = new Studio();
            var ball = SimpleMesh.Sphere(0.1f, segments: 64);
            var mesh = new Mesh { Positions = ball.Positions, Normals = ball.Normals, Triangles = ball.Triangles };
            // The offsets are all zero, so both balls have the same form and only the presence of
            // a blend shape can change the triangle count.
            if (hasShapes) mesh.BlendShapes = [new BlendShape("mouthOpen", new Vector3[ball.Positions.Length])];
            studio.Camera.Orthographic = false;
            studio.Add(mesh, Studio.Plain(Color.White), new Vector3(0, 0, 3));
            // Coarser shapes are made on another thread; until they are there, all of it is drawn.
            var patience = System.Diagnostics.Stopwatch.StartNew();
            // Shoots until the count falls below that of the full mesh, and returns this first
            // lower count. The time limit turns a simplifier that never delivers into a failure
            // instead of an endless loop.
            do
            {
                Assert.True(patience.Elapsed.TotalMinutes < 1, "It never got coarser.");
                studio.Shoot();
            }
            while (Drawn() >= ball.Triangles[0].Length / 3);
            return Drawn();
        }

        static int Drawn() => Engine.Screen.Current.Statistics.Triangles;
    }

    [Fact]
    public void A_mesh_that_is_still_empty_hides_nothing_else()
    {
        using var studio = new Studio();
        studio.Add(new Mesh(), Studio.Plain(Green), new Vector3(0, 0, 5));
        var box = studio.Add(SimpleMesh.Box(), Studio.Plain(Red), new Vector3(1, 0, 5));
        // Meshes that stay as they are get coarser shapes after a while.
        for (var frame = 0; frame < 40; frame++) studio.Shoot();
        // Moving the box only now, after the quiet frames, makes it prove that it is still drawn
        // in its new place, at column 80 - 16 = 64.
        box.Transform.Position = new Vector3(-1, 0, 5);
        Studio.Same(Red, studio.Shoot(), 64, 45);
    }

    [Fact]
    public void An_unlit_thing_shows_its_own_colour_where_it_stands()
    {
        using var studio = new Studio();
        studio.Add(SimpleMesh.Box(), Studio.Plain(Red), new Vector3(1, 0, 5));
        var picture = studio.Shoot();
        Studio.Same(Red, picture, 96, 45);
        Studio.Same(Color.Black, picture, 80, 45);
        // Row 30 is 15 pixels, almost a metre, above the middle, so the box must end before it, as
        // it must before column 80 at its side.
        Studio.Same(Color.Black, picture, 96, 30);
    }

    [Fact]
    public void Each_camera_sees_its_layers_and_the_higher_order_lies_on_top()
    {
        using var studio = new Studio();
        studio.Add(SimpleMesh.Box(), Studio.Plain(Red), new Vector3(-1, 0, 5)).SceneObject.Layer = 8;
        studio.Add(SimpleMesh.Box(), Studio.Plain(Green), new Vector3(1, 0, 5)).SceneObject.Layer = 9;
        // The mask has one bit for each layer, so 1 << 9 admits the green box alone, and the red
        // one on layer 8 leaves black.
        studio.Camera.LayerMask = 1 << 9;
        Studio.Same(Color.Black, studio.Shoot(), 64, 45);

        var second = new SceneObject("Second").Add<Camera>();
        second.Orthographic = true;
        // Half of 90 rows at 16 pixels a metre, which matches the studio's camera, so that both
        // boxes land where one camera would put them.
        second.OrthographicHalfHeight = 90 / 32f;
        second.Order = 1;
        second.LayerMask = 1 << 8;
        // Keep leaves the first camera's picture standing; clearing here would wipe out the green
        // box.
        second.Background = CameraBackground.Keep;
        var both = studio.Shoot();
        Studio.Same(Red, both, 64, 45);
        Studio.Same(Green, both, 96, 45);
    }

    [Fact]
    public void See_through_things_cover_each_other_by_distance_unless_an_order_is_given()
    {
        using var studio = new Studio();
        Material Glass(Color color) => new Material(Shaders.Sprite).SetColor(Material.MainColor, color.WithAlpha(0.5f));
        var near = studio.Add(SimpleMesh.Wall(2, 2), Glass(Red), new Vector3(0, 0, 4));
        var far = studio.Add(SimpleMesh.Wall(2, 2), Glass(Blue), new Vector3(0, 0, 6));
        studio.Add(SimpleMesh.Wall(4, 4), Studio.Plain(Green), new Vector3(0, 0, 8));
        // Blending depends on the order: the far blue pane goes over green first, then the near
        // red one over that result. The expected colour nests the two Lerp calls in the same
        // order.
        Studio.Same(Color.Lerp(Color.Lerp(Green, Blue, 0.5f), Red, 0.5f), studio.Shoot(), 80, 45);

        (near.SortingOrder, far.SortingOrder) = (0, 1);
        // The higher sorting order makes the far pane come last, against its distance, so red and
        // blue swap places in the blend.
        Studio.Same(Color.Lerp(Color.Lerp(Green, Red, 0.5f), Blue, 0.5f), studio.Shoot(), 80, 45);
    }

    [Fact]
    public void Something_always_on_top_shows_through_a_wall()
    {
        using var studio = new Studio();
        studio.Add(SimpleMesh.Wall(4, 4), Studio.Plain(Green), new Vector3(0, 0, 3));
        studio.Add(SimpleMesh.Wall(1, 1), new Material("Custom/AlwaysOnTop").SetColor(Material.MainColor, Red), new Vector3(0, 0, 6));
        Studio.Same(Red, studio.Shoot(), 80, 45);
    }

    [Fact]
    public void Only_front_faces_are_drawn_also_when_a_thing_is_mirrored()
    {
        using var studio = new Studio();
        var wall = studio.Add(SimpleMesh.Wall(2, 2), Studio.Plain(Red), new Vector3(0, 0, 5));
        Studio.Same(Red, studio.Shoot(), 80, 45);
        // A negative scale on one axis reverses the winding of the triangles, so culling has to
        // allow for it or the wall would vanish here.
        wall.Transform.LocalScale = new Vector3(-1, 1, 1);
        Studio.Same(Red, studio.Shoot(), 80, 45);
        // The half turn shows the back of the wall while it is still mirrored, which proves that
        // culling was adjusted and not just switched off.
        wall.Transform.LocalAngles = new Vector3(0, 180, 0);
        Studio.Same(Color.Black, studio.Shoot(), 80, 45);
    }

    [Fact]
    public void A_picture_stands_upright_and_a_changed_part_of_it_is_shown()
    {
        using var studio = new Studio();
        var picture = new Picture(2, 2, [255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255, 255, 255, 255])
        {
            Filter = TextureFilter.Sharp,
        };
        studio.Add(SimpleMesh.Wall(2, 2), new Material(Shaders.Unlit).SetTexture(Material.MainTexture, picture), new Vector3(0, 0, 5));
        var shown = studio.Shoot();
        // The wall covers columns 64 to 96 and rows 29 to 61, so each picture pixel fills 16 by 16
        // screen pixels and these points are the middles of their quarters. The first row of pixel
        // data belongs at the top.
        Studio.Same(new Color(1, 0, 0), shown, 72, 37);
        Studio.Same(new Color(0, 1, 0), shown, 88, 37);
        Studio.Same(new Color(0, 0, 1), shown, 72, 53);

        // The first pixel is cleared but lies outside the marked area, so it must still show red.
        // Byte 8 is the red channel of the third pixel, at (0, 1), the only one marked; its blue
        // becomes magenta.
        picture.Pixels.AsSpan(0, 4).Fill(0);
        picture.Pixels[8] = 255;
        picture.MarkChanged(new PixelArea(0, 1, 1, 1));
        shown = studio.Shoot();
        Studio.Same(new Color(1, 0, 0), shown, 72, 37);
        Studio.Same(new Color(1, 0, 1), shown, 72, 53);
    }

    [Fact]
    public void The_colours_of_vertices_show_as_they_are()
    {
        using var studio = new Studio();
        var wall = SimpleMesh.Wall(2, 2);
        // Vertex colours multiply with a white material, so red must come out unchanged, without a
        // second colour conversion.
        wall.Colors = [.. wall.Positions.Select(_ => Red)];
        studio.Add(wall, Studio.Plain(Color.White), new Vector3(0, 0, 5));
        Studio.Same(Red, studio.Shoot(), 80, 45);
    }

    [Fact]
    public void Edges_are_smoothed_without_samples_but_see_through_things_stay_sharp()
    {
        using var studio = new Studio();
        var wall = studio.Add(SimpleMesh.Wall(3, 3), Studio.Plain(Color.White), new Vector3(0, 0, 5));
        // Tilted edges cross the pixel grid and give smoothing something to do; an upright wall
        // would have none of these steps.
        wall.Transform.Angles = new Vector3(0, 0, 20);
        Assert.Equal(0, Greys(studio.Shoot()));

        Engine.Screen.Current.Quality.SmoothsEdges = true;
        Assert.InRange(Greys(studio.Shoot("smooth edges")), 100, 600);

        // Fine lines, as of lettering, in the middle of a page.
        var lines = new Picture(48, 48) { Filter = TextureFilter.Sharp };
        // Works byte by byte: i / 4 is the pixel, its remainder by 48 the column and its quotient
        // the row. Every fourth byte is opaque alpha. White strokes one pixel wide stand five
        // apart and shift left by one column every three rows.
        for (var i = 0; i < lines.Pixels.Length; i++)
            lines.Pixels[i] = (byte)(i % 4 == 3 || (i / 4 % 48 + i / 4 / 48 / 3) % 5 == 0 ? 255 : 0);
        wall.Transform.Angles = default;
        wall.SharedMaterial = new Material(Shaders.Sprite).SetTexture(Material.MainTexture, lines);
        var page = studio.Shoot();
        // The wall of 3 m is 48 pixels wide, so picture and screen match one to one, from column
        // 56 and row 21. Screen row 45 is therefore picture row 24, and any smoothing would blur
        // the strokes.
        for (var x = 60; x < 100; x++) Studio.Same(lines.ColorAt(x - 56, 24), page, x, 45);

        // Counts colour channels that are neither near black nor near white. A grey pixel brings
        // three such values, hence the division; opaque alpha of 255 falls outside the range.
        static int Greys(Picture picture) => picture.Pixels.Count(value => value is > 20 and < 235) / 3;
    }

    [Fact]
    public void Two_cameras_in_one_picture_each_paint_with_their_own_view()
    {
        using var studio = new Studio();
        var (up, down) = (studio.Camera, new SceneObject("Down").Add<Camera>());
        up.Background = CameraBackground.Sky;
        up.Transform.Angles = new Vector3(-90, 0, 0);
        down.Transform.Angles = new Vector3(90, 0, 0);
        (down.Orthographic, down.Enabled) = (true, false);
        // Taken while the second camera is off, so this is the pure colour straight up, to compare
        // with later.
        var zenith = studio.Shoot().ColorAt(40, 45);

        up.Viewport = new Rect(0, 0, 0.5f, 1);
        down.Viewport = new Rect(0.5f, 0, 0.5f, 1);
        down.Enabled = true;
        var both = studio.Shoot();
        Studio.Same(zenith, both, 40, 45);
        // The left half ends at column 80, so column 120 belongs to the camera that looks down. If
        // it were painted with the first camera's view, it would be as blue as the zenith.
        Assert.True(both.ColorAt(120, 45).B < zenith.B - 0.1f, "The second camera sees no ground.");
    }

    [Theory, InlineData(1), InlineData(0.5f)]
    public void A_smoothed_picture_fills_the_window_to_its_corners_at_any_render_scale(float scale)
    {
        using var studio = new Studio();
        (Engine.Screen.Current.Quality.SmoothsEdges, Engine.Screen.Current.Quality.RenderScale) = (true, scale);
        studio.Camera.BackgroundColor = Color.White;
        studio.Add(SimpleMesh.Wall(2, 2), Studio.Plain(Red), new Vector3(0, 0, 5));
        var picture = studio.Shoot();
        Studio.Same(Red, picture, 80, 45);
        // Opposite corners show whether the smoothed picture is stretched over the whole 160 by 90
        // window; a part left unfilled at half scale would not be white.
        Studio.Same(Color.White, picture, 0, 0);
        Studio.Same(Color.White, picture, 159, 89);
    }

    [Fact]
    public void A_headset_draws_as_few_pixels_as_it_is_told()
    {
        using var studio = new Studio(xr: true);
        // The line is 1/16 m wide, one pixel, and its centre is moved by half of that so that it
        // covers column 80 exactly instead of straddling two.
        studio.Add(SimpleMesh.Wall(1 / 16f, 4), Studio.Plain(Color.White), new Vector3(1 / 32f, 0, 5));
        var headset = Headset.Current;
        (headset.EyeTextureScale, headset.ViewportScale) = (0.75f, 0.9f);
        Assert.Equal(1, WidthOfLine());
        headset.EyeTextureScale = 0.25f;
        // On the much coarser grid the line may widen or slip between pixels, so the test asks
        // only that it is no longer one pixel wide.
        Assert.NotEqual(1, WidthOfLine());

        int WidthOfLine()
        {
            var picture = studio.Shoot();
            return Enumerable.Range(0, picture.Width).Count(x => picture.ColorAt(x, 45).R > 0.01f);
        }
    }

    [Fact]
    public void What_was_destroyed_gives_its_memory_on_the_device_back()
    {
        using var studio = new Studio();
        // Lets the studio's own resources reach the device first, so that the count taken next is
        // a steady base.
        studio.Shoot();
        var device = Engine.Screen.Current.Device!;
        var before = device.KeptCount;
        var (mesh, picture) = (SimpleMesh.Box(), new Picture(4, 4));
        var material = Studio.Plain(Red).SetTexture(Material.MainTexture, picture);
        var box = studio.Add(mesh, material, new Vector3(0, 0, 5));
        studio.Shoot();
        // One entry each for the mesh, the picture and the material.
        Assert.Equal(before + 3, device.KeptCount);

        box.SceneObject.Destroy();
        foreach (var asset in new Asset[] { mesh, picture, material }) asset.Destroy();
        // Destroying does not have to free device memory at once; the entries must be gone after
        // 61 more frames.
        for (var frame = 0; frame < 61; frame++) studio.Shoot();
        Assert.Equal(before, device.KeptCount);
    }

    [Fact]
    public void Values_of_one_renderer_leave_the_shared_material_alone()
    {
        using var studio = new Studio();
        var shared = Studio.Plain(Green);
        // Both boxes share one material object, so a value written into it instead of kept with
        // the renderer would turn the second box red too.
        studio.Add(SimpleMesh.Box(), shared, new Vector3(-1, 0, 5)).Overrides = new MaterialValues().SetColor(Material.MainColor, Red);
        studio.Add(SimpleMesh.Box(), shared, new Vector3(1, 0, 5));
        var picture = studio.Shoot();
        Studio.Same(Red, picture, 64, 45);
        Studio.Same(Green, picture, 96, 45);
    }

    [Fact]
    public void What_was_out_of_sight_for_long_comes_back_in_the_colour_of_its_own()
    {
        using var studio = new Studio();
        var shared = Studio.Plain(Blue);
        studio.Add(SimpleMesh.Box(), shared, new Vector3(1, 0, 4));
        var own = studio.Add(SimpleMesh.Box(), shared, new Vector3(-1, 0, 5));
        own.Overrides = new MaterialValues().SetColor(Material.MainColor, Red);
        Studio.Same(Red, studio.Shoot(), 64, 45);

        own.SceneObject.ActiveSelf = false;
        // Steps through 40 seconds of world time with the box inactive, long enough for anything
        // kept for unseen renderers to be dropped. Losing the override would show the shared blue.
        for (var frame = 0; frame < 2000; frame++) studio.World.Step(0.02f);
        own.SceneObject.ActiveSelf = true;
        Studio.Same(Red, studio.Shoot(), 64, 45);
    }

    [Fact]
    public void A_colour_that_changes_in_every_frame_costs_no_memory()
    {
        using var studio = new Studio();
        var renderer = studio.Add(SimpleMesh.Box(), new Material(Shaders.Standard), new Vector3(0, 0, 5));
        var step = 0;
        // The first frame may allocate while things are set up, so it is drawn before measuring.
        studio.Shoot();
        Allocations.AssertNone(() =>
        {
            for (var i = 0; i < 20; i++)
            {
                // The remainder is taken on whole numbers before the division, so red runs 1/7,
                // 2/7 up to 6/7, then 0, and differs from the frame before each time.
                renderer.SharedMaterial!.SetColor(Material.MainColor, new Color(++step % 7 / 7f, 0, 0));
                studio.World.Step(0.02f);
            }
        });
    }

    [Fact]
    public void Things_of_one_mesh_and_material_take_one_call()
    {
        using var studio = new Studio();
        var (mesh, material) = (SimpleMesh.Box(0.2f), Studio.Plain(Red));
        // Ten columns and five rows, half a metre apart: i = 0 stands at (-2.5, -1) and i = 49 at
        // (2, 1), all in view. Whole-number division picks the row.
        for (var i = 0; i < 50; i++) studio.Add(mesh, material, new Vector3(i % 10 * 0.5f - 2.5f, i / 10 * 0.5f - 1, 5));
        studio.Shoot();
        Assert.Equal(new DrawingStatistics(1, 50 * 12, 50), Engine.Screen.Current.Statistics);
    }

    [Fact]
    public void A_camera_draws_into_a_texture_that_others_show()
    {
        using var studio = new Studio();
        // Fifty metres aside, far beyond the 5 m that the studio's camera sees to each side, so
        // red can reach the screen only through the texture.
        studio.Add(SimpleMesh.Box(), Studio.Plain(Red), new Vector3(50, 1, 5));
        var texture = new RenderTexture(64, 64) { AntiAliasing = 4 };
        var other = new SceneObject("Other").Add<Camera>();
        other.Transform.Position = new Vector3(50, 0, 0);
        (other.Orthographic, other.OrthographicHalfHeight, other.Target) = (true, 2, texture);
        (other.Background, other.BackgroundColor) = (CameraBackground.Color, Blue);
        studio.Add(SimpleMesh.Wall(4, 4), new Material(Shaders.Unlit).SetTexture(Material.MainTexture, texture), new Vector3(0, 0, 5));

        var shown = studio.Shoot();
        // The texture shows 4 m on 64 pixels, so the box, 1 m up, is centred on row 16. The wall
        // that shows it begins at screen row 13, which gives row 29.
        Studio.Same(Red, shown, 80, 29);
        Studio.Same(Blue, shown, 80, 61);
        var read = texture.Read()!;
        Studio.Same(Red, read, 32, 16);
        Studio.Same(Blue, read, 32, 48);

        other.Enabled = false;
        texture.Fill(Green);
        studio.Shoot();
        Studio.Same(Green, texture.Read()!, 32, 16);
        // A disabled camera is skipped by the ordinary frame, which left the green fill alone, but
        // still draws when called directly.
        other.Draw();
        Studio.Same(Red, texture.Read()!, 32, 16);
    }

    [Fact]
    public void Behind_an_opaque_page_no_camera_draws_and_an_unchanged_page_is_not_drawn_again()
    {
        using var studio = new Studio();
        var box = studio.Add(SimpleMesh.Box(), Studio.Plain(Red), new Vector3(0, 0, 5));
        var page = new SceneObject("Page").Add<Canvas>().SceneObject.Add<Image>(image => image.Color = Green);
        Studio.Same(Green, studio.Shoot(), 80, 45);
        Assert.False(box.IsVisible);

        Studio.Same(Green, studio.Shoot(), 80, 45);
        // Nothing changed since the last shot, so the same green must appear without a single draw
        // call.
        Assert.Equal(0, Engine.Screen.Current.Statistics.DrawCalls);

        page.Color = Blue;
        Studio.Same(Blue, studio.Shoot(), 80, 45);
        Assert.Equal(1, Engine.Screen.Current.Statistics.DrawCalls);

        page.Color = Blue.WithAlpha(0.5f);
        // A half clear page no longer hides what lies behind, so the cameras must draw again and
        // the box shows through.
        Studio.Same(Color.Lerp(Red, Blue, 0.5f), studio.Shoot(), 80, 45);
    }

    [Fact]
    public void Broken_things_are_named_in_the_log_and_seen()
    {
        using var studio = new Studio();
        studio.Add(SimpleMesh.Box(), new Material("No/Such") { Name = "Lost" }, new Vector3(0, 0, 5));
        var torn = SimpleMesh.Box();
        torn.Triangles = [[0, 1, 999]];
        studio.Add(torn, Studio.Plain(Red), new Vector3(2, 0, 5));
        // The errors are announced after the things are added but before Shoot, since drawing is
        // what reports them. The box has 24 vertices, four for each of six faces, so index 999 is
        // out of range.
        studio.ExpectError("No/Such");
        studio.ExpectError("vertex 999 of 24");
        var seen = studio.Shoot().ColorAt(80, 45);
        Assert.True(seen.R > seen.G * 1.5f, $"The error material shows as {seen}.");
    }
}

/*
 * Renders canvases that stand in a 3D scene and checks pixels of the shot. Each test builds a
 * Studio, puts a canvas in CanvasMode.World before its camera, scales it down from units of the
 * page to units of the world, and calls Shoot. Plain colours tell page, film, wall and background
 * apart, so one pixel is enough to say which of them is in front.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interface;

public class CanvasInWorldTest
{
    [Fact]
    public void A_canvas_in_the_world_shows_its_page_and_a_film_behind_it()
    {
        using var studio = new Studio(640, 360);
        studio.Camera.Orthographic = false;
        var film = new RenderTexture(64, 64);
        var filming = new SceneObject("Filming").Add<Camera>(camera =>
        {
            camera.Background = CameraBackground.Color;
            camera.BackgroundColor = new Color(1, 0, 0);
            camera.Target = film;
        });
        // Far above the board, so that this camera films nothing but its own red background.
        filming.Transform.Position = new Vector3(0, 100, 0);

        var board = new SceneObject("Board").Add<Canvas>(canvas => canvas.Mode = CanvasMode.World);
        board.Transform.Position = new Vector3(0, 0, 3);
        // The 400 by 300 units of the page become 4 by 3 in the world.
        board.Transform.LocalScale = new Vector3(0.01f);
        var rect = (RectTransform)board.Transform;
        rect.SizeDelta = new Vector2(400, 300);
        board.SceneObject.Add<Image>(image => (image.Color, image.Corners) = (new Color(0, 0, 1), Theme.PanelCorners));
        var screen = new SceneObject("Film", rect).Add<TextureImage>();
        (screen.Texture, screen.Rect.AnchoredPosition) = (film, new Vector2(0, 50));
        var label = new SceneObject("Title", rect).Add<Label>();
        label.Text = "تابلوی اعلان Kovra";
        label.Size = 32;
        label.Align = TextAlign.Center;
        label.Rect.AnchoredPosition = new Vector2(0, -80);
        label.Rect.SizeDelta = new Vector2(380, 60);

        studio.Shoot();
        var picture = studio.Shoot("canvas in the world");
        // Rows count from the top, so 180 - 52 lies above the middle, in the film that sits 50
        // units up. Column 200 is on the board, to the left of the film.
        Assert.True(picture.ColorAt(320, 180 - 52) is { R: > 0.95f, B: < 0.05f }, $"The film is {picture.ColorAt(320, 128)}.");
        Assert.True(picture.ColorAt(200, 180) is { R: < 0.05f, B: > 0.95f }, $"The board is {picture.ColorAt(200, 180)}.");
    }

    [Fact]
    public void Nothing_behind_a_page_shines_through_between_it_and_its_film()
    {
        using var studio = new Studio();
        studio.Camera.Orthographic = false;
        // Neither the page nor the film has any green, so green in the shot can only come from
        // behind them.
        studio.Camera.BackgroundColor = new Color(0, 1, 0);
        var board = new SceneObject("Board").Add<Canvas>(canvas => canvas.Mode = CanvasMode.World);
        board.Transform.LocalScale = new Vector3(0.03f);
        ((RectTransform)board.Transform).SizeDelta = new Vector2(100, 80);
        board.SceneObject.Add<Image>().Color = new Color(0, 0, 1);
        var film = new SceneObject("Film", board.Transform).Add<TextureImage>();
        (film.Texture, film.Rect.SizeDelta) = (new Picture(8, 8) { IsLive = true }, new Vector2(60, 40));

        // Wherever its edges fall among the pixels.
        for (var step = 0; step < 8; step++)
        {
            board.Transform.Position = new Vector3(0.005f * step, 0.005f * step, 3);
            studio.Shoot();
            var picture = studio.Shoot();
            // These 60 by 50 pixels lie around the middle of the shot, at (80, 45). The board
            // moves by 0.005 at a time, up to 0.035, so its edges meet the pixels differently in
            // each round.
            for (var x = 50; x < 110; x++)
                for (var y = 20; y < 70; y++)
                    Assert.True(picture.ColorAt(x, y).G < 0.02f, $"At ({x}, {y}) there is {picture.ColorAt(x, y)}.");
        }
    }

    [Theory]
    [InlineData(0, false)]
    [InlineData(0.15f, true)]
    public void A_page_that_counts_as_nearer_is_whole_though_a_wall_lies_just_before_it(float nearer, bool isWhole)
    {
        using var studio = new Studio();
        studio.Camera.Orthographic = false;
        // The variable name holds the colour of the page and wall that of the box; the pixel in
        // the middle tells which of them won.
        var (name, wall) = (new Color(1, 0, 0), new Color(0, 0, 1));
        var tag = new SceneObject("Tag").Add<Canvas>(canvas => (canvas.Mode, canvas.Nearer) = (CanvasMode.World, nearer));
        tag.Transform.Position = new Vector3(0, 0, 3);
        tag.Transform.LocalScale = new Vector3(0.01f);
        ((RectTransform)tag.Transform).SizeDelta = new Vector2(100, 100);
        tag.SceneObject.Add<Image>().Color = name;
        var near = new SceneObject("Wall").Add<MeshRenderer>();
        (near.Mesh, near.SharedMaterial) = (SimpleMesh.Box(0.5f), new Material(Shaders.Unlit).SetColor(Material.MainColor, wall));
        // The box is centred 0.05 before the page, which stands at 3. With nearer at 0 it hides
        // the page; with 0.15 the page has to win although it is farther away.
        near.Transform.Position = new Vector3(0, 0, 2.95f);
        Studio.Same(isWhole ? name : wall, studio.Shoot(), 80, 45);
    }

    [Fact]
    public void A_copy_shows_its_own_page_and_not_that_of_the_original()
    {
        using var studio = new Studio();
        var red = new Color(1, 0, 0);
        var sign = new SceneObject("Sign").Add<Canvas>(canvas => canvas.Mode = CanvasMode.World);
        sign.Transform.Position = new Vector3(-1, 0, 3);
        sign.Transform.LocalScale = new Vector3(0.01f);
        ((RectTransform)sign.Transform).SizeDelta = new Vector2(100, 100);
        sign.SceneObject.Add<Image>().Color = red;
        // The sign is drawn once before it is copied, so that there is a finished picture which
        // the copy could wrongly show as its own.
        Studio.Same(red, studio.Shoot(), 64, 45);

        sign.SceneObject.Copy(new Vector3(1, 0, 3), Quaternion.Identity).Find<Image>()!.Color = Color.Clear;
        var picture = studio.Shoot();
        // One unit is 16 pixels here and the middle is column 80: the sign at -1 lies at 64, the
        // copy at 1 lies at 96. There the cleared image has to let the black background through.
        Studio.Same(red, picture, 64, 45);
        Studio.Same(Color.Black, picture, 96, 45);
    }
}

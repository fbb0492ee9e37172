using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>
/// A world that is drawn without a screen. Its camera stands at the origin, looks along z and sees everything in
/// parallel, 10 metres across: each metre is 16 pixels, and (80, 45) is the middle.
/// </summary>
internal sealed class Studio : IDisposable
{
    private readonly LogWatcher _log = new();

    public Studio(int width = 160, int height = 90, bool xr = false)
    {
        World = new World(new LaunchSettings { Display = DisplayKind.Offscreen, WindowSize = new PixelSize(width, height), Xr = xr })
        {
            Random = new Random(1),
        };
        Window = Window.Open(World, out var trouble) ?? throw new InvalidOperationException(trouble);
        // What is measured in the background would come at an uncertain moment.
        (Engine.Screen.Current.Quality.AntiAliasing, Engine.Screen.Current.Quality.RoomLight) = (0, false);
        Engine.Screen.Current.Quality.SmoothsEdges = false;
        Camera = new SceneObject("Camera").Add<Camera>();
        (Camera.Orthographic, Camera.OrthographicHalfHeight) = (true, height / 32f);
        (Camera.Background, Camera.BackgroundColor) = (CameraBackground.Color, Color.Black);
    }

    public World World { get; }
    public Window Window { get; }
    public Camera Camera { get; }

    public void ExpectError(string part) => _log.ExpectError(part);

    /// <summary>Draws a frame and gives back what is on the screen.</summary>
    public Picture Shoot(string? keepAs = null)
    {
        Window.TakeInput();
        World.Step(0.02f);
        var picture = Engine.Screen.Current.Capture()!;
        Window.Show();
        if (keepAs != null) Pictures.Save(picture, keepAs);
        return picture;
    }

    public MeshRenderer Add(Mesh mesh, Material material, Vector3 place)
    {
        var thing = new SceneObject(mesh.Name);
        thing.Transform.Position = place;
        var renderer = thing.Add<MeshRenderer>();
        (renderer.Mesh, renderer.SharedMaterial) = (mesh, material);
        return renderer;
    }

    public static Material Plain(Color color) => new Material(Shaders.Unlit).SetColor(Material.MainColor, color);

    public static void Same(Color expected, Picture picture, int x, int y, float tolerance = 0.015f)
    {
        var found = picture.ColorAt(x, y);
        var apart = Vector4.Abs(found.ToVector() - expected.ToVector());
        Assert.True(MathF.Max(apart.X, MathF.Max(apart.Y, apart.Z)) <= tolerance, $"At ({x}, {y}) there is {found}, not {expected}.");
    }

    public void Dispose()
    {
        World.Dispose();
        _log.Dispose();
    }
}

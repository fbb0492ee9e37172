using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>A world that is drawn without a screen, with a camera at the origin that looks along z.</summary>
internal sealed class Studio : IDisposable
{
    private readonly List<string> _errors = [];

    public Studio(int width = 160, int height = 90)
    {
        World = new World(new LaunchSettings { Display = DisplayKind.Offscreen, WindowSize = new PixelSize(width, height) });
        Log.Written += Note;
        Window = Window.Open(World, out var trouble) ?? throw new InvalidOperationException(trouble);
        Camera = new SceneObject("Camera").Add<Camera>(camera => (camera.Background, camera.BackgroundColor) = (CameraBackground.Color, Color.Black));
    }

    public World World { get; }
    public Window Window { get; }
    public Camera Camera { get; }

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

    public void Dispose()
    {
        World.Dispose();
        Log.Written -= Note;
        Assert.Empty(_errors);
    }

    private void Note(LogLevel level, string text)
    {
        if (level == LogLevel.Error) _errors.Add(text);
    }
}

using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// The window as the program wants it. Plain data that exists without a window too; an open window follows it once a
/// frame and reports back what the user changed. How fast frames come is up to <see cref="World.MainLoop"/>.
/// </summary>
public sealed class Screen
{
    private readonly World _world;

    private Screen(World world) => _world = world;

    public static Screen Current => Of(World.Current);

    public string Title { get; set; } = "Kovra";

    /// <summary>Pixels.</summary>
    public int Width => (int)_world.Input.WindowSize.X;
    public int Height => (int)_world.Input.WindowSize.Y;

    /// <summary>The whole display that the window stands on; nothing without a window.</summary>
    public Vector2 DisplaySize { get; internal set; }

    public bool FullScreen { get; set; }

    /// <summary>Frames wait for the display.</summary>
    public bool VSync { get; set; } = true;

    /// <summary>Held in place, so that the mouse can turn a head without end. Movement is still told.</summary>
    public bool CursorLocked { get; set; }
    public bool CursorVisible { get; set; } = true;

    /// <summary>The window has yet to do what <see cref="CenterCursor"/> asked for.</summary>
    internal bool IsCursorToCenter { get; set; }

    public DrawingQuality Quality { get; } = new();

    public DrawingStatistics Statistics { get; internal set; }

    /// <summary>The GPU has nothing under way in the background: no room's light, no LOD, no shader warm-up.</summary>
    public bool IsSettled => Device?.IsSettled ?? true;

    /// <summary>A scene has just come in. The window keeps its last picture for a few frames, until the GPU is ready for it.</summary>
    public bool IsPreparing => Device?.IsPreparing ?? false;

    /// <summary>
    /// Something like this will be drawn soon. While a page covers the screen and the user does nothing, the GPU gets
    /// ready for it, so that its first sight does not stall a frame.
    /// </summary>
    public void Rehearse(Mesh mesh, Material material, bool receivesShadows = true) => Device?.Rehearse(mesh, material, receivesShadows);

    /// <summary>
    /// For a model that arrives in a running scene: keep it inactive until this is done. Its meshes, textures and shaders then
    /// reach the GPU over several frames, not all in the first one that shows it.
    /// </summary>
    public Task WarmUp(SceneObject thing) => Device?.WarmUp(thing) ?? Task.CompletedTask;

    public void Resize(int width, int height) =>
        _world.Input.FeedWindowSize(new Vector2(Math.Clamp(width, 1, Picture.LongestSide), Math.Clamp(height, 1, Picture.LongestSide)));

    /// <summary>A locked cursor will stand in the middle once it is free, and not where it was locked.</summary>
    public void CenterCursor()
    {
        if (!CursorLocked) return;
        IsCursorToCenter = true;
        _world.Input.FeedMouse(_world.Input.WindowSize / 2, default);
    }

    /// <summary>
    /// What the user sees, or null without a window. Complete at the end of a frame; a routine gets there with
    /// <see cref="Wait.EndOfFrame"/>.
    /// </summary>
    public Picture? Capture() => Device?.ReadScreen();

    internal IGraphicsDevice? Device { get; set; }

    internal static Screen Of(World world) => world.Service(static world => new Screen(world));
}

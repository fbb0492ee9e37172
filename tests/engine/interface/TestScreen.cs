using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>An empty canvas with somebody in front of it, whose mouse and keys take the way that real ones take.</summary>
internal sealed class TestScreen : IDisposable
{
    private readonly TestWorld _world = new();

    public TestScreen()
    {
        Canvas = new SceneObject("Canvas").Add<Canvas>();
        _world.Frames(2);
    }

    public Canvas Canvas { get; }
    public InputState Input => _world.World.Input;
    public EventSystem Events => EventSystem.Current!;

    /// <summary>A widget with its middle at a place; (0, 0) is the middle of the screen.</summary>
    public T Add<T>(string name, float x = 0, float y = 0, Transform? parent = null, Action<T>? prepare = null) where T : Component, new()
    {
        var thing = new SceneObject(name, parent ?? Canvas.Transform);
        ((RectTransform)thing.Transform).AnchoredPosition = new Vector2(x, y);
        return thing.Add<T>(widget => prepare?.Invoke(widget));
    }

    public void Frames(int count = 1) => _world.Frames(count);

    public void Click(Component on) => Click(Middle(on));

    public void Click(Vector2 pixel)
    {
        MoveTo(pixel);
        Press();
        Release();
    }

    public void MoveTo(Vector2 pixel)
    {
        Input.FeedMouse(pixel, pixel - Input.MousePosition);
        Frames();
    }

    public void Press()
    {
        Input.FeedMouseButton(0, true);
        Frames();
    }

    public void Release()
    {
        Input.FeedMouseButton(0, false);
        Frames();
    }

    public void Type(string text)
    {
        Input.FeedText(text);
        Frames();
    }

    /// <summary>Presses the last key while the ones before it are held.</summary>
    public void Keys(params Key[] keys)
    {
        foreach (var key in keys) Input.FeedKey(key, true);
        Frames();
        foreach (var key in keys) Input.FeedKey(key, false);
        Frames();
    }

    public static Vector2 Middle(Component of) => ((RectTransform)of.Transform).ScreenPoint!.Value;

    public void Dispose() => _world.Dispose();
}

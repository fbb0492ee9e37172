namespace Kovra.Engine;

/// <summary>
/// Axes and buttons that are asked for by name, so that a scene or a room script need not know what drives them.
/// A name that does not exist is at rest. While somebody types, the keys belong to the text, and drive nothing else.
/// </summary>
public sealed class NamedInput
{
    /// <summary>D and A, or the arrows: from -1 (left) to 1.</summary>
    public const string Horizontal = "Horizontal";

    /// <summary>W and S, or the arrows: from -1 (back) to 1.</summary>
    public const string Vertical = "Vertical";

    /// <summary>A tenth for each pixel that the mouse moved since the last frame; right and up are positive.</summary>
    public const string MouseX = "Mouse X", MouseY = "Mouse Y";

    /// <summary>A tenth for each notch away from the user.</summary>
    public const string MouseWheel = "Mouse ScrollWheel";

    /// <summary>Space, or the primary button of the right controller.</summary>
    public const string Jump = "Jump";

    private const float MouseScale = 0.1f;
    private const float SecondsToFullTilt = 0.12f;

    private readonly InputState _input;
    private float _horizontal, _vertical;
    private bool _jumpOfController, _isJumpHeld, _wasJumpHeld;

    internal NamedInput(InputState input) => _input = input;

    /// <summary>Keys ease it in and out, so that a walk does not begin with a jolt.</summary>
    public float Axis(string name) => name switch
    {
        Horizontal => _horizontal,
        Vertical => _vertical,
        _ => RawAxis(name),
    };

    public float RawAxis(string name) => name switch
    {
        Horizontal => Held(Key.D, Key.Right) - Held(Key.A, Key.Left),
        Vertical => Held(Key.W, Key.Up) - Held(Key.S, Key.Down),
        MouseX => _input.MouseMovement.X * MouseScale,
        MouseY => _input.MouseMovement.Y * MouseScale,
        MouseWheel => _input.Wheel.Y * MouseScale,
        _ => 0,
    };

    private bool IsTyping => _input.TextEntry != null;

    public bool IsHeld(string button) => button == Jump && (_input.IsHeld(Key.Space) && !IsTyping || _isJumpHeld);
    public bool WentDown(string button) => button == Jump && (_input.WentDown(Key.Space) && !IsTyping || _isJumpHeld && !_wasJumpHeld);
    public bool WentUp(string button) => button == Jump && (_input.WentUp(Key.Space) && !IsTyping || !_isJumpHeld && _wasJumpHeld);

    /// <summary>For a controller; counts from the next frame on.</summary>
    public void FeedJump(bool down) => _jumpOfController = down;

    internal void BeginFrame(float seconds)
    {
        _horizontal = Ease(_horizontal, RawAxis(Horizontal), seconds);
        _vertical = Ease(_vertical, RawAxis(Vertical), seconds);
        (_wasJumpHeld, _isJumpHeld) = (_isJumpHeld, _jumpOfController);
    }

    private int Held(Key one, Key other) => !IsTyping && (_input.IsHeld(one) || _input.IsHeld(other)) ? 1 : 0;

    // The opposite key starts from rest: nobody wants to slide on the wrong way first.
    private static float Ease(float value, float wanted, float seconds) =>
        Scalars.Towards(value * wanted < 0 ? 0 : value, wanted, seconds / SecondsToFullTilt);
}

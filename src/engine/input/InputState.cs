using System.Numerics;

namespace Kovra.Engine;

public enum TouchPhase { Began, Moved, Stationary, Ended, Canceled }

/// <summary>One finger on the screen. Pixels from the lower left corner.</summary>
public readonly record struct Touch(int FingerId, Vector2 Position, Vector2 Delta, TouchPhase Phase);

/// <summary>
/// What the user's hands do, as it stands in this frame. A window, the pilot and tests feed it through the same calls;
/// what is fed counts from the next frame on, and a key pressed and released between two frames still went down.
/// </summary>
public sealed class InputState
{
    private const int KeyCount = 512;
    private const int MouseButtons = 5;
    private const int MouseFinger = 0;

    /// <summary>The system tells of the click a moment after the focus, and a slow frame may lie between them.</summary>
    private const float ArrivalSeconds = 0.2f;

    private readonly Buttons _keys = new(KeyCount);
    private readonly Buttons _mouse = new(MouseButtons);
    private readonly List<Touch> _touches = [];
    private readonly List<Touch> _touchesToCome = [];
    private readonly List<Touch> _touchesForLater = [];
    private Vector2 _mouseToCome, _movementToCome, _wheelToCome;
    private Vector2? _clickToCome;
    private bool _isMouseOnScreen, _getsFocus;
    private float _secondsInFocus = float.PositiveInfinity;
    private string _textToCome = "";
    private string _compositionToCome = "";

    public InputState() => Named = new NamedInput(this);

    public NamedInput Named { get; }

    public bool IsHeld(Key key) => _keys.Held((int)key);
    public bool WentDown(Key key) => _keys.WentDown((int)key);
    public bool WentUp(Key key) => _keys.WentUp((int)key);

    /// <summary>0 left, 1 right, 2 middle.</summary>
    public bool IsMouseHeld(int button) => _mouse.Held(button);
    public bool MouseWentDown(int button) => _mouse.WentDown(button);
    public bool MouseWentUp(int button) => _mouse.WentUp(button);

    /// <summary>Of all keys and mouse buttons.</summary>
    public bool IsAnyHeld => _keys.AnyHeld || _mouse.AnyHeld;
    public bool AnyWentDown => _keys.AnyWentDown || _mouse.AnyWentDown;

    /// <summary>
    /// Pixels from the lower left corner of the window. In the frame of a click, where that was: by the end of a long frame, the
    /// mouse is elsewhere.
    /// </summary>
    public Vector2 MousePosition { get; private set; }

    /// <summary>Movement since the last frame; goes on while the cursor is locked.</summary>
    public Vector2 MouseMovement { get; private set; }

    /// <summary>Notches since the last frame; y is positive away from the user.</summary>
    public Vector2 Wheel { get; private set; }

    /// <summary>What was typed since the last frame, after the keyboard layout and the system's input method.</summary>
    public string Text { get; private set; } = "";

    /// <summary>Fingers in the order in which they came down. A lifted one shows once more, as ended.</summary>
    public IReadOnlyList<Touch> Touches => _touches;

    /// <summary>Where a desktop plays a phone, the left button puts a finger on the screen.</summary>
    public bool MouseIsFinger { get; set; }

    public bool HasFocus { get; private set; } = true;

    /// <summary>
    /// The user has just come from another window, usually by a click into this one. It presses buttons, but was not aimed at
    /// anything in a room.
    /// </summary>
    public bool HasJustGotFocus => _secondsInFocus < ArrivalSeconds;

    /// <summary>Pixels. Without a window the size that a usual one would have.</summary>
    public Vector2 WindowSize { get; private set; } = new(1280, 720);

    /// <summary>What the system's input method has under way: shown at the caret, not typed yet.</summary>
    public string Composition { get; private set; } = "";

    /// <summary>Set while somebody edits text; the window then offers its input method or on-screen keyboard.</summary>
    public TextEntry? TextEntry { get; set; }

    public OnScreenKeyboard OnScreenKeyboard { get; } = new();

    public IClipboard Clipboard { get; set; } = new OwnClipboard();

    // ---- fed from outside ----

    public void FeedKey(Key key, bool down) => _keys.Feed((int)key, down);
    public void FeedWheel(Vector2 notches) => _wheelToCome += notches;
    public void FeedText(string text) => _textToCome += text;
    public void FeedComposition(string text) => _compositionToCome = text;
    public void FeedWindowSize(Vector2 pixels) => WindowSize = pixels;

    public void FeedMouse(Vector2 position, Vector2 movement)
    {
        _mouseToCome = position;
        _movementToCome += movement;
        if (_isMouseOnScreen) FeedTouch(MouseFinger, position, TouchPhase.Moved);
    }

    public void FeedMouseButton(int button, bool down)
    {
        if (!MouseIsFinger || button != 0)
        {
            // How the mouse came there is no part of a drag that begins now.
            if (down && !_mouse.WillHoldAny) _movementToCome = default;
            if (_mouse.Feed(button, down)) _clickToCome ??= _mouseToCome;
        }
        else if (down != _isMouseOnScreen)
        {
            _isMouseOnScreen = down;
            FeedTouch(MouseFinger, _mouseToCome, down ? TouchPhase.Began : TouchPhase.Ended);
        }
    }

    public void FeedTouch(int finger, Vector2 position, TouchPhase phase)
    {
        var known = _touchesToCome.FindIndex(touch => touch.FingerId == finger);
        // What a finger does in the frame in which it comes down is told in the next one, and another tap after that.
        if (_touchesForLater.Exists(touch => touch.FingerId == finger) || known >= 0 && IsTooSoon(_touchesToCome[known].Phase, phase))
        {
            _touchesForLater.Add(new Touch(finger, position, default, phase));
            return;
        }
        if (known < 0)
        {
            if (phase == TouchPhase.Began) _touchesToCome.Add(new Touch(finger, position, default, phase));
            return;
        }
        var before = _touchesToCome[known];
        _touchesToCome[known] = new Touch(finger, position, before.Delta + position - before.Position, phase);
    }

    /// <summary>Without focus no release would arrive, so everything held is let go.</summary>
    public void FeedFocus(bool focused)
    {
        _getsFocus |= focused && !HasFocus;
        HasFocus = focused;
        if (focused) return;
        _keys.ReleaseAll();
        _mouse.ReleaseAll();
        _isMouseOnScreen = false;
        foreach (var touch in _touchesToCome.ToArray()) FeedTouch(touch.FingerId, touch.Position, TouchPhase.Canceled);
    }

    /// <summary>Called by the loop once a frame, before anything asks.</summary>
    public void BeginFrame(float seconds)
    {
        _secondsInFocus = _getsFocus ? 0 : _secondsInFocus + MathF.Min(seconds, ArrivalSeconds / 2);
        _getsFocus = false;
        _keys.BeginFrame();
        _mouse.BeginFrame();
        MousePosition = _clickToCome ?? _mouseToCome;
        _clickToCome = null;
        MouseMovement = _movementToCome;
        Wheel = _wheelToCome;
        Text = _textToCome;
        _movementToCome = default;
        _wheelToCome = default;
        _textToCome = "";
        Composition = _compositionToCome;
        Named.BeginFrame(seconds);

        _touches.Clear();
        _touches.AddRange(_touchesToCome);
        for (var i = _touchesToCome.Count - 1; i >= 0; i--)
        {
            var touch = _touchesToCome[i];
            if (IsEnd(touch.Phase)) _touchesToCome.RemoveAt(i);
            else _touchesToCome[i] = touch with { Delta = default, Phase = TouchPhase.Stationary };
        }
        if (_touchesForLater.Count == 0) return;
        var due = _touchesForLater.ToArray();
        _touchesForLater.Clear();
        foreach (var touch in due) FeedTouch(touch.FingerId, touch.Position, touch.Phase);
    }

    private static bool IsTooSoon(TouchPhase before, TouchPhase next) =>
        before == TouchPhase.Began || IsEnd(before) && next == TouchPhase.Began;

    private static bool IsEnd(TouchPhase phase) => phase is TouchPhase.Ended or TouchPhase.Canceled;

    private sealed class Buttons(int count)
    {
        private readonly bool[] _fedAsDown = new bool[count];
        private readonly bool[] _isDown = new bool[count];
        private readonly bool[] _held = new bool[count];
        private readonly bool[] _wentDown = new bool[count];
        private readonly bool[] _wentUp = new bool[count];
        private readonly List<(int Button, bool Down)> _toCome = [];

        public bool AnyHeld => _held.AsSpan().Contains(true);
        public bool AnyWentDown => _wentDown.AsSpan().Contains(true);

        public bool Held(int button) => button >= 0 && button < count && _held[button];
        public bool WentDown(int button) => button >= 0 && button < count && _wentDown[button];
        public bool WentUp(int button) => button >= 0 && button < count && _wentUp[button];

        public bool WillHoldAny => Array.IndexOf(_fedAsDown, true) >= 0;

        /// <summary>False when it changes nothing.</summary>
        public bool Feed(int button, bool down)
        {
            // Holding a key makes the system repeat it; only the first one is a press.
            if (button <= 0 && count == KeyCount || button < 0 || button >= count || _fedAsDown[button] == down) return false;
            _fedAsDown[button] = down;
            _toCome.Add((button, down));
            return true;
        }

        public void ReleaseAll()
        {
            for (var button = 0; button < count; button++) Feed(button, false);
        }

        public void BeginFrame()
        {
            Array.Clear(_wentDown);
            Array.Clear(_wentUp);
            var waiting = 0;
            for (var i = 0; i < _toCome.Count; i++)
            {
                var (button, down) = _toCome[i];
                // Let go and pressed again within one frame: that is a second click, and the next frame has it.
                if (_wentUp[button])
                {
                    _toCome[waiting++] = (button, down);
                    continue;
                }
                (down ? _wentDown : _wentUp)[button] = true;
                _isDown[button] = down;
            }
            _toCome.RemoveRange(waiting, _toCome.Count - waiting);
            // Pressed and released between two frames counts as held for this one.
            for (var button = 0; button < count; button++) _held[button] = _isDown[button] || _wentDown[button];
        }
    }
}

/// <summary>The input of the current world, in short.</summary>
public static class Input
{
    public static InputState State => World.Current.Input;

    public static bool IsHeld(Key key) => State.IsHeld(key);
    public static bool WentDown(Key key) => State.WentDown(key);
    public static bool WentUp(Key key) => State.WentUp(key);
    public static bool IsMouseHeld(int button) => State.IsMouseHeld(button);
    public static bool MouseWentDown(int button) => State.MouseWentDown(button);
    public static bool MouseWentUp(int button) => State.MouseWentUp(button);
    public static Vector2 MousePosition => State.MousePosition;
    public static Vector2 MouseMovement => State.MouseMovement;
    public static Vector2 Wheel => State.Wheel;
    public static IReadOnlyList<Touch> Touches => State.Touches;
    public static bool HasFocus => State.HasFocus;
    public static bool HasJustGotFocus => State.HasJustGotFocus;

    /// <summary>The names are those of <see cref="NamedInput"/>.</summary>
    public static float Axis(string name) => State.Named.Axis(name);
    public static float RawAxis(string name) => State.Named.RawAxis(name);
    public static bool IsHeld(string button) => State.Named.IsHeld(button);
    public static bool WentDown(string button) => State.Named.WentDown(button);
    public static bool WentUp(string button) => State.Named.WentUp(button);
}

namespace Kovra.Engine;

/// <summary>Repeats the keys that edit and move while they are held, at the pace of a usual desktop.</summary>
internal sealed class KeyRepeat
{
    private const float FirstAfter = 0.45f, NextAfter = 0.035f;

    private static readonly Key[] Keys =
    [
        Key.Backspace, Key.Delete, Key.Left, Key.Right, Key.Up, Key.Down, Key.Home, Key.End, Key.PageUp, Key.PageDown,
        Key.Return, Key.KeypadEnter, Key.Space, Key.Escape, Key.A, Key.C, Key.V, Key.X, Key.Y, Key.Z,
    ];

    private readonly List<Key> _pressed = [];
    private Key _held;
    private float _wait;

    /// <summary>The keys that count as pressed in this frame.</summary>
    public List<Key> Next(InputState input, float seconds)
    {
        _pressed.Clear();
        foreach (var key in Keys)
            if (input.WentDown(key)) _pressed.Add(key);
        if (_pressed.Count > 0) (_held, _wait) = (_pressed[^1], FirstAfter);
        else if (_held != Key.None && input.IsHeld(_held))
        {
            _wait -= seconds;
            if (_wait > 0) return _pressed;
            _pressed.Add(_held);
            _wait += Math.Max(NextAfter, -_wait);
        }
        else _held = Key.None;
        return _pressed;
    }
}

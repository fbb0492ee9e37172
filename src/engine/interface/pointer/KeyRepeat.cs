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

    private Key _held;
    private float _wait;

    /// <summary>The key that counts as pressed in this frame.</summary>
    public Key Next(InputState input, float seconds)
    {
        foreach (var key in Keys)
            if (input.WentDown(key))
            {
                (_held, _wait) = (key, FirstAfter);
                return key;
            }
        if (_held == Key.None || !input.IsHeld(_held)) return _held = Key.None;
        _wait -= seconds;
        if (_wait > 0) return Key.None;
        _wait += Math.Max(NextAfter, -_wait);
        return _held;
    }
}

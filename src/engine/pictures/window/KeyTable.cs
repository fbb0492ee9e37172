/*
 * Turns SDL key codes into the engine's Key: plain casts and two runs of consecutive codes come
 * first, then a table for what follows no run.
 */
using SDL;

namespace Kovra.Engine;

/// <summary>From the window system's key numbers to ours.</summary>
internal static class KeyTable
{
    /// <summary>
    /// Keypad 0 stands here because SDL numbers it after 9, outside the run from 1 to 9.
    /// </summary>
    private static readonly Dictionary<SDL_Keycode, Key> Special = new()
    {
        [SDL_Keycode.SDLK_KP_0] = Key.Keypad0,
        [SDL_Keycode.SDLK_KP_PERIOD] = Key.KeypadPeriod,
        [SDL_Keycode.SDLK_KP_DIVIDE] = Key.KeypadDivide,
        [SDL_Keycode.SDLK_KP_MULTIPLY] = Key.KeypadMultiply,
        [SDL_Keycode.SDLK_KP_MINUS] = Key.KeypadMinus,
        [SDL_Keycode.SDLK_KP_PLUS] = Key.KeypadPlus,
        [SDL_Keycode.SDLK_KP_ENTER] = Key.KeypadEnter,
        [SDL_Keycode.SDLK_KP_EQUALS] = Key.KeypadEquals,
        [SDL_Keycode.SDLK_UP] = Key.Up,
        [SDL_Keycode.SDLK_DOWN] = Key.Down,
        [SDL_Keycode.SDLK_RIGHT] = Key.Right,
        [SDL_Keycode.SDLK_LEFT] = Key.Left,
        [SDL_Keycode.SDLK_INSERT] = Key.Insert,
        [SDL_Keycode.SDLK_HOME] = Key.Home,
        [SDL_Keycode.SDLK_END] = Key.End,
        [SDL_Keycode.SDLK_PAGEUP] = Key.PageUp,
        [SDL_Keycode.SDLK_PAGEDOWN] = Key.PageDown,
        [SDL_Keycode.SDLK_LSHIFT] = Key.LeftShift,
        [SDL_Keycode.SDLK_RSHIFT] = Key.RightShift,
        [SDL_Keycode.SDLK_LCTRL] = Key.LeftControl,
        [SDL_Keycode.SDLK_RCTRL] = Key.RightControl,
        [SDL_Keycode.SDLK_LALT] = Key.LeftAlt,
        [SDL_Keycode.SDLK_RALT] = Key.RightAlt,
        [SDL_Keycode.SDLK_LGUI] = Key.LeftCommand,
        [SDL_Keycode.SDLK_RGUI] = Key.RightCommand,
        [SDL_Keycode.SDLK_CAPSLOCK] = Key.CapsLock,
        [SDL_Keycode.SDLK_APPLICATION] = Key.Menu,
    };

    public static Key ToKey(SDL_Keycode code)
    {
        // Up to Delete, 127, SDL's codes are ASCII, and Key must keep the same numbers: the A key
        // comes as 97, the small letter.
        if (code is > 0 and <= SDL_Keycode.SDLK_DELETE) return (Key)code;
        // F3 lies 2 after F1 and becomes Key.F1 + 2. Here and for the keypad, Key's members must
        // stay consecutive and in this order.
        if (code is >= SDL_Keycode.SDLK_F1 and <= SDL_Keycode.SDLK_F12) return Key.F1 + (int)(code - SDL_Keycode.SDLK_F1);
        if (code is >= SDL_Keycode.SDLK_KP_1 and <= SDL_Keycode.SDLK_KP_9) return Key.Keypad1 + (int)(code - SDL_Keycode.SDLK_KP_1);
        // An unknown code gives the zero value of Key, not an exception.
        return Special.GetValueOrDefault(code);
    }
}

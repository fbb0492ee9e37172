using Kovra.Engine;

/// <summary>Asks for the keys that <see cref="Config"/> binds. Space has a twin on a controller, so it works in a headset too.</summary>
public static class PlatformKeyboardInput
{
    public static bool IsKeyPressed(Key key) => key == Key.Space ? Input.IsHeld(NamedInput.Jump) : Input.IsHeld(key);

    public static bool WasKeyPressedThisFrame(Key key) => key == Key.Space ? Input.WentDown(NamedInput.Jump) : Input.WentDown(key);

    public static bool WasKeyReleasedThisFrame(Key key) => key == Key.Space ? Input.WentUp(NamedInput.Jump) : Input.WentUp(key);
}

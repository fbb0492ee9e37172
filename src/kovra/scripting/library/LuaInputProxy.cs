using Kovra.Engine;
using Kovra.Scripting;

/// <summary>The global "Input". While somebody types into a field, the keys are at rest for scripts: it may be a password.</summary>
public sealed class LuaInputProxy(Interpreter script) : HostObject(script)
{
    private static readonly IReadOnlyDictionary<string, Key> Keys =
        Enum.GetValues<Key>().ToDictionary(key => key.ToString(), StringComparer.OrdinalIgnoreCase);

    public float mouseX => Input.MousePosition.X;
    public float mouseY => Input.MousePosition.Y;
    public float mouseScrollDelta => Input.Wheel.Y;
    public int touchCount => Input.Touches.Count;
    public bool anyKey => !IsTyping && Input.State.IsAnyHeld;
    public bool anyKeyDown => !IsTyping && Input.State.AnyWentDown;

    private static bool IsTyping => Input.State.TextEntry != null;

    public bool GetKey(string key) => Input.IsHeld(KeyOf(key)) && !IsTyping;
    public bool GetKeyDown(string key) => Input.WentDown(KeyOf(key)) && !IsTyping;
    public bool GetKeyUp(string key) => Input.WentUp(KeyOf(key)) && !IsTyping;

    /// <summary>`Horizontal` and `Vertical`, for letter and arrow keys from -1 to 1; `Mouse X`, `Mouse Y`, `Mouse ScrollWheel`.</summary>
    public float GetAxis(string axis) => Input.Axis(axis);

    /// <summary>Without the easing that `GetAxis` gives to keys.</summary>
    public float GetAxisRaw(string axis) => Input.RawAxis(axis);

    /// <summary>0 is the left one, 1 the right and 2 the middle.</summary>
    public bool GetMouseButton(int button) => Input.IsMouseHeld(button);
    public bool GetMouseButtonDown(int button) => Input.MouseWentDown(button) && !Input.HasJustGotFocus;
    public bool GetMouseButtonUp(int button) => Input.MouseWentUp(button);

    public override string ToString() => "Input";

    private static Key KeyOf(string name) =>
        Keys.TryGetValue(name, out var key) ? key : throw new ArgumentException($"there is no key '{name}'");
}

using Kovra.Engine;
using Kovra.Scripting;

/// <summary>
/// A scene object as a script has it; each look-up makes a new one. Every public member is a word of the scripts' language,
/// which is why they stand in one class, a file for each family.
/// </summary>
/// <remarks>
/// A member looks for its component on the object anew each time. Without one it reads a default and does nothing; without a
/// live object it raises an error, unless it says otherwise.
/// </remarks>
public sealed partial class LuaSceneObjectProxy(Interpreter script, SceneObject? go = null) : HostObject(script)
{
    /// <summary>For host code; scripts get an error.</summary>
    public SceneObject? Raw => go;

    public bool IsNull => !go.Exists();

    public string name { get => Live.Name; set => Live.Name = value; }
    public string tag { get => Live.Tag; set => Live.Tag = value; }
    public int layer { get => Live.Layer; set => Live.Layer = value; }
    public bool active { get => Live.ActiveSelf; set => Script.Room.SetActive(Live, value); }
    public bool activeGlobal => Live.Active;

    internal SceneObject? LiveObject => go.OrNone();

    private SceneObject Live => LiveObject ?? throw new InvalidOperationException("the object has been destroyed");

    public void Show() => active = true;
    public void Hide() => active = false;
    public void ToggleShow() => active = !activeGlobal;
    public void Destroy(float delay = 0) => Script.Room.Destroy(Live, delay);

    public override string ToString() => $"[{LiveObject?.Name ?? "null"}]";

    /// <summary>Null for an object that is gone or that scripts may not have.</summary>
    internal static LuaSceneObjectProxy? Of(Interpreter script, SceneObject? thing) =>
        script.Room.Reaches(thing) ? new(script, thing) : null;

    /// <summary>For what touched or was hit: a part of a player is told as the player.</summary>
    internal static LuaSceneObjectProxy? OfNearest(Interpreter script, SceneObject? thing) =>
        script.Room.Nearest(thing) is { } nearest ? new(script, nearest) : null;
}

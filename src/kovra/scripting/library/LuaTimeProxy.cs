using Kovra.Engine;
using Kovra.Scripting;
using Lua;

/// <summary>The table "Time", and the time scale.</summary>
public sealed class LuaTimeProxy(Interpreter script) : GlobalLibrary(script)
{
    /// <summary>Each frame runs as many more physics steps, until a server no longer keeps up.</summary>
    private const float FastestScale = 10;

    private float? _scaleBefore;

    public static void Refresh(Interpreter script)
    {
        if (!script["Time"].TryRead<LuaTable>(out var table)) return;
        var clock = script.Room.World.Clock;
        table["deltaTime"] = clock.Delta;
        table["fixedDelta"] = clock.FixedDelta;
        table["time"] = clock.Now;
        table["unscaledTime"] = clock.UnscaledNow;
        table["unscaledDelta"] = clock.UnscaledDelta;
        table["frameCount"] = clock.Frame;
        table["timeScale"] = clock.Scale;
    }

    public void SetTimeScale(float scale)
    {
        var clock = Script.Room.World.Clock;
        if (_scaleBefore == null) Script.WhenClosed(() => clock.Scale = _scaleBefore!.Value); // Or the lobby would stand still.
        _scaleBefore ??= clock.Scale;
        clock.Scale = Math.Min(scale, FastestScale);
    }

    private protected override void RegisterValues() => Script["Time"] = new LuaTable
    {
        ["deltaTime"] = 0,
        ["fixedDelta"] = Time.FixedDelta,
        ["time"] = 0,
        ["unscaledTime"] = 0,
        ["unscaledDelta"] = 0,
        ["frameCount"] = 0,
        ["timeScale"] = 1,
    };
}

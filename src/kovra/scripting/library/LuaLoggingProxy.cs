/*
 * Turns any Lua value into text marked [Lua] and logs it through ScriptLog, which cuts long lines
 * and applies its quota.
 */
using Kovra.Scripting;
using Lua;

/// <summary>The log's three levels.</summary>
public sealed class LuaLoggingProxy(Interpreter script) : GlobalLibrary(script)
{
    public void Log(LuaValue text) => Script.Log.Info(LineOf(text));
    /// <summary>
    /// Calls Write without a place, so the line does not name the script's position as
    /// ScriptLog.Warning would.
    /// </summary>
    public void LogWarn(LuaValue text) => Script.Log.Write(Kovra.Engine.Log.Warning, LineOf(text));
    public void LogErr(LuaValue text) => Script.Log.Write(Kovra.Engine.Log.Error, LineOf(text));

    private string LineOf(LuaValue value) => $"[Lua] {LuaText.FromLua(StandardLibrary.TextOf(Script, value))}";
}

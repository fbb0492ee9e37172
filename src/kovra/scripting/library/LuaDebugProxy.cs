using System.Numerics;
using Kovra.Engine;
using Kovra.Scripting;

/// <summary>Lines that help an author see what a script does. They show only while scripts come from a local folder.</summary>
public sealed class LuaDebugProxy(Interpreter script) : GlobalLibrary(script)
{
    private const float Width = 0.01f;

    public void DrawLine(float x1, float y1, float z1, float x2, float y2, float z2, float duration = 0) =>
        Draw(new Vector3(x1, y1, z1), new Vector3(x2, y2, z2), new Color(0, 1, 0), duration);

    public void DrawRay(float ox, float oy, float oz, float dx, float dy, float dz, float duration = 0) =>
        Draw(new Vector3(ox, oy, oz), new Vector3(ox + dx, oy + dy, oz + dz), new Color(1, 0, 0), duration);

    private void Draw(Vector3 from, Vector3 to, Color color, float duration)
    {
        if (!LuaEngineConfig.useLocalXampp) return;
        var line = Script.Room.Create("[Lua] Debug line").Add<LineRenderer>();
        line.SetPoints(from, to);
        line.SetWidth(Width, Width);
        line.SetColors(color, color);
        line.SceneObject.Destroy(duration);
    }
}

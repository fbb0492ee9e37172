using System.Diagnostics.CodeAnalysis;
using System.Text.RegularExpressions;
using Lua;
using Lua.Platforms;
using Lua.Runtime;

namespace Kovra.Scripting;

/// <summary>Turns the text of a script into a function.</summary>
public static partial class ScriptCompiler
{
    /// <summary>Characters. Compiling cannot be interrupted.</summary>
    private const int LongestScript = 200_000;

    /// <summary>Words that jump. In a chain of them, each takes the compiler through all before it.</summary>
    private const int MostJumps = 5_000;

    /// <summary>What is wrong with the text, with its name and line; null when nothing is.</summary>
    public static string? FindMistake(string name, string source)
    {
        using var state = LuaState.Create(LuaPlatform.DefaultByteStrings);
        return TryCompile(state, $"@{name}", source, out _, out var mistake) ? null : mistake;
    }

    [GeneratedRegex(@"\b(and|or|goto|break|elseif)\b")]
    private static partial Regex Jump();

    internal static bool TryCompile(LuaState state, string chunkName, string source,
        [NotNullWhen(true)] out LuaClosure? chunk, [NotNullWhen(false)] out string? mistake)
    {
        chunk = null;
        mistake = null;
        try
        {
            if (source.Length > LongestScript) throw new InvalidDataException($"more than {LongestScript} characters; split it up");
            if (Jump().Count(source) > MostJumps)
                throw new InvalidDataException($"more than {MostJumps} times 'and', 'or' and the like; split it up");
            chunk = new LuaClosure(state, ConcatGuard.AddTo(state.Load(source, chunkName, state.Environment).Proto), state.Environment);
            return true;
        }
        catch (LuaCompileException failure)
        {
            mistake = $"{chunkName[1..]}:{failure.Position.Line}: {LuaText.FromLua(failure.MessageWithNearToken)}";
        }
        catch (Exception failure)
        {
            mistake = $"{chunkName[1..]}: {failure.Message}";
        }
        return false;
    }
}

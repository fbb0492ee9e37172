/*
 * Reads the arguments by recursion: each option has the rest read first, then sets its own value
 * on the result. So the first of a repeated option wins: "--port 1 --port 2" gives 1. Anything
 * senseless makes its own call return null, and with it every call before, so no half-read
 * settings come out.
 */
namespace Kovra.StandIns;

/// <summary>How this service was asked to run, from its arguments.</summary>
public sealed record Settings(int Port = 8200, bool Scripted = false, bool EndWithInput = false)
{
    public const string Usage = """
        Usage: Kovra.StandIns [--port NUMBER] [--scripted] [--end-with-input]
          --port            where it listens on this machine; 0 takes a free port. Without it, 8200.
          --scripted        acts as if no speech package were installed: hears a script, and speaks in tones.
          --end-with-input  ends when its standard input does.
        """;

    /// <summary>Null for arguments that make no sense.</summary>
    public static Settings? Read(ReadOnlySpan<string> arguments) => arguments switch
    {
        [] => new Settings(),
        ["--port", var text, .. var rest] when ushort.TryParse(text, out var port) && Read(rest) is { } read => read with { Port = port },
        ["--scripted", .. var rest] when Read(rest) is { } read => read with { Scripted = true },
        ["--end-with-input", .. var rest] when Read(rest) is { } read => read with { EndWithInput = true },
        _ => null,
    };
}

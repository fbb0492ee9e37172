using System.ComponentModel;
using System.Diagnostics;

namespace Kovra.Launcher;

/// <summary>A screen that nobody sees: a real window system where Xvfb is installed, else drawing without any window.</summary>
public sealed class VirtualScreen : IDisposable
{
    private readonly Process? _server;

    public VirtualScreen()
    {
        try
        {
            string[] arguments = ["-displayfd", "1", "-screen", "0", "1920x1080x24", "-nolisten", "tcp", "-terminate", "60"];
            _server = Process.Start(new ProcessStartInfo("Xvfb", arguments)
            {
                RedirectStandardOutput = true,
                RedirectStandardError = true,
            })!;
            _server.BeginErrorReadLine();
            if (_server.StandardOutput.ReadLine() is { } number)
                Settings = new() { ["KOVRA_DISPLAY"] = "Window", ["DISPLAY"] = $":{number}", ["WAYLAND_DISPLAY"] = "" };
        }
        catch (Win32Exception) { /* Not installed. */ }
    }

    /// <summary>Whether a person could see a window on this machine.</summary>
    public static bool IsNeeded => OperatingSystem.IsLinux() && !IsSet("DISPLAY") && !IsSet("WAYLAND_DISPLAY");

    /// <summary>The environment of a client that shall use it.</summary>
    public Dictionary<string, string> Settings { get; } = new() { ["KOVRA_DISPLAY"] = "Offscreen" };

    public void Dispose()
    {
        _server?.Kill();
        _server?.Dispose();
    }

    private static bool IsSet(string variable) => !string.IsNullOrEmpty(Environment.GetEnvironmentVariable(variable));
}

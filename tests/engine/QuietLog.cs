using System.Runtime.CompilerServices;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>Results are not to drown in what the tested code logs. TEST_LOG=1 shows it.</summary>
internal static class QuietLog
{
    [ModuleInitializer]
    internal static void Begin() => Log.ToConsole = Environment.GetEnvironmentVariable("TEST_LOG") == "1";
}

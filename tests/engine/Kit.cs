using System.Diagnostics;
using System.Runtime.CompilerServices;
using Kovra.Engine;

[assembly: Xunit.v3.Parallelization(Mode = Xunit.Sdk.ParallelMode.None)] // Worlds are stepped by hand, one at a time.

namespace Kovra.Tests;

/// <summary>A world without window, stepped by hand. An error in the log fails the test that did not announce it.</summary>
public sealed class TestWorld : IDisposable
{
    private readonly List<string> _errors = [];
    private readonly List<string> _expected = [];
    private readonly string _dataFolder = Path.Combine(Path.GetTempPath(), $"kovra-test-{Guid.NewGuid():N}");

    /// <param name="settings">Changes the usual ones: <c>usual => usual with { Device = DeviceKind.Phone }</c>.</param>
    public TestWorld(Func<LaunchSettings, LaunchSettings>? settings = null)
    {
        var usual = new LaunchSettings { DataFolder = _dataFolder };
        World = new World(settings?.Invoke(usual) ?? usual);
        Log.Written += Note;
    }

    public World World { get; }

    public void ExpectError(string part) => _expected.Add(part);

    /// <summary>Steps frames of 1/50 s, so that each frame holds one physics step.</summary>
    public void Frames(int count = 1)
    {
        for (var i = 0; i < count; i++) World.Step(0.02f);
    }

    public void Seconds(float seconds) => Frames((int)MathF.Round(seconds / 0.02f));

    /// <summary>For work that other threads finish: steps until it is so, and gives up after a minute.</summary>
    public void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "")
    {
        var patience = Stopwatch.StartNew();
        while (!condition())
        {
            if (patience.Elapsed.TotalMinutes > 1) Assert.Fail($"It never came to this: {what}");
            Frames();
            Thread.Sleep(1);
        }
    }

    public void Dispose()
    {
        World.Dispose();
        Log.Written -= Note;
        if (Directory.Exists(_dataFolder)) Directory.Delete(_dataFolder, recursive: true);
        foreach (var part in _expected)
            Assert.True(_errors.RemoveAll(error => error.Contains(part)) > 0, $"The expected error never came: {part}");
        Assert.Empty(_errors);
    }

    private void Note(LogLevel level, string text)
    {
        if (level == LogLevel.Error) _errors.Add(text);
    }
}

using System.Runtime.CompilerServices;
using Kovra.Engine;

[assembly: Xunit.v3.Parallelization(Mode = Xunit.Sdk.ParallelMode.None)] // Worlds are stepped by hand, one at a time.

namespace Kovra.Tests;

/// <summary>A world without window, stepped by hand. An error in the log fails the test that did not announce it.</summary>
public sealed class TestWorld : IDisposable
{
    private readonly LogWatcher _log = new();
    private readonly string _dataFolder = Path.Combine(Path.GetTempPath(), $"kovra-test-{Guid.NewGuid():N}");

    /// <param name="settings">Changes the usual ones: <c>usual => usual with { Device = DeviceKind.Phone }</c>.</param>
    public TestWorld(Func<LaunchSettings, LaunchSettings>? settings = null)
    {
        var usual = new LaunchSettings { DataFolder = _dataFolder };
        World = new World(settings?.Invoke(usual) ?? usual) { Random = new Random(1) };
    }

    public World World { get; }

    public void ExpectError(string part) => _log.ExpectError(part);

    /// <summary>Steps frames of 1/50 s, so that each frame holds one physics step.</summary>
    public void Frames(int count = 1)
    {
        for (var i = 0; i < count; i++) World.Step(0.02f);
    }

    public void Seconds(float seconds) => Frames((int)MathF.Round(seconds / 0.02f));

    /// <summary>For work that other threads finish: steps until it is so.</summary>
    public void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "") =>
        Patience.Until(condition, () => Frames(), what, _log.Tail);

    public void Dispose()
    {
        World.Dispose();
        if (Directory.Exists(_dataFolder)) Directory.Delete(_dataFolder, recursive: true);
        _log.Dispose();
    }
}

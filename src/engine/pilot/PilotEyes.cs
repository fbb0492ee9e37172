namespace Kovra.Engine;

/// <summary>What there is to see: the scene tree, the log, and waiting for something to appear.</summary>
internal sealed class PilotEyes
{
    private const int MostLogLines = 5000;

    private readonly World _world;
    private readonly Lock _gate = new();
    private readonly List<LogLine> _log = [];
    private int _forgotten;

    private PilotEyes(World world)
    {
        _world = world;
        Log.Written += Remember;
    }

    private sealed record Branch(string? Object);
    private sealed record Since(int From = 0);
    private sealed record LogLine(LogLevel Level, string Text);
    private sealed record LogPage(int Next, LogLine[] Lines);
    private sealed record Thing(string Name, bool Active, string[] Components, Thing[]? Children);

    /// <summary>Until the object is there and active, or gone; or simply some game seconds.</summary>
    private sealed record Wish(string? Object, bool Gone = false, float Seconds = 0, float AtMost = 10);

    public static void AddTo(Pilot pilot)
    {
        var eyes = new PilotEyes(pilot.World);
        pilot.Add<Branch>("tree", branch => Task.FromResult<object?>(eyes.ShowTree(branch)));
        pilot.Add<Since>("log", since => Task.FromResult<object?>(eyes.ShowLog(since)));
        pilot.Add<Wish>("wait", eyes.Wait);
    }

    /// <summary>By path, else by name.</summary>
    public static SceneObject Find(string name) => TryFind(name) ?? throw new PilotException($"There is no object \"{name}\".{Spelling.Suggest(name, AllNames())}");

    private static SceneObject? TryFind(string name) => Search.ByPath(name) ?? Search.ByName(name) ?? Search.ByName(name, alsoInactive: true);

    private static IEnumerable<string> AllNames() => Search.All<Transform>(alsoInactive: true).Select(place => place.SceneObject.Name).Distinct();

    private Thing[] ShowTree(Branch branch) => branch.Object != null
        ? [Describe(Find(branch.Object))]
        : [.. _world.Scenes.Loaded.SelectMany(scene => scene.Roots).Select(Describe)];

    private static Thing Describe(SceneObject thing) => new(
        thing.Name,
        thing.Active,
        [.. thing.Components.Skip(1).Select(component => component.GetType().Name)],
        thing.Transform.Children.Count == 0 ? null : [.. thing.Transform.Children.Select(child => Describe(child.SceneObject))]);

    private async Task<object?> Wait(Wish wish)
    {
        if (wish.Object == null)
        {
            var end = _world.Clock.Now + wish.Seconds;
            while (_world.Clock.Now < end) await Pilot.Frames(1);
            return null;
        }
        var patience = _world.Clock.UnscaledNow + wish.AtMost;
        while ((TryFind(wish.Object) is { Active: true }) == wish.Gone)
        {
            if (_world.Clock.UnscaledNow > patience) throw new PilotException($"After {wish.AtMost} s, {wish.Object} is {(wish.Gone ? "still there" : "not there")}.");
            await Pilot.Frames(1);
        }
        return null;
    }

    private LogPage ShowLog(Since since)
    {
        lock (_gate) return new LogPage(_forgotten + _log.Count, [.. _log.Skip(since.From - _forgotten)]);
    }

    private void Remember(LogLevel level, string text)
    {
        lock (_gate)
        {
            _log.Add(new LogLine(level, text));
            if (_log.Count <= MostLogLines) return;
            _log.RemoveRange(0, MostLogLines / 2);
            _forgotten += MostLogLines / 2;
        }
    }
}

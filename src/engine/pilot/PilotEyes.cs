/*
 * Answers a pilot's questions about the running world. AddTo makes one instance and registers its
 * commands; each takes a record of arguments and ends in a result or in a PilotException whose
 * text is meant for whoever asked. Objects are looked up through TryFind, and through Find also
 * for the pilot's hands and headset. "wait" repeats once a frame the lookup and the Read that
 * "read" does once. The only state that changes here is the log: Remember appends lines as they
 * are written and ShowLog hands them out by number, both under _gate.
 */
using System.Collections;
using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.RegularExpressions;

namespace Kovra.Engine;

/// <summary>What there is to see: the scene tree, members of components, the log; and waiting for something to come.</summary>
internal sealed partial class PilotEyes
{
    private const int MostLogLines = 5000;

    /// <summary>A frame counts for no longer. On a busy machine a second holds few of them, and less has happened in it.</summary>
    private const float LongestWaitInFrame = 0.05f;

    /// <summary>Real seconds. Whoever asks gives up after five minutes, and would not learn what was missing.</summary>
    private const double LongestWait = 270;

    private readonly Pilot _pilot;
    private readonly World _world;
    /// <summary>
    /// Guards _log and _forgotten together, since the number of a line is worked out from both.
    /// </summary>
    private readonly Lock _gate = new();
    private readonly List<LogLine> _log = [];
    /// <summary>
    /// How many lines have been dropped from the front of _log. The line at index i has the number
    /// _forgotten + i, which stays the same when older ones go.
    /// </summary>
    private int _forgotten;

    private PilotEyes(Pilot pilot)
    {
        (_pilot, _world) = (pilot, pilot.World);
        // Lines written before this moment are missing from what "log" shows.
        Log.Written += Remember;
    }

    private sealed record Branch(string? Object);
    private sealed record PictureFileName(string File);
    private sealed record Nothing;
    private sealed record Devices(float Volume, string Speaker, bool FullScreen);
    private sealed record Memory(long Managed, int Objects);
    /// <summary>
    /// From is the number of the first line wanted, normally the Next of the page before. 0 asks
    /// for all that is still held.
    /// </summary>
    private sealed record Since(int From = 0);
    private sealed record LogLine(LogLevel Level, string Text);
    private sealed record LogPage(int Next, LogLine[] Lines);
    private sealed record Thing(string Name, bool Active, string[] Components, Thing[]? Children);

    /// <summary>
    /// Member may be a path with dots, which Read follows step by step.
    /// </summary>
    private sealed record Question(string Object, string? Component, string Member);

    /// <summary>Until the member has this value; without one, until the object is there and active, or gone.</summary>
    private sealed record Wish(string? Object, string? Component, string? Member, JsonNode? Is,
        bool Gone = false, float Seconds = 0, float AtMost = 10);

    public static void AddTo(Pilot pilot)
    {
        var eyes = new PilotEyes(pilot);
        pilot.Add<Branch>("tree", branch => Task.FromResult<object?>(eyes.ShowTree(branch)));
        pilot.Add<Question>("read", question => Task.FromResult(Read(question.Object, question.Component, question.Member)));
        pilot.Add<Since>("log", since => Task.FromResult<object?>(eyes.ShowLog(since)));
        pilot.Add<Nothing>("devices", _ => Task.FromResult<object?>(new Devices(Sound.Volume, Sound.Output, Screen.Current.FullScreen)));
        pilot.Add<Nothing>("memory", _ => Task.FromResult<object?>(MeasureMemory()));
        pilot.Add<Nothing>("leftovers", _ => Task.FromResult<object?>(Leftovers.Find()));
        pilot.Add<Wish>("wait", eyes.Wait);
        pilot.Add<PictureFileName>("screenshot", eyes.SaveScreenshot);
    }

    /// <summary>By path, else by name.</summary>
    public static SceneObject Find(string name) =>
        TryFind(name) ?? throw new PilotException($"There is no object \"{name}\".{NearestName.Hint(name, AllNames())}");

    /// <summary>
    /// The order decides between namesakes: inactive objects are let in only when the search
    /// without them found nothing. The numbered form comes last, so an object really called
    /// "Player[2]" is found by that name first.
    /// </summary>
    private static SceneObject? TryFind(string name) =>
        Search.ByPath(name) ?? Search.ByName(name) ?? Search.ByName(name, alsoInactive: true) ?? FindAmongNamesakes(name);

    /// <summary>"Player[2]/Head" lies below the second oldest object of that name at the top of a scene.</summary>
    private static SceneObject? FindAmongNamesakes(string path)
    {
        if (NumberedRoot().Match(path) is not { Success: true, Groups: [_, var name, var number, var rest] }) return null;
        // The number counts from 1, the index from 0: "Player[2]" takes index 1. For [0] the index
        // is -1, and ElementAtOrDefault gives null for it as it does for a number beyond the last
        // namesake.
        var root = World.Current.Scenes.Loaded.SelectMany(scene => scene.Roots)
            .Where(thing => thing.Name == name.Value).ElementAtOrDefault(int.Parse(number.Value) - 1);
        return rest.Success ? root?.Transform.FindChild(rest.Value)?.SceneObject : root;
    }

    /// <summary>
    /// Four digits at most, so int.Parse cannot overflow. The name holds no slash, so only a root
    /// can be numbered.
    /// </summary>
    [GeneratedRegex(@"^([^/]+)\[([0-9]{1,4})\](?:/(.+))?$")]
    private static partial Regex NumberedRoot();

    private static IEnumerable<string> AllNames() =>
        Search.All<Transform>(alsoInactive: true).Select(place => place.SceneObject.Name).Distinct();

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
        // Without an object the wish is a mere pause. Seconds counts only here, AtMost only below.
        if (wish.Object == null)
        {
            await _pilot.Seconds(wish.Seconds);
            return null;
        }
        var end = _world.Clock.UnscaledNow + LongestWait;
        // The wish is checked before the first frame, so one that is already true costs no time. A
        // frame adds 0.05 s at most: with AtMost 10, about 200 frames have to pass before it gives
        // up, unless LongestWait is over first. At 2 s a frame that comes after some 135 frames,
        // when waited is only 6.75.
        for (var waited = 0f; !IsFulfilled(wish, out var state); waited += Math.Min(_world.Clock.UnscaledDelta, LongestWaitInFrame))
        {
            if (waited > wish.AtMost || _world.Clock.UnscaledNow > end)
                throw new PilotException(FormattableString.Invariant($"After {wish.AtMost} s, {state}."));
            await Pilot.Frames(1);
        }
        return null;
    }

    private static bool IsFulfilled(Wish wish, out string state)
    {
        // An inactive object counts as absent, so switching it off fulfils Gone as well.
        var isThere = TryFind(wish.Object!) is { Active: true };
        state = $"{wish.Object} is {(isThere ? "still there" : "not there")}";
        if (wish.Member == null) return isThere != wish.Gone;
        // With a member, Gone plays no part: the object has to be there before its value can
        // count.
        if (!isThere) return false;
        // Read throws for an unknown component or member, which ends the wait at once instead of
        // letting it run out.
        var value = JsonSerializer.SerializeToNode(Read(wish.Object!, wish.Component, wish.Member), Pilot.Json);
        state = $"{wish.Member} is still {value?.ToJsonString() ?? "null"}";
        // Both sides are compared as JSON, so Is needs the form in which "read" shows the value.
        // Left out, it is null and matches a member that is null.
        return JsonNode.DeepEquals(value, wish.Is);
    }

    private static object? Read(string name, string? component, string path)
    {
        var thing = Find(name);
        object? value = component == null ? thing : FindComponent(thing, component);
        foreach (var step in path.Split('.'))
        {
            // A null on the way ends the path with null and no error; the steps after it are not
            // even checked.
            if (value == null) return null;
            // Goes by the class of the value itself, not by the declared type, so members of a
            // derived class can be reached.
            var members = Members.Of(value.GetType());
            var member = members.FindReadable(step) ?? throw new PilotException(
                $"{value.GetType().Name} has no member \"{step}\" that may be read."
                + NearestName.Hint(step, members.Values.Select(known => known.Name)));
            value = member.Get(value);
        }
        return Show(value);
    }

    private static Component FindComponent(SceneObject thing, string name)
    {
        // The first match wins when an object has several of a kind. Only the component's own
        // class name counts, not that of a base class.
        foreach (var component in thing.Components)
            if (component.GetType().Name.Equals(name, StringComparison.OrdinalIgnoreCase)) return component;
        var known = thing.Components.Select(component => component.GetType().Name);
        throw new PilotException($"{thing.Path} has no component \"{name}\".{NearestName.Hint(name, known)}");
    }

    /// <summary>Plain values as they are, things by name. Of everything else only the kind: there may be secrets in it.</summary>
    private static object? Show(object? value) => value switch
    {
        null => null,
        string => value,
        EngineObject thing => thing.IsDestroyed ? null : thing.ToString(),
        IEnumerable list => list.Cast<object?>().Select(Show).ToArray(),
        _ => TextValue.Knows(value.GetType()) ? value : $"({value.GetType().Name})",
    };

    /// <summary>Garbage is given back to the system first, so that what the process still holds is in use.</summary>
    private static Memory MeasureMemory()
    {
        GC.Collect(GC.MaxGeneration, GCCollectionMode.Aggressive, blocking: true, compacting: true);
        GC.WaitForPendingFinalizers();
        // Objects with a finalizer outlive the first collection. Their memory can be taken back
        // only now that the finalizers have run.
        GC.Collect(GC.MaxGeneration, GCCollectionMode.Aggressive, blocking: true, compacting: true);
        return new Memory(GC.GetTotalMemory(false), Search.All<Transform>(alsoInactive: true).Count);
    }

    private async Task<object?> SaveScreenshot(PictureFileName name)
    {
        // Continuations run asynchronously, so that encoding and writing the file do not start
        // inside the draw step that sets the result.
        var capture = new TaskCompletionSource<Picture?>(TaskCreationOptions.RunContinuationsAsynchronously);
        Picture? picture;
        // The picture can only be taken while a frame is drawn, so this hooks into that step and
        // waits. Leaving the block unhooks it again.
        using (_world.On(FrameStep.Draw, () => capture.TrySetResult(Screen.Current.Capture()), order: int.MaxValue))
            picture = await capture.Task;
        if (picture == null)
            throw new PilotException(
                "There is nothing to see: this program has no window. KOVRA_DISPLAY=Offscreen gives it one that nobody sees.");
        // A relative name is resolved against the current directory of the process; the full path
        // goes back as the answer.
        var file = Path.GetFullPath(name.File);
        try { await File.WriteAllBytesAsync(file, PictureFile.ToPng(picture)); }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            throw new PilotException(failure.Message);
        }
        finally { picture.Destroy(); }
        return file;
    }

    private LogPage ShowLog(Since since)
    {
        // Skip ignores a negative count, so asking for lines already dropped gives all that are
        // left. The lines are copied into an array while the lock is held, so later writing cannot
        // change a page.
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

/*
 * Checks how SceneEvent calls its two kinds of receivers: listeners added by code and SceneCalls,
 * which name an object and one of its operations. Listeners note what they hear in _heard, and the
 * tests compare that list, so order and omissions both show. Errors inside a receiver are reported
 * to the TestWorld and do not reach whoever invoked the event.
 */
using Kovra.Engine;

namespace Kovra.Tests.Events;

public sealed class SceneEventTest : IDisposable
{
    private readonly TestWorld _test = new();
    private readonly List<string> _heard = [];

    public void Dispose() => _test.Dispose();

    private sealed class Bell : Behaviour
    {
        public List<string> Heard = [];
        public void Ring(int times) => Heard.Add($"scene {times}");
    }

    [Fact]
    public void Listeners_run_in_their_order_past_one_that_fails_and_those_of_the_scene_stay()
    {
        _test.ExpectError("cracked");
        // Bell writes into the test's own list, so that its calls and those of the listeners stand
        // in one order.
        var bell = new SceneObject("Bell").Add<Bell>(bell => bell.Heard = _heard);
        var rung = new SceneEvent<int>();
        rung.AddListener(times => _heard.Add($"first {times}"));
        rung.AddListener(static _ => throw new InvalidOperationException("cracked"));
        rung.AddListener(times => _heard.Add($"last {times}"));
        ((ISceneEvent)rung).AddSceneCall(new SceneCall(bell, Members.Of(typeof(Bell)).FindOperation("Ring", 1)!, Arguments: null));

        rung.Invoke(1);
        rung.RemoveAllListeners();
        rung.Invoke(2);
        // The scene's call was added last but comes first, and RemoveAllListeners leaves it in
        // place. With Arguments null, Ring gets the event's own value.
        Assert.Equal(["scene 1", "first 1", "last 1", "scene 2"], _heard);
    }

    [Fact]
    public void Two_buttons_that_press_each_other_end_in_an_error_and_not_the_program()
    {
        _test.ExpectError("Click, called by an event, failed");
        var click = Members.Of(typeof(Button)).FindOperation("Click", 0)!;
        var (one, other) = (new SceneObject("One").Add<Button>(), new SceneObject("Other").Add<Button>());
        ((ISceneEvent)one.Clicked).AddSceneCall(new SceneCall(other, click, Arguments: null));
        ((ISceneEvent)other.Clicked).AddSceneCall(new SceneCall(one, click, Arguments: null));
        // Each click invokes the other button's, without end. The test passes only if this call
        // returns and the error was reported.
        one.Click();
    }

    [Fact]
    public void Whoever_finds_an_event_by_name_gets_all_its_arguments()
    {
        var (none, one, two) = (new SceneEvent(), new SceneEvent<int>(), new SceneEvent<int, int>());
        var (three, four) = (new SceneEvent<int, int, int>(), new SceneEvent<int, int, int, int>());
        // Through ISceneEvent a listener receives the values as one sequence, whatever their
        // number; joined, they give an empty text for none and 1234 for four.
        foreach (var happening in new ISceneEvent[] { none, one, two, three, four })
            happening.AddListener(values => _heard.Add(string.Concat(values)));
        none.Invoke();
        one.Invoke(1);
        two.Invoke(1, 2);
        three.Invoke(1, 2, 3);
        four.Invoke(1, 2, 3, 4);
        Assert.Equal(["", "1", "12", "123", "1234"], _heard);
    }
}

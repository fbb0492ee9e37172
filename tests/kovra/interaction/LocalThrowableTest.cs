/*
 * Checks the life of a tool that is thrown locally: grab, release as a drop or a throw, flight,
 * the action that ends it, and recall. The constructor builds a pen under a home at (1, 1, 1) and
 * writes the tool's events into _heard, so a test can compare what happened and in which order.
 * Time passes only through _test.Seconds, which is why a test can stop in mid-flight or after the
 * end. xUnit makes a new instance for each case, so the list starts empty and Dispose ends the
 * world afterwards.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using static LocalThrowableObject;

namespace Kovra.Tests.Interaction;

public sealed class LocalThrowableTest : IDisposable
{
    private readonly TestWorld _test = new();
    private readonly List<string> _heard = [];
    private readonly Transform _home;
    private readonly LocalThrowableObject _tool;

    public LocalThrowableTest()
    {
        _home = new SceneObject("Home").Transform;
        _home.Position = Vector3.One;
        var tool = new SceneObject("Pen", _home);
        tool.Add<SphereCollider>();
        tool.Add<RigidBody>(body => body.IsKinematic = true);
        tool.Add<NetworkTransform>();
        // EnsureOn comes from LocalThrowableObject through the static using. It is called once the
        // collider, body and network transform are in place.
        _tool = EnsureOn(tool, null)!;
        _tool.OnDropped.AddListener(() => _heard.Add("dropped"));
        // Notes the Z speed in hundredths as a whole number, so 2.25 becomes "thrown 225".
        _tool.OnThrown.AddListener(velocity => _heard.Add($"thrown {velocity.Z * 100:F0}"));
        _tool.OnDeactivated.AddListener(() => _heard.Add("gone"));
    }

    public void Dispose() => _test.Dispose();

    /// <summary>
    /// A throw leaves at 1.5 times the hand's speed: 1.5 gives 225 and 0.7 gives 105. A hand at 1.5
    /// throws even with the tool at rest, one at 0.7 needs a tool at 2 and not 1, and one at 0.6
    /// drops it however fast the tool is.
    /// </summary>
    [Theory]
    [InlineData(1.5f, 0, "thrown 225, gone")]
    [InlineData(0.7f, 2, "thrown 105, gone")]
    [InlineData(0.7f, 1, "dropped")]
    [InlineData(0.6f, 9, "dropped")]
    public void A_release_is_a_throw_by_the_speeds_of_hand_and_tool(float handSpeed, float toolSpeed, string heard)
    {
        _tool.OnGrab();
        Assert.False(_tool.Find<NetworkTransform>()!.Enabled);
        _tool.OnRelease(Vector3.UnitZ * handSpeed, default);
        _tool.Find<RigidBody>()!.IsKinematic = false;
        // The tool's speed is set along X, across the hand's Z, so it can affect the decision
        // without showing in the Z speed that is noted.
        _tool.Find<RigidBody>()!.Velocity = Vector3.UnitX * toolSpeed;
        _test.Seconds(1);
        Assert.Equal(heard, string.Join(", ", _heard));
        Assert.Equal(heard == "dropped", _tool.SceneObject.Active && _tool.Find<NetworkTransform>()!.Enabled);
    }

    [Theory]
    [InlineData(PostThrowAction.Nothing, true, false)]
    [InlineData(PostThrowAction.Deactivate, false, false)]
    [InlineData(PostThrowAction.Destroy, false, false)]
    [InlineData(PostThrowAction.ReturnToStart, true, true)]
    public void No_hand_catches_it_in_flight_and_then_it_ends_as_it_is_set_to(PostThrowAction action, bool stays, bool isHome)
    {
        _tool.postThrowAction = action;
        Throw(seconds: 0.2f);
        // After 0.2 seconds the tool is still flying, so this grab must be ignored and must not
        // stop the action that follows the flight.
        _tool.OnGrab();
        Assert.False(_tool.IsGrabbed);
        _test.Seconds(1);

        Assert.Equal(stays, !_tool.IsDestroyed && _tool.SceneObject.Active);
        Assert.Equal(!stays, _heard.Contains("gone"));
        // A deactivated or destroyed tool has no resting state left to check.
        if (!stays) return;
        Assert.False(_tool.IsThrown);
        Assert.Equal(isHome, _tool.Transform.Parent == _home && _tool.Transform.Position == Vector3.One);
    }

    /// <summary>
    /// The flight ends with the tool deactivated, and Reactivate must bring it back in both cases.
    /// Only the parent differs: below "LocationsPen" it must not hang.
    /// </summary>
    [Theory]
    [InlineData("Holster", true)]
    [InlineData("LocationsPen", false)]
    public void It_is_recalled_below_any_point_but_a_marker_of_the_tablet(string name, bool hangsThere)
    {
        var point = new SceneObject(name).Transform;
        Throw(seconds: 1);
        _tool.Reactivate(point);
        Assert.True(_tool.SceneObject.Active && _tool.Find<NetworkTransform>()!.Enabled);
        Assert.Equal(hangsThere, _tool.Transform.Parent == point && _tool.Transform.LocalPosition == default);
    }

    private void Throw(float seconds)
    {
        _tool.OnGrab();
        // A hand speed of 3 is well above what the release cases need, so this is a throw whatever
        // the tool's own speed.
        _tool.OnRelease(Vector3.UnitZ * 3, default);
        _test.Seconds(seconds);
    }
}

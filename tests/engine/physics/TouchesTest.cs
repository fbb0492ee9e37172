/*
 * Checks which trigger and collision events are told, to whom, and in which order. Listening names
 * an object and gives it a Listener, which writes each event as a short sentence into the shared
 * list Told. After empties that list, runs some frames and returns what was written in them, so a
 * test changes the scene first and then compares the sentences of the next frames. Most
 * comparisons are exact, so an extra or missing event fails them too.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.Tests.Collisions.Things;

namespace Kovra.Tests.Collisions;

public sealed class TouchesTest : IDisposable
{
    private readonly TestWorld _test = new();
    /// <summary>
    /// Static so that the listeners can write to it without knowing the test. It outlives each test
    /// instance, which is why the constructor empties it.
    /// </summary>
    private static readonly List<string> Told = [];

    public TouchesTest() => Told.Clear();
    public void Dispose() => _test.Dispose();

    private sealed class Listener : Behaviour
    {
        protected override void OnTriggerEntered(Collider other) => Note("entered", other.SceneObject);
        protected override void OnTriggerStayed(Collider other) => Note("stayed", other.SceneObject);
        protected override void OnTriggerLeft(Collider other) => Note("left", other.SceneObject);
        protected override void OnCollisionStarted(Collision collision) => Note("hit", collision.SceneObject);
        protected override void OnCollisionStayed(Collision collision) => Note("touches", collision.SceneObject);
        protected override void OnCollisionEnded(Collision collision) => Note("parted", collision.SceneObject);
        private void Note(string what, SceneObject other) => Told.Add($"{Name} {what} {other.Name}");
    }

    private static T Listening<T>(T collider, string name) where T : Collider
    {
        collider.SceneObject.Name = name;
        collider.SceneObject.Add<Listener>();
        return collider;
    }

    /// <summary>What was told since the last time.</summary>
    private string[] After(int frames)
    {
        Told.Clear();
        _test.Frames(frames);
        return [.. Told];
    }

    [Fact]
    public void A_character_and_a_zone_without_any_body_tell_each_other()
    {
        Floor();
        Listening(Box(new Vector3(3, 1, 0), new Vector3(2), trigger: true), "Zone");
        var person = Listening(Person(default), "Person");
        // The person listens as well and stands on the floor, yet nothing is told: a character's
        // contact with the ground does not count as a collision here.
        Assert.Empty(After(3));

        person.Transform.Position = new Vector3(3, 0, 0); // As the network moves the copies of others.
        Assert.Equal(["Zone entered Person", "Person entered Zone"], After(1));
        Assert.Equal(["Zone stayed Person", "Person stayed Zone"], After(1));

        // Carried along: off, moved and on again within a frame is no leaving.
        person.Enabled = false;
        person.Transform.Position += new Vector3(0.1f, 0, 0);
        person.Enabled = true;
        Assert.Equal(["Zone stayed Person", "Person stayed Zone"], After(1));

        person.Transform.Position = default;
        Assert.Equal(["Zone left Person", "Person left Zone"], After(1));
        Assert.Empty(After(1));
    }

    /// <summary>As a runner does at five frames a second.</summary>
    [Fact]
    public void Whoever_crosses_a_zone_in_a_single_step_has_been_in_it()
    {
        Listening(Box(new Vector3(0, 1, 1), new Vector3(2, 2, 0.1f), trigger: true), "Door");
        var person = Person(default);
        person.SceneObject.Name = "Person";
        Assert.Empty(After(1));
        // The door is 0.1 thick at z = 1. The person, with a radius of 0.4, overlaps it neither at
        // 0 nor at 2, so both events can come only from the way between.
        person.Move(new Vector3(0, 0, 2));
        Assert.Equal(["Door entered Person", "Door left Person"], After(5));

        person.Transform.Position = default; // A teleport leads through nothing.
        // This move has to start from the new place; a path drawn from the old one at z = 2 would
        // lead through the door.
        person.Move(new Vector3(2, 0, 0));
        Assert.Empty(After(5));
    }

    [Theory]
    [InlineData("switched off")]
    [InlineData("deactivated")]
    [InlineData("destroyed")]
    [InlineData("made solid")]
    public void Whoever_disappears_from_a_zone_has_left_it(string how)
    {
        var zone = Listening(Box(default, new Vector3(2), trigger: true), "Zone");
        var person = Person(default);
        person.SceneObject.Name = "Person";
        Assert.Equal(["Zone entered Person"], After(1));
        if (how == "switched off") person.Enabled = false;
        else if (how == "deactivated") person.SceneObject.ActiveSelf = false;
        else if (how == "destroyed") person.SceneObject.DestroyNow();
        else zone.IsTrigger = false;
        // One event and no more: a zone made solid does not add a hit, and a destroyed person can
        // still be named.
        Assert.Equal(["Zone left Person"], After(1));
    }

    [Fact]
    public void What_neither_a_body_nor_a_character_moves_is_not_reported()
    {
        Listening(Box(default, new Vector3(2), trigger: true), "Zone");
        var door = Box(default, Vector3.One);
        Assert.Empty(After(2));
        door.SceneObject.Name = "Door";
        door.SceneObject.Add<RigidBody>(body => body.IsKinematic = true);
        Assert.Equal(["Zone entered Door", "Zone stayed Door"], After(2));
        // The box still lies in the zone; losing its body is enough to end the contact.
        door.Find<RigidBody>()!.DestroyNow();
        Assert.Equal(["Zone left Door"], After(2));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_zone_made_of_a_mesh_counts_its_inside(bool convex)
    {
        Listening(new SceneObject("Zone").Add<MeshCollider>(zone =>
            (zone.Mesh, zone.Convex, zone.IsTrigger) = (BoxMesh(new Vector3(10)), convex, true)), "Zone");
        // The zone reaches 5 to each side, so the person touches none of its faces and only the
        // volume can count. Moved to 7, its near side is at 6.6, outside.
        var person = Person(default);
        person.SceneObject.Name = "Person";
        Assert.Equal(["Zone entered Person", "Zone stayed Person"], After(2));
        person.Transform.Position = new Vector3(7, 0, 0);
        Assert.Equal(["Zone left Person"], After(2));
    }

    [Fact]
    public void A_falling_body_hits_touches_and_parts()
    {
        Listening(Floor(), "Floor");
        var box = Box(new Vector3(0, 0.6f, 0), Vector3.One);
        box.SceneObject.Name = "Crate";
        var body = Falling(box);
        // The crate starts 0.1 above the floor and needs about 0.14 s, or 7 frames, to land. That
        // leaves some 290 of the 300 frames for touching, hence the bound of 280 below.
        var told = After(300);
        Assert.Equal("Floor hit Crate", told[0]);
        // It goes on while the crate sleeps.
        Assert.True(told.Length > 280 && told.Skip(1).All(each => each == "Floor touches Crate"), string.Join(", ", told.Distinct()));
        body.PushImpulse(new Vector3(0, 5, 0));
        Assert.Equal("Floor parted Crate", After(5)[^1]);
    }

    [Fact]
    public void A_body_hears_of_what_its_parts_touch()
    {
        Floor().SceneObject.Name = "Floor";
        var hammer = new SceneObject("Hammer");
        var head = new SceneObject("Head", hammer.Transform);
        head.Add<SphereCollider>();
        hammer.Transform.Position = new Vector3(0, 0.5f, 0);
        hammer.Add<RigidBody>();
        // The listener sits beside the body, while the collider is on the head, so the event has
        // to travel up to the body's object.
        hammer.Add<Listener>();
        Assert.Contains("Hammer hit Floor", After(10));
    }

    private sealed class Failing : Behaviour
    {
        protected override void OnTriggerEntered(Collider other) => throw new InvalidOperationException("no zone today");
    }

    [Fact]
    public void A_failing_listener_is_logged_and_the_next_still_hears()
    {
        _test.ExpectError("Zone (Failing): the step OnTriggerEntered failed. System.InvalidOperationException: no zone today");
        var zone = Box(default, new Vector3(2), trigger: true);
        // Failing is added before the Listener that has to hear the event after it. The expected
        // message says Zone because Listening renames the box before any frame runs.
        zone.SceneObject.Add<Failing>();
        Listening(zone, "Zone");
        Person(default).SceneObject.Name = "Person";
        Assert.Equal(["Zone entered Person"], After(1));
    }
}

/*
 * Copies a running object and checks which references lead to the copy's own parts and which are
 * shared with the original. The Cinema component holds references in an array, a list of structs,
 * a ring of plain objects and an event. The test loads it from a document, changes it while it
 * runs, copies it once and then compares the two.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Documents;

public sealed class LiveCopyTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    public sealed class Row
    {
        public SceneObject? Seat { get; set; }
        public Row? Next { get; set; }
    }

    public record struct Place(Transform Spot, int Number);

    private sealed class Cinema : Behaviour
    {
        public SceneObject[] Screens = [];
        public List<Place> Places { get; } = [];
        public Row? FirstRow { get; set; }
        public Material? Curtain;
        public SceneObject? Street { get; set; }
        public SceneEvent<int> Started { get; set; } = new();
        public Action? Ended { get; set; }
        /// <summary>
        /// Marked so that it is left out of a copy, which starts again at 0.
        /// </summary>
        [NotInScenes] public int Visitors { get; set; }
        [NotInScenes] public SceneObject? ScreenWhenCreated;
        /// <summary>
        /// Keeps what was visible at creation, which shows whether a copy has its references before
        /// OnCreated runs.
        /// </summary>
        protected override void OnCreated() => ScreenWhenCreated = Screens.FirstOrDefault();
        public void Count(int visitors) => Visitors += visitors;
    }

    [Fact]
    public void A_copy_refers_to_its_own_parts_and_shares_the_rest()
    {
        var scene = _test.World.Scenes.LoadNow("Town", Document("""
            objects:
              - name: Street
              - name: Cinema
                position: 3, 0, 0
                Cinema: { started: Count, screens: [Screen, Street], street: Street }
                children:
                  - { name: Screen, active: false, tag: screen }
            """).Make);
        var cinema = scene.FindByPath("Cinema")!.Find<Cinema>()!;
        var (screen, street) = (scene.FindByPath("Cinema/Screen")!, scene.FindByPath("Street")!);
        cinema.Places.Add(new Place(screen.Transform, 7));
        cinema.FirstRow = new Row { Seat = screen, Next = new Row { Seat = street } };
        // Closes a ring, which a copy that followed references without remembering them would
        // never get out of.
        cinema.FirstRow.Next.Next = cinema.FirstRow;
        cinema.Curtain = new Material("plain");
        cinema.Started.AddListener(_ => Assert.Fail("What was added while running is not copied."));
        cinema.Ended = () => { };
        cinema.Visitors = 5;

        var copy = cinema.SceneObject.Copy(new Vector3(0, 0, 9), Quaternion.Identity).Find<Cinema>()!;

        var ownScreen = copy.Transform.FindChild("Screen")!.SceneObject;
        Assert.NotSame(screen, ownScreen);
        Assert.Equal(("screen", false), (ownScreen.Tag, ownScreen.ActiveSelf));
        // The reference already led to the copy's own screen when OnCreated ran, not to the
        // original's.
        Assert.Same(ownScreen, copy.ScreenWhenCreated);
        Assert.Equal([ownScreen, street], copy.Screens);
        Assert.Equal([new Place(ownScreen.Transform, 7)], copy.Places);
        Assert.Same(ownScreen, copy.FirstRow!.Seat);
        Assert.Same(street, copy.FirstRow.Next!.Seat);
        // The ring is closed within the copy and does not lead back to the original's rows.
        Assert.Same(copy.FirstRow, copy.FirstRow.Next.Next);
        Assert.Same(cinema.Curtain, copy.Curtain);
        Assert.Same(street, copy.Street);
        Assert.Equal((0, null), (copy.Visitors, copy.Ended));
        copy.Started.Invoke(3);
        // The listener written in the document came along and calls the copy's Count with 3, while
        // the original keeps its 5. The one added while running would have failed the test.
        Assert.Equal((5, 3), (cinema.Visitors, copy.Visitors));
        Assert.Equal((new Vector3(3, 0, 0), new Vector3(0, 0, 9)), (cinema.Transform.Position, copy.Transform.Position));
    }

    private static SceneDocument Document(string text) =>
        new Resources(new TestFiles(("Town.scene.yaml", text))).Load<SceneDocument>("Town")!;
}

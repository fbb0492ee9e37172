/*
 * Passes one tile from Mina to Jonas and on into a socket. Take does both pick-ups, and WaitUntil
 * asks about the tile alone, in whichever window it is given. After each pick-up, the release and
 * the placing, the other person's window is asked, so the chapter passes only if the state has
 * travelled between them.
 */
namespace Kovra.Launcher;

/// <summary>One takes a tile from the board and hands it to the other, who puts it into a socket.</summary>
internal static class ThingsChapter
{
    private const string Tile = "Tile board/Sun tile";
    private const string Socket = "Tile board/Board/Socket 2";

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Atrium);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        var (hers, his) = (Visitor.Player(1), Visitor.Player(2));
        // By way of the middle of the hall, where nothing stands in the way.
        mina.WalkTo(hers, "Start 2", metres: 2);
        mina.StandBefore(hers, Tile, least: 1.7f, most: 2.8f);
        Take(mina, hers, witness: jonas);
        mina.Do("tap", new { key = "R" });
        tour.Show(mina, "rings", "Mina holds a tile, to turn it");
        mina.Do("tap", new { key = "R" });

        jonas.WalkTo(his, "Start 1", metres: 2);
        jonas.StandBefore(his, hers, least: 2.9f, most: 3.7f);
        mina.LookAt(hers, his, degreesDown: 15);
        tour.Show(jonas, "offered", "She holds it out to Jonas");
        mina.Do("click");
        // The tile must be free in his own window before he goes up to it, or his click in Take
        // could come too early.
        WaitUntil(jonas, "NetworkGrabbableObject", "isTaken", false);
        jonas.Wait(1.5);
        jonas.StandBefore(his, Tile, least: 1.6f, most: 2.5f);
        Take(jonas, his, witness: mina);

        mina.WalkTo(hers, "Start 9", metres: 2);
        jonas.StandBefore(his, Socket, least: 0.7f, most: 1.7f);
        jonas.AimAt(his, Socket);
        jonas.Do("click");
        WaitUntil(mina, "XRSnapPlaceable", "IsSnapped", true);
        mina.LookAt(hers, Socket);
        tour.Show(mina, "snapped", "He has put it into a socket");
    }

    /// <summary>
    /// The taker must own the object and the witness must see it taken; the first alone would not
    /// show that the news has spread.
    /// </summary>
    private static void Take(Visitor taker, string own, Visitor witness)
    {
        taker.AimAt(own, Tile);
        taker.Do("click");
        WaitUntil(taker, "NetworkObject", "IsOwned", true);
        WaitUntil(witness, "NetworkGrabbableObject", "isTaken", true);
    }

    private static void WaitUntil(Visitor visitor, string component, string member, bool value) =>
        visitor.Do("wait", new { @object = Tile, component, member, @is = value });
}

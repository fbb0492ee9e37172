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
        StandBefore(mina, hers, Tile, least: 1.7f, most: 2.8f);
        Take(mina, hers, witness: jonas);
        mina.Do("tap", new { key = "R" });
        tour.Show(mina, "rings", "Mina holds a tile, to turn it");
        mina.Do("tap", new { key = "R" });

        jonas.WalkTo(his, "Start 1", metres: 2);
        StandBefore(jonas, his, hers, least: 2.9f, most: 3.7f);
        mina.LookAt(hers, his, degreesDown: 15);
        tour.Show(jonas, "offered", "She holds it out to Jonas");
        mina.Do("click");
        WaitUntil(jonas, "NetworkGrabbableObject", "isTaken", false);
        jonas.Wait(1.5);
        StandBefore(jonas, his, Tile, least: 1.6f, most: 2.5f);
        Take(jonas, his, witness: mina);

        mina.WalkTo(hers, "Start 9", metres: 2);
        StandBefore(jonas, his, Socket, least: 0.7f, most: 1.7f);
        jonas.AimAt(his, Socket);
        jonas.Do("click");
        WaitUntil(mina, "XRSnapPlaceable", "IsSnapped", true);
        mina.LookAt(hers, Socket);
        tour.Show(mina, "snapped", "He has put it into a socket");
    }

    /// <summary>Also steps back: from too near, the look does not reach down to the floor.</summary>
    private static void StandBefore(Visitor visitor, string own, string thing, float least, float most)
    {
        const float SecondsPerMetre = 0.08f, MostSteps = 40;
        for (var step = 0; step < MostSteps; step++)
        {
            visitor.LookAt(own, thing);
            var distance = ((visitor.PlaceOf(thing) - visitor.PlaceOf(own)) with { Y = 0 }).Length();
            if (distance >= least && distance <= most) return;
            var ahead = distance - (least + most) / 2;
            visitor.Do("tap", new { key = ahead > 0 ? "W" : "S", seconds = MathF.Abs(ahead) * SecondsPerMetre });
            visitor.Wait(0.4);
        }
        throw visitor.Process.Failure($"does not get to stand before {thing}.");
    }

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

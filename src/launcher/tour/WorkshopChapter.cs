/*
 * Scripts one chapter of a tour in which two visitors work with the same board and panel. Play
 * leads them through fetching two parts, pressing the panel and answering a question, and between
 * these steps it waits for tasks 2 to 5 to be marked on the board. A step must not be moved ahead
 * of the wait that it builds on.
 */
namespace Kovra.Launcher;

/// <summary>Mina and Jonas start the generator together: each fetches a part.</summary>
internal static class WorkshopChapter
{
    private const string Board = "Board/Sheet/Contents", Controls = "Generator/Panel/Controls";

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Workshop);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        var (hers, his) = (Visitor.Player(1), Visitor.Player(2));
        tour.Show(mina, "arrival", "What there is to do");
        Fetch(mina, hers, "Fuel can", "Generator/Fuel place");
        Fetch(jonas, his, "Spark plug", "Generator/Plug place");
        ExpectDone(mina, tasks: 2);

        // Each on their own side, so that none stands in the way of the other.
        jonas.StandBefore(his, Controls, least: 1, most: 2.6f);
        jonas.AimAt(his, Controls);
        for (var press = 0; press < 6; press++) jonas.Click($"{Controls}/More");
        ExpectDone(mina, tasks: 3);
        mina.StandBefore(hers, Board, least: 1.2f, most: 2.8f);
        mina.AimAt(hers, Board);
        tour.Show(mina, "question", "Mina has a question to answer");
        mina.Click($"{Board}/Answers/YesButton");
        ExpectDone(jonas, tasks: 4);

        jonas.Click($"{Controls}/Start");
        ExpectDone(mina, tasks: 5);
        mina.WalkTo(hers, "Start 8", metres: 1);
        mina.LookAt(hers, "Generator", degreesDown: 0);
        tour.Show(mina, "running", "The generator runs");
    }

    private static void Fetch(Visitor visitor, string own, string part, string place)
    {
        visitor.StandBefore(own, part, least: 1.2f, most: 2.7f);
        visitor.AimAt(own, part);
        visitor.Do("click");
        // The click takes effect through a change of state, so the visitor goes on to the place
        // once the part counts as owned.
        visitor.WaitUntil(part, "NetworkObject", "IsOwned", true);
        visitor.StandBefore(own, place, least: 0.9f, most: 1.8f);
        visitor.AimAt(own, place);
        visitor.Do("click");
        visitor.WaitUntil(part, "XRSnapPlaceable", "IsSnapped", true);
    }

    /// <summary>
    /// Asked of the visitor who did not take the last step: Jonas places the plug and Mina waits
    /// for task 2, so the result must show for her as well.
    /// </summary>
    private static void ExpectDone(Visitor visitor, int tasks) => visitor.WaitUntil($"{Board}/Task {tasks}/Mark", "Label", "Text", "✓");
}

/*
 * Takes Mina and Jonas through the cinema: each opens the 360 view with Y, Jonas switches the film
 * with 2, and Y brings the room back. WaitForFilm holds the pictures until the film in question
 * can be seen, and the chapter ends with Mina leaving her seat and the space.
 */
namespace Kovra.Launcher;

/// <summary>Two people are seated in the cinema, and watch its films all around them.</summary>
internal static class CinemaChapter
{
    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Cinema);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        tour.Show(mina, "seated", "Mina is seated in the cinema");

        mina.Do("tap", new { key = "Y" });
        jonas.Do("tap", new { key = "Y" });
        WaitForFilm(mina, 0);
        tour.Show(mina, "sea", "She opens the 360 view");

        jonas.Do("tap", new { key = "2" });
        WaitForFilm(mina, 1);
        WaitForFilm(jonas, 1);
        jonas.LookAt(Visitor.Player(2), Visitor.Player(1), degreesDown: -5);
        tour.Show(mina, "lanterns", "Jonas has chosen the other film");
        tour.Show(jonas, "jonas-sees-mina", "He sees her in it");

        mina.Do("tap", new { key = "Y" });
        jonas.Do("tap", new { key = "Y" });
        tour.Show(jonas, "room-again", "The room is back");

        // On these seats the key of the tablet does nothing.
        mina.Do("tap", new { key = "Space" });
        // Asked of Jonas's client, so that Mina leaves only after her standing up has reached him
        // too.
        jonas.WaitUntil("Cinema/Lounger 1/Seat", "NetworkSit", "HasOwner", false);
        mina.Leave();
    }

    private static void WaitForFilm(Visitor visitor, int index)
    {
        // The index comes first, because IsPrepared alone does not tell which film is prepared.
        visitor.WaitUntil("Cinema/Films", "Network360VideoController", "CurrentVideoIndex", index);
        visitor.WaitUntil("Cinema/Films", "Network360VideoController", "IsPrepared", true);
    }
}

/*
 * Walks Mina through sign-in, dashboard and spaces with one picture at each stop, after printing
 * the servers' accounts on the error stream.
 */
namespace Kovra.Launcher;

/// <summary>From the first screen to the list of spaces.</summary>
internal static class LobbyChapter
{
    public static void Play(Tour tour)
    {
        Console.Error.WriteLine($"\n{tour.Stage.Servers.Accounts}\n");
        var mina = tour.Mina;
        mina.WaitFor("AuthPanel");
        tour.Show(mina, "sign-in", "The first screen");
        mina.SignIn();
        tour.Show(mina, "dashboard", "Mina has signed in");
        mina.OpenSpaces();
        tour.Show(mina, "spaces", "Her spaces");
    }
}

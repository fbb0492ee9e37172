/*
 * Plays a host's tools against a guest: Mina works the tablet, and the effects are mostly checked
 * or shown in Jonas's client. He walks away first, so that gathering has a distance to undo, and
 * the steps after it rely on the tablet staying open until the last tap of T.
 */
namespace Kovra.Launcher;

/// <summary>Mina, who hosts the Garden, gathers Jonas, resets the room and waves.</summary>
internal static class HostChapter
{
    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Garden);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        var (hers, his) = (Visitor.Player(1), Visitor.Player(2));
        // This way lies no private circle, in which she would lose sight of him.
        jonas.WalkTo(his, "Stage", metres: 14);

        mina.Do("tap", new { key = "T" });
        mina.Click("App_Settings");
        mina.Click("Tab_Admin");
        mina.Click("Button_Gather");
        // The text must match exactly. With two people in the room, 1/1 means that Mina is not
        // counted herself.
        mina.WaitUntil("Result", "Label", "Text", "Gather complete — teleported 1/1 player(s).");
        tour.Show(jonas, "told", "Jonas reads why he is here", atOnce: true);
        tour.Show(mina, "gathered", "Mina has gathered Jonas");
        // The message alone would not prove that he has moved, so the distance is measured as
        // well.
        if (Distance() > 5) throw new LaunchException("Jonas was gathered, but is still far from Mina.");
        mina.Click("Button_Reset");
        mina.Wait(0.5);
        mina.Click("Question");
        tour.Show(mina, "reset", "She has reset the room");

        jonas.LookAt(his, hers, degreesDown: 0);
        mina.Click("Button_Stickers");
        mina.Wait(0.5);
        mina.Click("StickerBtn_Wave");
        tour.Show(jonas, "wave", "She waves");
        mina.Wait(1);
        mina.Click("StickerBtn_Heart");
        jonas.WaitFor("Emoji_Heart");
        tour.Show(jonas, "heart", "And sends a heart", atOnce: true);
        mina.Click("Button_Home");
        mina.Do("tap", new { key = "T" });

        // Both places are read from Jonas's client, so this is the distance as he sees it.
        float Distance() => (jonas.PlaceOf(his) - jonas.PlaceOf(hers)).Length();
    }
}

namespace Kovra.Launcher;

/// <summary>The main road without anybody at the keys: two people sign in and meet, and pictures show what they saw.</summary>
public static class Tour
{
    public static int Take()
    {
        using var stage = new Rehearsal("tour");
        Console.Error.WriteLine($"\n{stage.Servers.Accounts}\n");
        var (mina, jonas) = (stage.Open(DemoPerson.Mina), stage.Open(DemoPerson.Jonas));

        mina.WaitFor("AuthPanel");
        Show(mina, "1-sign-in", "The first screen");
        mina.SignIn();
        Show(mina, "2-dashboard", "Mina has signed in");
        mina.OpenSpaces();
        Show(mina, "3-spaces", "Her spaces");
        mina.EnterAtrium();
        Show(mina, "4-atrium", "She stands in the atrium");

        jonas.SignIn();
        jonas.OpenSpaces();
        jonas.EnterAtrium();
        jonas.Do("tap", new { key = "W", seconds = 0.2 });
        mina.WaitForAvatar(Visitor.Player(2), DemoPerson.Jonas.Avatar);
        jonas.WaitForAvatar(Visitor.Player(1), DemoPerson.Mina.Avatar);
        mina.LookAt(Visitor.Player(1), Visitor.Player(2));
        jonas.LookAt(Visitor.Player(2), Visitor.Player(1));
        Show(mina, "5-mina-sees-jonas", "Jonas has come in");
        Show(jonas, "6-jonas-sees-mina", "What he sees");
        return 0;

        void Show(Visitor visitor, string name, string what)
        {
            // For pictures that fade in, and eyes that get used to the light.
            visitor.Wait(1);
            Console.WriteLine($"{what + ":",-26} {visitor.SavePicture(Path.Combine(stage.Folder, $"{name}.png"))}");
        }
    }
}

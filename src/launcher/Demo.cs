namespace Kovra.Launcher;

/// <summary>Somebody whom the local backend knows from its first start.</summary>
public sealed record DemoPerson(string Name, string Number, int Avatar)
{
    public const string Password = "kovra-demo";

    /// <summary>Where the others find this person. David is in another team than they are.</summary>
    public string MeetsIn { get; private init; } = "the same space";

    public static DemoPerson Mina { get; } = new("Mina", "09123456789", 1);
    public static DemoPerson Jonas { get; } = new("Jonas", "09120000002", 2);
    public static DemoPerson Sara { get; } = new("Sara", "09120000003", 3);
    public static DemoPerson David { get; } = new("David", "09120000006", 6) { MeetsIn = "the Kovra plaza" };
}

/// <summary>The numbers of the local backend's spaces that Mina and all of her team find in their lists.</summary>
public static class DemoSpace
{
    public const int Atrium = 1;
    public const int Garden = 2;
    public const int Cinema = 8;
    public const int Playground = 9;
    public const int Workshop = 10;
}

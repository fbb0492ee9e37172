namespace Kovra.Launcher;

/// <summary>Somebody whom the local backend knows from its first start.</summary>
public sealed record DemoPerson(string Name, string Number, int Avatar)
{
    public const string Password = "kovra-demo";

    public static DemoPerson Mina { get; } = new("Mina", "09123456789", 1);
    public static DemoPerson Jonas { get; } = new("Jonas", "09120000002", 2);
    public static DemoPerson Sara { get; } = new("Sara", "09120000003", 3);
    public static DemoPerson David { get; } = new("David", "09120000006", 6);
}

/// <summary>A room in which the local backend's spaces and meetings are held.</summary>
public sealed record DemoRoom(string Name, int UsualPort, int MostPlayers)
{
    public static DemoRoom[] All { get; } = [new("Atrium", 7777, 20), new("Garden", 7778, 40)];
}

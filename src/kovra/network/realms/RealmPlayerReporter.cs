using Kovra.Engine;

/// <summary>Tells the server in which realm the local player stands. While no room has realms it has nothing to tell.</summary>
public sealed class RealmPlayerReporter : Behaviour
{
    public static void ForceReport(NetworkBasePlayer player) { }
}

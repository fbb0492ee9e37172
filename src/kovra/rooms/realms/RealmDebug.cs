/// <summary>Tells the log about realms, for whoever switches it on.</summary>
public static class RealmDebug
{
    public static bool Enabled { get; private set; }

    public static void SetEnabled(bool enabled) => Enabled = enabled;

    public static void Log(string message)
    {
        if (Enabled) Kovra.Engine.Log.Info($"[Realm] {message}");
    }

    public static string DescribeRealm(int id) => id <= 0 ? "solo (no realm)" : $"realm {id}";
}

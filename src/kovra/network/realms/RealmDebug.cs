/// <summary>Tells the log about realms, for whoever switches it on.</summary>
public static class RealmDebug
{
    public static bool Enabled { get; set; }

    public static void Log(string message)
    {
        if (Enabled) Kovra.Engine.Log.Info($"[Realm] {message}");
    }
}

namespace Kovra.Netcode;

/// <summary>
/// Short numbers that stand for names on the wire. Both ends compute them from the same text, so nobody keeps a list.
/// Two names can meet in one number: whoever registers them has to check.
/// </summary>
public static class WireId
{
    /// <summary>Of a command or call, from its whole signature: "System.Void Door::CmdOpen(System.Int32)".</summary>
    public static ushort OfCall(string signature) => (ushort)Hash(signature);

    /// <summary>Of a message, from the full name of its type; a nested type is "Outer+Inner".</summary>
    public static ushort OfMessage(string typeName)
    {
        var hash = Hash(typeName);
        return (ushort)(hash ^ hash >> 16);
    }

    /// <summary>FNV-1a over the low byte of each character.</summary>
    public static uint Hash(string text)
    {
        var hash = 0x811C9DC5;
        foreach (var letter in text) hash = (hash ^ (byte)letter) * 0x01000193;
        return hash;
    }
}

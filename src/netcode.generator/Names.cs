/*
 * Holds the full names that symbols are compared with as text, so a type renamed or moved in the
 * layer must be changed here too.
 */
namespace Kovra.Netcode.Generator;

/// <summary>The types of the layer that the generator looks for.</summary>
static class Names
{
    public const string Synced = "Kovra.Netcode.SyncedAttribute";
    public const string Command = "Kovra.Netcode.CommandAttribute";
    public const string ClientCall = "Kovra.Netcode.ClientCallAttribute";
    public const string TargetCall = "Kovra.Netcode.TargetCallAttribute";
    public const string NetworkMessage = "Kovra.Netcode.NetworkMessageAttribute";
    public const string NetworkComponent = "Kovra.Netcode.NetworkComponent";
    public const string NetworkConnection = "Kovra.Netcode.NetworkConnection";
    public const string NetworkObject = "Kovra.Netcode.NetworkObject";
    /// <summary>
    /// Compared by its beginning, since the metadata name of a generic type ends in a backtick and
    /// its arity.
    /// </summary>
    public const string SyncedDictionary = "Kovra.Netcode.SyncedDictionary";
}

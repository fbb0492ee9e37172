namespace Kovra.Netcode;

// What the layer's own two halves say to each other, besides calls, states and poses.

/// <summary>
/// Server: you are in. The scene is empty where everybody keeps the scene they started with; the run is another number after
/// each start of the server.
/// </summary>
[NetworkMessage] internal partial struct Accepted { public int connection; public string scene; public double time; public ulong run; }

/// <summary>Client: the scene stands, show me what is in it.</summary>
[NetworkMessage] internal partial struct ReadyMessage;

/// <summary>Client: I want my player.</summary>
[NetworkMessage] internal partial struct AddPlayerMessage;

/// <summary>Server: everybody goes to this scene, and sees nothing until they are ready there.</summary>
[NetworkMessage] internal partial struct SceneMessage { public string name; }

/// <summary>Client: I have heard of the new scene; what I ask for from now on is meant for it.</summary>
[NetworkMessage] internal partial struct SceneHeard;

/// <summary>Server: what appears between these two appears at one moment.</summary>
[NetworkMessage] internal partial struct SpawnsBegin;
[NetworkMessage] internal partial struct SpawnsEnd;

/// <summary>Server: the object left your view, or the world.</summary>
[NetworkMessage] internal partial struct GoneMessage { public uint id; }

/// <summary>Server: the object changed hands. No connection has the number 0 except the host's own.</summary>
[NetworkMessage] internal partial struct OwnerMessage { public uint id; public int owner; }

/// <summary>Client: my clock. Server: the same, with its own.</summary>
[NetworkMessage] internal partial struct PingMessage { public double clientTime; }
[NetworkMessage] internal partial struct PongMessage { public double clientTime; public double serverTime; }

/// <summary>Kinds that are written and read by hand, because they are many or hold parts of different make.</summary>
internal static class MessageKind
{
    public static readonly ushort Spawn = WireId.OfMessage("Kovra.Netcode.Spawn");
    public static readonly ushort Changes = WireId.OfMessage("Kovra.Netcode.Changes");
    public static readonly ushort Call = WireId.OfMessage("Kovra.Netcode.Call");
    public static readonly ushort Poses = WireId.OfMessage("Kovra.Netcode.Poses");
    public static readonly ushort Stream = WireId.OfMessage("Kovra.Netcode.Stream");
    public static readonly ushort StreamRests = WireId.OfMessage("Kovra.Netcode.StreamRests");
    public static readonly ushort ExactPose = WireId.OfMessage("Kovra.Netcode.ExactPose");
}

using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The voice zones of a room. So far it only knows which point of a player counts.</summary>
public sealed class VoiceZoneManager : Behaviour
{
    public static Vector3 GetPlayerZoneSamplePosition(NetworkObject? identity) =>
        (identity?.Find<NetworkTransform>()?.Target ?? identity?.Transform)?.Position ?? Vector3.Zero;
}

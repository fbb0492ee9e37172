using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The realms of a room. There are none yet, so every place lies in realm 0.</summary>
public sealed class RealmZoneManager : Behaviour
{
    public static int ResolveRealmForPlayer(NetworkObject? identity) => 0;

    public static Vector3 GetPlayerRealmSamplePosition(NetworkObject? identity) => VoiceZoneManager.GetPlayerZoneSamplePosition(identity);
}

using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>Puts containers into the room whose content every client then downloads. So it bounds how often, and how many.</summary>
public abstract partial class SharedFileSpawner : NetworkComponent
{
    /// <summary>A guest gets so many at once, and then one every few seconds.</summary>
    public const int SpawnsAtOnce = 6, SecondsPerSpawn = 3;

    public const string TooFast = "That was a lot at once. Try again in a few seconds.";
    public const string TooMany = "There is no room for more of these. Delete one first.";

    /// <summary>Without a spawn point: metres ahead of the player, and then this much further.</summary>
    public float spawnDistance = 2;
    public Vector3 spawnOffset = new(0, 1.5f, 0);

    private readonly GuestAllowance _spawns = new(SpawnsAtOnce, 1.0 / SecondsPerSpawn);
    private readonly GuestAllowance _answers = new(atOnce: 3, perSecond: 1);

    /// <summary>On the client that asked: <see cref="TooFast"/> or <see cref="TooMany"/>, which the languages translate.</summary>
    [NotInScenes] public SceneEvent<string> Refused { get; } = new();

    [TargetCall] private partial void TargetRefuse(NetworkConnection target, bool isFull);

    /// <summary>Inside a command, after the right was tested. Tells a sender who has met a limit.</summary>
    protected bool Admits(string? url, Vector3 position, Quaternion rotation, bool isFull)
    {
        var isOneLine = url == null || url.Length <= SharedAddress.Longest && !url.Any(char.IsControl);
        if (!isOneLine || !SpawnPlace.IsSound(Sender, position, rotation)) return false;
        if (!isFull && _spawns.TryTake(Sender)) return true;
        if (_answers.TryTake(Sender)) TargetRefuse(Sender!, isFull);
        return false;
    }

    private void RunTargetRefuse(NetworkConnection target, bool isFull)
    {
        var reason = isFull ? TooMany : TooFast;
        Log.Warning($"[{GetType().Name}] {reason}");
        Refused.Invoke(reason);
    }
}

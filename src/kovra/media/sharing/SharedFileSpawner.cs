using System.Numerics;
using Kovra.Engine;

namespace Kovra.Network;

/// <summary>Puts containers into the room whose content every client then downloads. So it bounds how often, and how many.</summary>
public abstract class SharedFileSpawner(int secondsPerSpawn = SharedFileSpawner.SecondsPerSpawn) : PlacingSpawner
{
    /// <summary>A guest gets so many at once, and then one every few seconds. Models are the larger files.</summary>
    public const int SpawnsAtOnce = 6, SecondsPerSpawn = 3, SecondsPerModel = 15;

    private readonly GuestAllowance _spawns = new(SpawnsAtOnce, 1.0 / secondsPerSpawn);
    private string? _awaited, _awaitedBefore;

    /// <summary>
    /// On the client that asked: what shows the file, and what is wrong with it, as one of <see cref="MediaErrors"/> or
    /// <see cref="ModelErrors"/>. Empty if all went well.
    /// </summary>
    [NotInScenes] public SceneEvent<SceneObject, string> Arrived { get; } = new();

    /// <summary>Called for every container. What the sender sees of it is what the others see, since each client opens it itself.</summary>
    internal void Tell(SceneObject container, string? url, string error)
    {
        if (url == null || url != _awaited) return;
        _awaited = null;
        OnArrived(container);
        Arrived.Invoke(container, error);
    }

    /// <summary>Before the sender is told.</summary>
    protected virtual void OnArrived(SceneObject container) { }

    private protected void Await(string url) => (_awaitedBefore, _awaited) = (_awaited, url);

    // The file before the one that was refused may still be on its way.
    protected override void OnStartClient() => Refused.AddListener(_ => _awaited = _awaitedBefore);

    /// <summary>Inside a command, after the right was tested. Tells a sender who has met a limit.</summary>
    protected bool Admits(string? url, Vector3 position, Quaternion rotation, bool isFull)
    {
        var isOneLine = url == null || url.Length <= SharedAddress.Longest && !url.Any(char.IsControl);
        if (!isOneLine || !SpawnPlace.IsSound(Sender, position, rotation)) return false;
        if (!isFull && _spawns.TryTake(Sender)) return true;
        Refuse(Sender, isFull);
        return false;
    }
}

using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Spawns templates by name. So far only what the server does for a headset's confetti: no client can ask it yet.</summary>
public sealed class NetworkObjectSpawner : Behaviour
{
    public List<Template> spawnableTemplates = [];

    public static NetworkObjectSpawner? Instance => Search.First<NetworkObjectSpawner>();

    /// <summary>The caller has checked the right of whoever asked.</summary>
    public void ServerSpawnObject(string name, Vector3 position, Quaternion rotation)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkObjectSpawner))) return;
        if (spawnableTemplates.Find(one => one.Name == name) is { } template) NetworkServer.Spawn(template.Instantiate(position, rotation));
        else Log.Error($"NetworkObjectSpawner: the template '{PeerText.OneLine(name)}' is not registered.");
    }
}

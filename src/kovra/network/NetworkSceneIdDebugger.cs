using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Lists the networked objects of the scene in the log, to find out where client and server disagree.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class NetworkSceneIdDebugger : Behaviour
{
    protected override void OnStarted()
    {
        var all = Search.All<NetworkObject>(alsoInactive: true);
        Log.Info($"[SceneIdDebugger] {all.Count} networked objects.");
        foreach (var thing in all)
            Log.Info($"[SceneIdDebugger] sceneId={thing.SceneId:X16}  netId={thing.NetworkId}  object='{thing.SceneObject.Path}'");
    }
}

using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Makes a template below this object, but only on the client whose player it belongs to. For screens that nobody else may
/// press, and that a full room should not build fifty times.
/// </summary>
public sealed class OwnerOnly : Behaviour
{
    public Template? template;

    /// <summary>What the other clients get in its place, if anything.</summary>
    public Template? forOthers;

    protected override void OnStarted()
    {
        if (SceneObject.FindInParents<NetworkObject>() is { IsLocalPlayer: true }) template?.Instantiate(Transform);
        else if (NetworkClient.Active) forOthers?.Instantiate(Transform);
    }
}

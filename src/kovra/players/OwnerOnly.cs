using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Makes a template below this object, but only on the client whose player it belongs to. For screens that nobody else may
/// press, and that a full room should not build fifty times.
/// </summary>
public sealed class OwnerOnly : Behaviour
{
    public Template? template;

    protected override void OnStarted()
    {
        if (SceneObject.FindInParents<NetworkObject>() is { IsLocalPlayer: true }) template?.Instantiate(Transform);
    }
}

using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Something that a desktop user aims at and clicks. Its collider lies on the layer "Interactable".</summary>
public interface Windows_IInteractable
{
    /// <summary>Runs on the client of whoever clicked. What the server has to know, the thing sends itself.</summary>
    void Interact(NetworkObject? player);

    /// <summary>What a click would do, in the user's language.</summary>
    string GetInteractionPrompt();

    bool CanInteract(SceneObject? player);
}

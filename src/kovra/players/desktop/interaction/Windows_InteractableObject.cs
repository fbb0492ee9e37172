using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The base of networked things that can be clicked. A double click counts once.</summary>
public class Windows_InteractableObject : NetworkComponent, Windows_IInteractable
{
    public string interactionPrompt = "Press E to interact";

    /// <summary>The fewest seconds between two interactions.</summary>
    public float interactionCooldown = 0.5f;

    private double lastInteractionTime;

    public virtual void Interact(NetworkObject? player)
    {
        if (interactionCooldown > Time.Now - lastInteractionTime) return;
        lastInteractionTime = Time.Now;
        OnInteract(player);
    }

    public virtual string GetInteractionPrompt() => Texts.Of(interactionPrompt);

    public virtual bool CanInteract(SceneObject? player) => true;

    protected virtual void OnInteract(NetworkObject? player) { }
}

using Kovra.Engine;
using Kovra.Scripting;

/// <summary>What a listener learns when a headset's hand or ray meets something. A hand is told as the player whose it is.</summary>
public abstract class LuaInteractionEventProxy(Interpreter script, InteractionEvent happened) : HostObject(script)
{
    public LuaSceneObjectProxy? InteractorObject => LuaSceneObjectProxy.OfNearest(Script, happened.Interactor?.SceneObject);
    public LuaSceneObjectProxy? InteractableObject => LuaSceneObjectProxy.OfNearest(Script, happened.Interactable?.SceneObject);
    public LuaSceneObjectProxy? Manager => LuaSceneObjectProxy.OfNearest(Script, happened.Manager?.SceneObject);

    private protected InteractionEvent Happened => happened;

    /// <summary>All four events carry the same record, so their name tells them apart.</summary>
    internal static LuaInteractionEventProxy Of(Interpreter script, string eventName, InteractionEvent happened) => eventName switch
    {
        nameof(Interactable.HoverEntered) => new LuaHoverEnterEventArgsProxy(script, happened),
        nameof(Interactable.HoverExited) => new LuaHoverExitEventArgsProxy(script, happened),
        nameof(Interactable.SelectExited) => new LuaSelectExitEventArgsProxy(script, happened),
        _ => new LuaSelectEnterEventArgsProxy(script, happened),
    };
}

public sealed class LuaSelectEnterEventArgsProxy(Interpreter script, InteractionEvent happened)
    : LuaInteractionEventProxy(script, happened);

public sealed class LuaSelectExitEventArgsProxy(Interpreter script, InteractionEvent happened) : LuaInteractionEventProxy(script, happened);

public sealed class LuaHoverEnterEventArgsProxy(Interpreter script, InteractionEvent happened) : LuaInteractionEventProxy(script, happened);

public sealed class LuaHoverExitEventArgsProxy(Interpreter script, InteractionEvent happened) : LuaInteractionEventProxy(script, happened)
{
    /// <summary>The hover was ended, rather than the hand taken away.</summary>
    public bool IsCanceled => Happened.IsCancelled;
}

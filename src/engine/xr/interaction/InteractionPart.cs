namespace Kovra.Engine;

/// <summary>What belongs to an <see cref="InteractionManager"/>.</summary>
public abstract class InteractionPart : Behaviour
{
    private InteractionManager? _manager;

    /// <summary>Left empty, it is the first one there is. Who changes to another lets go of everything.</summary>
    public InteractionManager? Manager
    {
        get => _manager.OrNone();
        set
        {
            if (value == _manager) return;
            if (_manager != null) LetGo(_manager);
            _manager = value;
        }
    }

    /// <summary>A manager may go with its scene, while a rig stays.</summary>
    internal InteractionManager FindManager() => Manager ??= Search.First<InteractionManager>() ?? MakeManager();

    /// <summary>Ends what is under way, as cancelled.</summary>
    private protected virtual void LetGo(InteractionManager manager) { }

    protected override void OnEnabled() => FindManager();

    protected override void OnDisabled()
    {
        if (_manager != null) LetGo(_manager);
    }

    private InteractionManager MakeManager() => new SceneObject("Interaction Manager", SceneObject.Scene).Add<InteractionManager>();
}

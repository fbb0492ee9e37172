/*
 * Spreads its settings over the subtree in two ways: a new Alpha or BlocksPointers marks the
 * layout of the root canvas as changed, while a new Interactable makes the controls below refresh
 * their state. Enabling and disabling do both.
 */
namespace Kovra.Engine;

/// <summary>Fades, locks or hides from pointers everything on and below its object.</summary>
[Requires(typeof(RectTransform)), OpenToPacks]
public sealed class OpacityGroup : Behaviour
{
    /// <summary>
    /// Clamped before it is compared, so 1.5 set over 1 counts as no change and the canvas is left
    /// alone.
    /// </summary>
    public float Alpha { get; set => Change(ref field, Math.Clamp(value, 0, 1)); } = 1;

    /// <summary>False disables all controls inside.</summary>
    public bool Interactable
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            TellControls();
        }
    } = true;

    /// <summary>False lets pointers reach what lies behind.</summary>
    public bool BlocksPointers { get; set => Change(ref field, value); } = true;

    protected override void OnEnabled() => Refresh();
    protected override void OnDisabled() => Refresh();

    private void Change<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        MarkLayoutChanged();
    }

    private void Refresh()
    {
        MarkLayoutChanged();
        TellControls();
    }

    /// <summary>
    /// Does nothing without an object, a RectTransform or a canvas above.
    /// </summary>
    private void MarkLayoutChanged() => (SceneObject?.Transform as RectTransform)?.RootCanvas?.MarkLayoutChanged();

    private void TellControls()
    {
        if (SceneObject is null) return;
        foreach (var control in SceneObject.FindAllInChildren<Control>()) control.RefreshState();
    }
}

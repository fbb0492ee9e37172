namespace Kovra.Engine;

/// <summary>Whatever cuts off what is below its object: masks and the windows of scroll views.</summary>
internal interface IMask
{
    bool IsActive { get; }
    float Corners { get; }
}

/// <summary>Cuts off what is below its object at the edge of its rectangle.</summary>
[Requires(typeof(RectTransform)), OpenToPacks]
public sealed class Mask : Behaviour, IMask
{
    public float Corners { get; set { field = value; MarkLayoutChanged(); } }

    protected override void OnEnabled() => MarkLayoutChanged();
    protected override void OnDisabled() => MarkLayoutChanged();

    private void MarkLayoutChanged() => (SceneObject?.Transform as RectTransform)?.RootCanvas?.MarkLayoutChanged();
}

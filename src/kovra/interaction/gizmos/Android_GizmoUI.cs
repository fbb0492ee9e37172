using Kovra.Engine;

/// <summary>The buttons that a phone shows while it holds a thing. There are none yet.</summary>
public sealed class Android_GizmoUI : Behaviour
{
    public SceneEvent OnDeletePressed { get; } = new();

    public void SetTabletBlocked(bool blocked) { }
}

namespace Kovra.Engine;

/// <summary>The event of a click.</summary>
public sealed class ClickEvent : SceneEvent;

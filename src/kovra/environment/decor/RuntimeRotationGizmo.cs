using Kovra.Engine;

/// <summary>Marks an object in rooms that were made for it. It does nothing.</summary>
[OpenToPacks]
public sealed class RuntimeRotationGizmo : Behaviour;

using Kovra.Engine;

/// <summary>Marks an object in rooms that were made for it. It does nothing.</summary>
[OpenToScripts, OpenToPacks]
public sealed class RuntimeRotationGizmo : Behaviour;

using Kovra.Engine;

/// <summary>Marks a canvas in rooms that were made for it. It does nothing: a canvas finds the main camera by itself.</summary>
[OpenToScripts, OpenToPacks]
public sealed class CanvasCameraFinder : Behaviour;

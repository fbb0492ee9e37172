using Kovra.Engine;

/// <summary>Marks a place for recordings in rooms that were made for it. It does nothing.</summary>
[OpenToScripts, OpenToPacks]
public sealed class CinematicRecorder : Behaviour;

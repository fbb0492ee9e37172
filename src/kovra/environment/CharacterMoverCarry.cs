using Kovra.Engine;

/// <summary>Takes the local player along with the platform that it rides. No platform moves yet.</summary>
public sealed class CharacterMoverCarry : Behaviour;

using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>Marks a place in the scene where players begin.</summary>
public sealed class StartPosition : Behaviour;

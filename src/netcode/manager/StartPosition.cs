using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>Marks a place in the scene where players begin.</summary>
[OpenToPacks]
public sealed class StartPosition : Behaviour
{
    /// <summary>Metres. A player who is nearer than this stands in a newcomer's way.</summary>
    public const float Elbowroom = 0.8f;
}

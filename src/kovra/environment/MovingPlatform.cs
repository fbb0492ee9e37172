using Kovra.Engine;

/// <summary>A floor that carries players. It stands still so far.</summary>
public sealed class MovingPlatform : Behaviour
{
    public bool IsMovingDown => false;
}

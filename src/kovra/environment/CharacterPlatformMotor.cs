using System.Numerics;
using Kovra.Engine;

/// <summary>Lets rides and obstacles move a player. Rooms have none yet, so it moves nobody.</summary>
public sealed class CharacterPlatformMotor : Behaviour
{
    public bool IsRidingRideableSurface => false;

    public void AddKnockback(Vector3 worldVelocity) { }

    public void ClearKnockback() { }
}

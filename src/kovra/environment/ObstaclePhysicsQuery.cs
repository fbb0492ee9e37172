/// <summary>How far around the user the obstacles of a room push back. The quality tiers decide.</summary>
public static class ObstaclePhysicsQuery
{
    /// <summary>Metres from the local player.</summary>
    public static float OverlapCullDistance = 24;

    /// <summary>Over so many physics steps the work is spread.</summary>
    public static int OverlapStaggerPhase = 2;
}

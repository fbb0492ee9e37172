using Kovra.Engine;

/// <summary>How far around the user the obstacles of a room push back. The quality tiers decide.</summary>
public static class ObstaclePhysicsQuery
{
    /// <summary>Metres from the local player.</summary>
    public static ref float OverlapCullDistance => ref OfWorld.OverlapCullDistance;

    /// <summary>Over so many physics steps the work is spread.</summary>
    public static ref int OverlapStaggerPhase => ref OfWorld.OverlapStaggerPhase;

    private static State OfWorld => World.Current.Service<State>();

    private sealed class State
    {
        public float OverlapCullDistance = 24;
        public int OverlapStaggerPhase = 2;
    }
}

using Kovra.Engine;

/// <summary>How far from the user the obstacles of a room still move. The quality tiers decide.</summary>
public static class ObstacleAnimatorDistanceCullManager
{
    /// <summary>Metres; between the two an animator stays as it is.</summary>
    public static ref float EnableDistance => ref OfWorld.EnableDistance;
    public static ref float DisableDistance => ref OfWorld.DisableDistance;

    private static State OfWorld => World.Current.Service<State>();

    private sealed class State
    {
        public float EnableDistance = 32;
        public float DisableDistance = 50;
    }
}

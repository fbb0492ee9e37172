/// <summary>How far from the user the obstacles of a room still move. The quality tiers decide.</summary>
public static class ObstacleAnimatorDistanceCullManager
{
    /// <summary>Metres; between the two an animator stays as it is.</summary>
    public static float EnableDistance = 32;
    public static float DisableDistance = 50;
}

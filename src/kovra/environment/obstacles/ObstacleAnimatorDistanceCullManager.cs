using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Looks a few times a second which animated obstacles are far enough from the user to rest.</summary>
[Order(-100)]
public sealed class ObstacleAnimatorDistanceCullManager : Behaviour
{
    private const double UpdateInterval = 0.3;

    private static readonly string[] RoomsOfFirstScene = ["Room", "Room2", "Room3"];

    private double _nextUpdateTime;

    /// <summary>Metres; between the two an animator stays as it is. The quality tiers decide.</summary>
    public static ref float EnableDistance => ref OfWorld.EnableDistance;
    public static ref float DisableDistance => ref OfWorld.DisableDistance;

    private static State OfWorld => World.Current.Service<State>();

    [AfterFirstScene]
    public static void Bootstrap()
    {
        foreach (var name in RoomsOfFirstScene) SkinnedAnimatorOptimizer.RegisterHierarchy(Search.ByName(name)?.Transform);
        if (Search.First<ObstacleAnimatorDistanceCullManager>() != null) return;
        var holder = new SceneObject(nameof(ObstacleAnimatorDistanceCullManager));
        holder.KeepAcrossScenes();
        holder.Add<ObstacleAnimatorDistanceCullManager>();
    }

    protected override void Tick()
    {
        if (Time.UnscaledNow < _nextUpdateTime) return;
        _nextUpdateTime = Time.UnscaledNow + UpdateInterval;
        if (NetworkClient.Active && NetworkClient.LocalPlayer is { } player)
            SkinnedAnimatorOptimizer.UpdateDistanceCulling(player.Transform.Position, EnableDistance, DisableDistance);
    }

    private sealed class State
    {
        public float EnableDistance = 32;
        public float DisableDistance = 50;
    }
}

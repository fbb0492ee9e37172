using System.Numerics;
using System.Runtime.CompilerServices;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Tells every ride and obstacle whether it has to work now. Each client moves its own user and nobody else, so what is far
/// from that user and out of sight rests, and on a room server all of it does.
/// </summary>
public static class ObstaclePhysicsQuery
{
    public const int MaxHits = 12;
    public const float DefaultCullDistance = 24;

    /// <summary>Metres that are added to every distance, so that a thing is awake before somebody reaches it.</summary>
    private const float Margin = 2.5f;
    private const double LookupInterval = 0.25;

    /// <summary>Metres from the local player. The quality tiers decide.</summary>
    public static ref float OverlapCullDistance => ref OfWorld.OverlapCullDistance;

    /// <summary>An obstacle looks for the player in one of so many physics steps.</summary>
    public static ref int OverlapStaggerPhase => ref OfWorld.OverlapStaggerPhase;

    /// <summary>Ordinary things and the local player.</summary>
    public static int PlayerLayerMask => 1 << Layers.Default | Config.LocalPlayerLayerMask;

    private static State OfWorld => World.Current.Service<State>();

    /// <summary>What stands for the body of the user at this client; in a headset, that is the play area.</summary>
    public static Transform? GetLocalPlayerTransform()
    {
        var state = OfWorld;
        if (state.LocalPlayer.Exists() && Time.UnscaledNow < state.NextPlayerLookupTime) return state.LocalPlayer;
        state.NextPlayerLookupTime = Time.UnscaledNow + LookupInterval;
        return state.LocalPlayer = NetworkClient.Active && NetworkClient.LocalPlayer is { } player
            ? player.Find<Headset_NetworkPlayerRig>()?.ResolveLocalLocomotionController()?.Transform ?? player.Transform
            : null;
    }

    public static bool IsNearLocalPlayer(Vector3 worldPoint, float cullDistance) =>
        GetLocalPlayerTransform() is { } player && IsWithin(Vector3.DistanceSquared(player.Position, worldPoint), cullDistance);

    public static bool IsNearLocalPlayer(Bounds bounds, float cullDistance) =>
        GetLocalPlayerTransform() is { Position: var place }
        && IsWithin(Vector3.DistanceSquared(place, bounds.ClosestPoint(place)), cullDistance);

    public static bool IsVisibleToCamera(Transform? root)
    {
        if (!root.Exists()) return false;
        foreach (var renderer in OfWorld.RendererCache.GetValue(root, static root => [.. root.SceneObject.FindAllInChildren<Renderer>()]))
            if (renderer is { IsDestroyed: false, IsVisible: true }) return true;
        return false;
    }

    public static bool ShouldSimulate(Transform? root) => ShouldSimulate(root, OverlapCullDistance);

    public static bool ShouldSimulate(Transform? root, float cullDistance) =>
        root.Exists() && (IsNearLocalPlayer(root.Position, cullDistance) || IsVisibleToCamera(root));

    public static bool ShouldRunOverlapStep(int entityId) => ShouldRunOverlapStep(entityId, OverlapStaggerPhase);

    /// <summary>Spreads the obstacles over the physics steps.</summary>
    public static bool ShouldRunOverlapStep(int entityId, int phase)
    {
        if (phase < 2) return true;
        var step = (long)Math.Round(Time.FixedNow / Time.FixedDelta);
        return (step + (entityId & 31)) % phase == 0;
    }

    /// <summary>Answers how many there are. They can be read with <see cref="GetHit"/> until somebody asks again.</summary>
    public static int OverlapBox(Vector3 center, Vector3 halfExtents, Quaternion rotation) =>
        Physics.OverlapBox(center, halfExtents, rotation, OfWorld.OverlapBuffer, PlayerLayerMask);

    public static int OverlapSphere(Vector3 center, float radius) =>
        Physics.OverlapSphere(center, radius, OfWorld.OverlapBuffer, PlayerLayerMask);

    public static Collider GetHit(int index) => OfWorld.OverlapBuffer[index];

    private static bool IsWithin(float squaredDistance, float cullDistance) =>
        squaredDistance <= (cullDistance + Margin) * (cullDistance + Margin);

    private sealed class State
    {
        public float OverlapCullDistance = DefaultCullDistance;
        public int OverlapStaggerPhase = 2;
        public readonly Collider[] OverlapBuffer = new Collider[MaxHits];

        /// <summary>Filled when a root is first asked about, and forgotten with it.</summary>
        public readonly ConditionalWeakTable<Transform, Renderer[]> RendererCache = [];
        public Transform? LocalPlayer;
        public double NextPlayerLookupTime;
    }
}

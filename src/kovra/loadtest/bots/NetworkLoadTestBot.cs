using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Stands in for a guest during a load test. The server moves it and lets it speak; clients see and hear it like anybody else.
/// It wanders about, or it sits in a simulated meeting.
/// </summary>
[Requires(typeof(NetworkTransform))]
public sealed partial class NetworkLoadTestBot : NetworkComponent
{
    // What a test client may ask for. Further or faster, and the poses would no longer fit their packets.
    private const float FarthestWalk = 500, FastestWalk = 100;

    private const float ShortestDirectionChange = 0.2f;

    /// <summary>Metres and degrees a second.</summary>
    public float moveSpeed = 2.5f;
    public float turnSpeed = 90;

    /// <summary>How far it wanders from where it appeared, and how near to its goal it has arrived; metres.</summary>
    public float boundsRadius = 25;
    public float waypointReachDistance = 0.1f;

    /// <summary>Seconds between two poses.</summary>
    public float networkSyncInterval = 0.05f;
    public float voicePacketsPerSecond = 50;

    /// <summary>How far its further parts swing.</summary>
    public float boneJitterDegrees = 18;
    public float boneJitterRadius = 0.08f;

    private Vector3 _origin;
    private Vector3 _destination;
    private bool _hasDestination;
    private double _nextDirectionChange;
    private float _directionChangeMin = 1.5f;
    private float _directionChangeMax = 4;
    private bool _stressMovementActive = true;

    /// <summary>What moves: the target of the bot's <see cref="NetworkTransform"/>.</summary>
    [NotInScenes] public Transform SyncTransform => Sync?.Target ?? Transform;

    private NetworkTransform? Sync => field ??= Find<NetworkTransform>();

    /// <summary>Moves and speaks as told, and leaves a meeting. Numbers that are not above 0 change nothing.</summary>
    public void ApplyHardStressProfile(float moveSpeedOverride, float boundsRadiusOverride, float syncInterval,
        float directionChangeMinSeconds, float directionChangeMaxSeconds, bool enableMovement, bool enableVoice,
        float packetsPerSecondOverride, bool enableBoneStress)
    {
        _meetingMode = false;
        _stressMovementActive = enableMovement;
        _boneStressActive = enableBoneStress && BoneNetworkTransformCount > 0;
        if (moveSpeedOverride > 0) moveSpeed = Math.Min(moveSpeedOverride, FastestWalk);
        if (boundsRadiusOverride > 0) boundsRadius = Math.Min(boundsRadiusOverride, FarthestWalk);
        if (directionChangeMinSeconds > 0) _directionChangeMin = directionChangeMinSeconds;
        if (directionChangeMaxSeconds > 0) _directionChangeMax = Math.Max(_directionChangeMin, directionChangeMaxSeconds);
        var interval = syncInterval > 0 ? syncInterval : networkSyncInterval;
        ConfigureNetworkTransform(interval);
        ConfigureBoneNetworkTransforms(interval);
        if (enableMovement) PickNewDestination();
        else _hasDestination = false;
        SetVoiceLoadTestActive(enableVoice, packetsPerSecondOverride);
    }

    /// <param name="intervalOverride">Seconds between two poses; the bot's own interval where it is not above 0.</param>
    public void ConfigureNetworkTransform(float intervalOverride)
    {
        if (NetworkServer.RunsFor(typeof(NetworkLoadTestBot))) Configure(Sync, intervalOverride);
    }

    protected override void OnStartServer()
    {
        ConfigureNetworkTransform(0);
        _origin = SyncTransform.Position;
        _meetingLookYaw = Between(0, 360);
        ApplyLookRotation();
        PickNewDestination();
        _nextDirectionChange = Time.Now;
    }

    protected override void Tick()
    {
        if (!IsServer) return;
        if (_meetingMode)
        {
            TickMeeting();
            return;
        }
        if (_stressMovementActive) Wander();
        if (_stressVoiceActive) SendVoicePackets(voicePacketsPerSecond);
        if (_boneStressActive) SwingBones();
    }

    private void PickNewDestination()
    {
        var soonest = Math.Max(_directionChangeMin, ShortestDirectionChange);
        _nextDirectionChange = Time.Now + Between(soonest, Math.Max(_directionChangeMax, soonest));
        _destination = _origin + AnyDirection() * Between(0.25f * boundsRadius, boundsRadius);
        _hasDestination = true;
    }

    private void Wander()
    {
        if (!_hasDestination || Time.Now >= _nextDirectionChange) PickNewDestination();
        var body = SyncTransform;
        if (Vector3.Distance(body.Position, _destination) <= waypointReachDistance)
        {
            body.Position = _destination;
            PickNewDestination();
            return;
        }
        var place = Vectors.Towards(body.Position, _destination, moveSpeed * Time.Delta);
        var ahead = (_destination - place).Level();
        var turned = ahead.LengthSquared() > 0.0001f
            ? Rotation.Towards(body.WorldRotation, Rotation.Looking(ahead), turnSpeed * Time.Delta)
            : body.WorldRotation;
        body.SetPose(place, turned);
    }

    private void Configure(NetworkTransform? sync, float interval)
    {
        if (sync == null) return;
        sync.Source = MovedBy.Server;
        if (interval > 0) sync.SyncInterval = interval;
        else if (networkSyncInterval > 0) sync.SyncInterval = networkSyncInterval;
    }

    private static float Between(float least, float most) => least + (most - least) * World.Current.Random.NextSingle();

    private static Vector3 AnyDirection() => Vector3.Transform(Vector3.UnitZ, Rotation.FromAngles(0, Between(0, 360), 0));
}

using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Moves a platform to and fro between two points, with a rest at each. The server moves it, and the platform's
/// <see cref="NetworkTransform"/> shows it to everybody.
/// </summary>
[Order(100), Requires(typeof(MovingPlatform)), OpenToScripts, OpenToPacks]
public sealed class PongPong : NetworkComponent
{
    private const float LeastSpeed = 0.01f;

    /// <summary>In the space of the parent.</summary>
    public Vector3 localPositionA;
    public Vector3 localPositionB = Vector3.UnitX;

    /// <summary>Metres a second.</summary>
    public float speed = 2;

    /// <summary>Seconds at each end.</summary>
    public float waitTime = 1;

    /// <summary>From 0 to 1 along each leg. Flat ends start and stop it gently.</summary>
    public AnimationCurve moveEase = AnimationCurve.EaseInOut(0, 0, 1, 1);
    public bool startAtPointA = true;
    public bool playOnEnable = true;

    private RigidBody? body;
    private LoopState loopState;
    private bool atPointA;
    private float waitTimer;
    private Vector3 moveStartWorld;
    private Vector3 targetWorldPosition;
    private float moveDuration;
    private float moveElapsed;

    private enum LoopState { Idle, Waiting, Moving }

    public void StartLoop()
    {
        atPointA = startAtPointA;
        SnapToLocalPosition(startAtPointA ? localPositionA : localPositionB);
        BeginWait();
    }

    public void StopLoop() => loopState = LoopState.Idle;

    /// <summary>As when the room opened: one that did not run then stands still.</summary>
    public void BeginAnew()
    {
        if (playOnEnable) StartLoop();
        else StopLoop();
    }

    public void SnapToLocalPosition(Vector3 localPosition) => SnapToWorldPosition(LocalToWorld(localPosition));

    public void SnapToWorldPosition(Vector3 worldPosition) => Transform.Position = worldPosition;

    public Vector3 LocalToWorld(Vector3 local) => Transform.Parent?.ToWorldPoint(local) ?? local;

    public float EvaluateEase(float t) =>
        Math.Clamp(moveEase is { Keys.Count: >= 2 } curve ? curve.Evaluate(Math.Clamp(t, 0, 1)) : Scalars.SmoothStep(t), 0, 1);

    /// <summary>A client that only watches follows the server.</summary>
    public bool ShouldSimulate() => !NetworkClient.Active || NetworkServer.Active;

    protected override void OnCreated()
    {
        body = Find<RigidBody>();
        ConfigureNetworkTransform();
    }

    protected override void OnEnabled()
    {
        if (ShouldSimulate()) BeginAnew();
    }

    protected override void OnDisabled() => StopLoop();

    protected override void FixedTick()
    {
        if (loopState == LoopState.Idle || !ShouldSimulate()) return;
        if (loopState == LoopState.Moving) StepMove();
        else if ((waitTimer -= Time.Delta) <= 0) BeginMove();
    }

    private void BeginWait() => (loopState, waitTimer) = (LoopState.Waiting, Math.Max(0, waitTime));

    private void BeginMove()
    {
        loopState = LoopState.Moving;
        moveStartWorld = Transform.Position;
        targetWorldPosition = LocalToWorld(atPointA ? localPositionB : localPositionA);
        moveElapsed = 0;
        var seconds = Vector3.Distance(moveStartWorld, targetWorldPosition) / Math.Max(speed, LeastSpeed);
        moveDuration = Math.Max(Time.Delta, seconds);
    }

    private void StepMove()
    {
        moveElapsed += Time.Delta;
        var share = Math.Clamp(moveElapsed / moveDuration, 0, 1);
        var position = Vector3.Lerp(moveStartWorld, targetWorldPosition, EvaluateEase(share));
        if (body is { IsActive: true, IsKinematic: true }) body.MoveTo(position);
        else Transform.Position = position;
        if (share < 1) return;
        SnapToWorldPosition(targetWorldPosition);
        atPointA = !atPointA;
        BeginWait();
    }

    private void ConfigureNetworkTransform()
    {
        if (Find<NetworkTransform>() is not { } sync) return;
        sync.InFixedSteps = true;
        // It is nobody's, and must not end up in the hands of a client.
        sync.Source = MovedBy.Server;
    }
}

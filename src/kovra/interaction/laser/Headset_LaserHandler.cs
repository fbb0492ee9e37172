/*
 * Runs a hand-held laser in two layers, the tool being out and the beam being on, each with its
 * own synced flag. The owner's toggle, grab, release and throw act locally at once and send
 * commands; the server checks the right to a laser before it writes the synced values. While the
 * beam is on, the owner draws it from its own hand each frame and reports both ends at intervals.
 * Other clients draw from the synced ends, gliding between reports, and their line goes on and off
 * through the hooks.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The laser of a headset. It shines while it is held; its owner reports both ends of the beam, and the others follow.</summary>
[Order(LaserPointerController.AfterArms)]
public sealed partial class Headset_LaserHandler : HeadsetTool
{
    /// <summary>Metres from the player within which a beam may begin. A hand is much nearer, but a teleport's news may be late.</summary>
    private const float Reach = 30;

    public LineRenderer? lineRenderer;
    public SceneObject? laserObject;
    public Transform? LaserSpawnPoint;

    /// <summary>The beam leaves along its forward axis.</summary>
    public Transform? laserHead;

    /// <summary>Metres.</summary>
    public float maxDistance = 10;
    public LayerMask hitLayers = Layers.All;
    public float laserWidth = 0.02f;
    public Color laserColor = new(1, 0, 0);

    /// <summary>Seconds.</summary>
    public float laserNetworkSendInterval = 0.066f;
    public float remoteLaserSmoothTime = 0.08f;

    private readonly LaserBeam _beam = new();
    private double _nextReportTime;

    /// <summary>The beam is on.</summary>
    [Synced(Hook = nameof(OnActiveChanged))] public partial bool isActive { get; private set; }
    [Synced(Hook = nameof(OnToolActiveChanged))] public partial bool isToolActive { get; private set; }
    /// <summary>
    /// Equal ends mean that no report has come for this beam yet.
    /// </summary>
    [Synced] public partial Vector3 syncedStartPosition { get; private set; }
    [Synced] public partial Vector3 syncedEndPosition { get; private set; }

    public override bool IsOut => isToolActive;
    protected override SceneObject? Tool => laserObject;
    protected override Transform? SpawnPoint => LaserSpawnPoint;

    private bool ServerAllows => RoomPermissionHelper.ServerConnectionCanUseLaser(Owner);

    [Command] public partial void CmdSetToolActive(bool active);
    [Command] public partial void CmdSetBeamActive(bool active);
    /// <summary>
    /// A lost report does little harm, since the next one carries both ends again.
    /// </summary>
    [Command(Channel = Channel.Unreliable)] public partial void CmdUpdateLaserPositions(Vector3 startPos, Vector3 endPos);

    public override void ToggleTool()
    {
        // Putting the laser away needs no right, so a user who has lost it can still do so.
        var newState = !isToolActive;
        if (!IsLocalPlayer || newState && !RoomPermissionHelper.LocalUserCanUseLaser()) return;
        Log.Info($"[LaserHandler] ToggleTool -> newState: {newState}");
        if (newState) Recall();
        else PutAway();
        CmdSetToolActive(newState);
        playerRig?.SetLaserArmPose(newState);
    }

    public void SetBeamActive(bool active)
    {
        // Set ahead of the server's answer, so that the owner's beam is drawn without a round
        // trip.
        isActive = active;
        lineRenderer?.Enabled = active;
        // Makes the first frame of a new beam report at once, whatever is left of the last
        // interval.
        _nextReportTime = 0;
        if (IsLocalPlayer) CmdSetBeamActive(active);
    }

    public void OnGrab()
    {
        if (!IsLocalPlayer) return;
        laserObject?.ActiveSelf = true;
        SetBeamActive(RoomPermissionHelper.LocalUserCanUseLaser());
    }

    public void OnRelease()
    {
        if (IsLocalPlayer) SetBeamActive(false);
    }

    /// <summary>
    /// A smoothing time of 0 or less falls back to the send interval, so by default 0.08 is used,
    /// and 0.066 if it is set to 0.
    /// </summary>
    public float GetRemoteSmoothFactor() =>
        LaserBeam.SmoothFactor(remoteLaserSmoothTime > 0 ? remoteLaserSmoothTime : laserNetworkSendInterval);

    public void ResetRemoteLaserSmoothing() => _beam.Forget();

    // Before the first values arrive: whoever joins while the laser is on sees it.
    protected override void OnCreated()
    {
        base.OnCreated();
        lineRenderer ??= Find<LineRenderer>();
        LaserBeam.Prepare(lineRenderer);
        lineRenderer?.SetWidth(laserWidth, laserWidth);
        lineRenderer?.SetColors(laserColor, laserColor);
        lineRenderer?.Enabled = false;
        if (laserHead == null) Log.Warning("[LaserHandler] laserHead not assigned! Falling back to transform.");
        laserHead ??= Transform;
    }

    protected override void LateTick()
    {
        if (!isActive || !IsClient || lineRenderer == null) return;
        if (IsLocalPlayer) DrawAndReport(lineRenderer, laserHead!);
        // Until the first report there is nothing to glide from.
        else if (syncedStartPosition == syncedEndPosition) LaserBeam.Show(lineRenderer, default, default);
        else _beam.Glide(lineRenderer, syncedStartPosition, syncedEndPosition, GetRemoteSmoothFactor());
    }

    protected override void OnGrabbed() => OnGrab();

    protected override void OnReleased() => OnRelease();

    protected override void OnThrownAway()
    {
        SetBeamActive(false);
        CmdSetToolActive(false);
        playerRig?.SetLaserArmPose(false);
        Log.Info("[LaserHandler] Laser thrown away → deactivated until recalled");
    }

    private void DrawAndReport(LineRenderer line, Transform head)
    {
        var end = _beam.EndOf(new Ray(head.Position, head.Forward), maxDistance, hitLayers);
        LaserBeam.Show(line, head.Position, end);
        // The line is drawn every frame but sent less often: at 90 frames a second, five frames
        // last 0.056 s and return here, and the sixth, at 0.067 s, is sent.
        if (Time.Now < _nextReportTime) return;
        _nextReportTime = Time.Now + laserNetworkSendInterval;
        CmdUpdateLaserPositions(head.Position, end);
    }

    private void RunCmdSetToolActive(bool active)
    {
        if (!active || ServerAllows) isToolActive = active;
    }

    private void RunCmdSetBeamActive(bool active)
    {
        if (active && !ServerAllows) return;
        isActive = active;
        // Makes the ends equal again, so that other clients draw nothing of the next beam until
        // its own first report, instead of showing this one's place.
        if (!active) syncedStartPosition = syncedEndPosition = default;
    }

    private void RunCmdUpdateLaserPositions(Vector3 startPos, Vector3 endPos)
    {
        // With a maxDistance of 10, a beam of 10.5 m passes and one of 11.5 m is dropped. NaN
        // fails these comparisons too. A dropped report leaves the last ends as they were.
        var isSound = Vector3.Distance(startPos, Transform.Position) <= Reach && Vector3.Distance(startPos, endPos) <= maxDistance + 1;
        if (!ServerAllows || !isSound) return;
        syncedStartPosition = startPos;
        syncedEndPosition = endPos;
    }

    private void OnActiveChanged(bool before, bool active)
    {
        lineRenderer?.Enabled = active;
        // The next beam is then not smoothed from where this one ended.
        if (!active) ResetRemoteLaserSmoothing();
    }

    private void OnToolActiveChanged(bool before, bool active)
    {
        Show(active);
        // Puts out only the line; isActive is a separate value and may still be true here.
        if (!active) lineRenderer?.Enabled = false;
    }
}

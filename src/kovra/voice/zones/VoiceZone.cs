/*
 * Describes a circle around an object and decides which zone a position belongs to.
 * ResolveZoneIdAtPosition answers from positions and radii alone, without the collider. The
 * trigger collider only leads to TryNotifyPlayer, which tells the local player's voice about
 * entering and leaving. Setters that affect the border go through Change to ShowBorder, which
 * keeps the collider and the drawn line in step with the settings once OnCreated has found the
 * collider.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>A talking circle: those inside hear only each other. Where circles overlap, the smallest counts.</summary>
[OnlyOne, Requires(typeof(SphereCollider)), OpenToScripts, OpenToPacks]
public sealed class VoiceZone : Behaviour
{
    private const float CircleHeight = 0.05f;

    // Rooms are downloaded, and a circle of a billion points would take all memory of whoever enters.
    private const int FewestSegments = 8, MostSegments = 512;

    /// <summary>
    /// At least 1, because 0 is the answer for a position outside all zones.
    /// </summary>
    public int zoneId { get; set => field = Math.Max(value, 1); } = 1;
    public string displayName = "Voice Zone";

    /// <summary>Metres in the world, whatever the scale of the object.</summary>
    public float radius { get; set => Change(ref field, Math.Max(value, 0.5f)); } = 5;

    /// <summary>Height does not count.</summary>
    public bool flattenVerticalDistance = true;
    public bool showZoneInScene { get; set => Change(ref field, value); } = true;
    public Color zoneColor { get; set => Change(ref field, value); } = new(0.2f, 0.85f, 1, 0.35f);
    /// <summary>
    /// A plain field: a new value shows when something else next redraws the circle.
    /// </summary>
    [ClosedToScripts] public int circleSegments = 48;
    public float lineWidth { get; set => Change(ref field, value); } = 0.03f;

    private SphereCollider? _trigger;
    private LineRenderer? _circle;

    [NotInScenes] public int ZoneId => zoneId;
    [NotInScenes] public string DisplayName => displayName;
    [NotInScenes] public float Radius => radius;
    [NotInScenes] public float WorldRadius => radius;
    /// <summary>
    /// The larger horizontal scale, without its sign. The lower limit keeps the division in
    /// ShowBorder from dividing by zero.
    /// </summary>
    [NotInScenes]
    public float LossyXZScale =>
        Math.Max(0.0001f, Math.Max(Math.Abs(Transform.WorldScale.X), Math.Abs(Transform.WorldScale.Z)));

    public bool ContainsWorldPoint(Vector3 position)
    {
        var offset = position - Transform.Position;
        // A point exactly on the border is inside.
        return (flattenVerticalDistance ? offset with { Y = 0 } : offset).Length() <= radius;
    }

    public static int ResolveZoneIdAtPosition(Vector3 position, IReadOnlyList<VoiceZone?>? zones)
    {
        VoiceZone? smallest = null;
        // A null list ends the loop at once, which gives 0. The negated comparison also holds
        // while nothing has been found, since comparing with null is false. Of circles with radii
        // 5 and 3 around the same point the 3 wins; of equal ones, the first in the list.
        for (var i = 0; i < zones?.Count; i++)
            if (zones[i] is { IsActive: true } zone && zone.ContainsWorldPoint(position) && !(smallest?.radius <= zone.radius))
                smallest = zone;
        return smallest?.zoneId ?? 0;
    }

    protected override void OnCreated()
    {
        _trigger = Find<SphereCollider>()!;
        _trigger.IsTrigger = true;
        ShowBorder();
    }

    protected override void OnTriggerEntered(Collider other) => TryNotifyPlayer(other, entered: true);

    protected override void OnTriggerLeft(Collider other) => TryNotifyPlayer(other, entered: false);

    private void Change<T>(ref T setting, T value)
    {
        setting = value;
        ShowBorder();
    }

    /// <summary>Does nothing before the zone is created, while its scene sets it up.</summary>
    private void ShowBorder()
    {
        if (!_trigger.Exists()) return;
        // The collider's radius is in units of the object: 5 metres at scale 2 become 2.5. The
        // scale is read here only, so the result holds until the next call.
        _trigger.Radius = radius / LossyXZScale;
        _circle.OrNone()?.SceneObject.ActiveSelf = showZoneInScene;
        if (showZoneInScene) DrawCircle(_circle = _circle.OrNone() ?? AddCircle(), _trigger.Radius);
    }

    private LineRenderer AddCircle()
    {
        var line = new SceneObject("VoiceZone_Visual", Transform).Add<LineRenderer>();
        // The points are relative to the zone object, so the line moves and scales with it.
        line.InWorld = false;
        line.Closed = true;
        line.ReceivesShadows = false;
        return line;
    }

    private void DrawCircle(LineRenderer line, float localRadius)
    {
        var points = new Vector3[Math.Clamp(circleSegments, FewestSegments, MostSegments)];
        for (var i = 0; i < points.Length; i++)
        {
            // The last point stops one step short of the first, and the closed line joins them.
            // With 48 points a step is 7.5 degrees.
            var (sine, cosine) = MathF.SinCos(MathF.Tau * i / points.Length);
            points[i] = new Vector3(cosine * localRadius, CircleHeight, sine * localRadius);
        }
        line.SetWidth(lineWidth, lineWidth);
        line.SetColors(zoneColor, zoneColor);
        line.SetPoints(points);
    }

    // Only for diagnosis: the zone that counts is the one that the player reports from its position.
    private void TryNotifyPlayer(Collider other, bool entered)
    {
        // Other people's players and things without a NetworkObject also touch the trigger, and
        // are passed over.
        if (other.SceneObject.FindInParents<NetworkObject>() is not { IsLocalPlayer: true } player) return;
        if (NetworkVoiceChat.ResolveFrom(player) is not { } voice)
        {
            VoiceZoneDebug.LogWarning($"Trigger {(entered ? "IN" : "OUT")} '{displayName}' but no NetworkVoiceChat on {player.Name}");
            return;
        }
        VoiceZoneDebug.Log($"Collider {(entered ? "ENTER" : "EXIT")} '{displayName}' id={zoneId} player={player.Name}");
        if (entered) voice.NotifyEnteredZone(this);
        else voice.NotifyExitedZone(this);
    }
}

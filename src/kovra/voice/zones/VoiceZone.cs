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

    public int zoneId = 1;
    public string displayName = "Voice Zone";

    /// <summary>Metres in the world, whatever the scale of the object.</summary>
    public float radius = 5;

    /// <summary>Height does not count.</summary>
    public bool flattenVerticalDistance = true;
    public bool showZoneInScene = true;
    public Color zoneColor = new(0.2f, 0.85f, 1, 0.35f);
    [ClosedToScripts] public int circleSegments = 48;
    public float lineWidth = 0.03f;

    [NotInScenes] public int ZoneId => zoneId;
    [NotInScenes] public string DisplayName => displayName;
    [NotInScenes] public float Radius => radius;
    [NotInScenes] public float WorldRadius => radius;
    [NotInScenes]
    public float LossyXZScale =>
        Math.Max(0.0001f, Math.Max(Math.Abs(Transform.WorldScale.X), Math.Abs(Transform.WorldScale.Z)));

    public bool ContainsWorldPoint(Vector3 position)
    {
        var offset = position - Transform.Position;
        return (flattenVerticalDistance ? offset with { Y = 0 } : offset).Length() <= radius;
    }

    public static int ResolveZoneIdAtPosition(Vector3 position, IReadOnlyList<VoiceZone?>? zones)
    {
        VoiceZone? smallest = null;
        for (var i = 0; i < zones?.Count; i++)
            if (zones[i] is { IsActive: true } zone && zone.ContainsWorldPoint(position) && !(smallest?.radius <= zone.radius))
                smallest = zone;
        return smallest?.zoneId ?? 0;
    }

    protected override void OnCreated()
    {
        zoneId = Math.Max(zoneId, 1);
        radius = Math.Max(radius, 0.5f);
        var trigger = Find<SphereCollider>()!;
        trigger.IsTrigger = true;
        trigger.Radius = radius / LossyXZScale;
        if (showZoneInScene) DrawCircle(trigger.Radius);
    }

    protected override void OnTriggerEntered(Collider other) => TryNotifyPlayer(other, entered: true);

    protected override void OnTriggerLeft(Collider other) => TryNotifyPlayer(other, entered: false);

    private void DrawCircle(float localRadius)
    {
        var points = new Vector3[Math.Clamp(circleSegments, FewestSegments, MostSegments)];
        for (var i = 0; i < points.Length; i++)
        {
            var (sine, cosine) = MathF.SinCos(MathF.Tau * i / points.Length);
            points[i] = new Vector3(cosine * localRadius, CircleHeight, sine * localRadius);
        }
        var line = new SceneObject("VoiceZone_Visual", Transform).Add<LineRenderer>();
        line.InWorld = false;
        line.Closed = true;
        line.ReceivesShadows = false;
        line.SetWidth(lineWidth, lineWidth);
        line.SetColors(zoneColor, zoneColor);
        line.SetPoints(points);
    }

    // Only for diagnosis: the zone that counts is the one that the player reports from its position.
    private void TryNotifyPlayer(Collider other, bool entered)
    {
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

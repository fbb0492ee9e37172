/*
 * Keeps one place for pieces of the same id: it tells whether a piece fits and touches, where it
 * should lie, and who occupies it. Enabled zones register under their id, and FindMatchingOverlap
 * searches that list. TryOccupy takes a piece and may hide the zone, which also takes it off the
 * list; Release shows it again and thereby puts it back.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>
/// A place where an <see cref="XRSnapPlaceable"/> with the same id belongs. It needs a trigger, and a <c>NetworkObject</c> on or
/// above it, which several zones may share.
/// </summary>
[OpenToScripts, OpenToPacks]
public sealed class XRSnapZone : Behaviour
{
    public string snapId = "slot_a";

    /// <summary>Turns the piece; also places it, unless <see cref="snapToZoneCenter"/> does.</summary>
    public Transform? snapPoint;
    public bool snapToZoneCenter = true;
    public bool oneObjectOnly = true;
    public bool hideWhenOccupied = true;

    /// <summary>
    /// Tells OnDisabled that the zone hid itself, so that the occupant is kept.
    /// </summary>
    private bool hiddenForOccupy;

    public SceneEvent<XRSnapPlaceable> OnOccupied { get; } = new();
    public SceneEvent<XRSnapPlaceable> OnFreed { get; } = new();

    [NotInScenes] public XRSnapPlaceable? OccupiedBy { get => field.OrNone(); private set; }

    public string SnapId => snapId;
    public bool IsOccupied => OccupiedBy != null;
    public Collider? ZoneCollider => Find<Collider>();
    public Transform SnapPoint => snapPoint.OrNone() ?? Transform;
    public Vector3 SnapPosition => snapToZoneCenter && ZoneCollider is { } collider ? collider.Bounds.Center : SnapPoint.Position;
    public Quaternion SnapRotation => SnapPoint.WorldRotation;

    private static Dictionary<string, List<XRSnapZone>> ZonesById => World.Current.Service<Registry>().ZonesById;

    /// <summary>The enabled ones, in the order in which they were enabled.</summary>
    public static IReadOnlyList<XRSnapZone> GetZones(string id) => ZonesById.GetValueOrDefault(id) ?? [];

    /// <summary>
    /// Takes the first match in the order of enabling, not the nearest.
    /// </summary>
    public static XRSnapZone? FindMatchingOverlap(XRSnapPlaceable? placeable, Collider? placeableCollider) => placeable == null
        ? null
        : GetZones(placeable.snapId).FirstOrDefault(zone => zone.CanAccept(placeable) && zone.Overlaps(placeable, placeableCollider));

    public static void ResetAllForRoom()
    {
        foreach (var zone in Search.All<XRSnapZone>(alsoInactive: true)) zone.ResetForRoom();
    }

    public bool CanAccept(XRSnapPlaceable? placeable) =>
        placeable.Exists() && snapId != "" && snapId == placeable.snapId && (!oneObjectOnly || (OccupiedBy ?? placeable) == placeable);

    public bool TryOccupy(XRSnapPlaceable placeable)
    {
        if (!CanAccept(placeable)) return false;
        // The same piece again raises no second event, but the hiding below is still made up for.
        if (OccupiedBy != placeable)
        {
            OccupiedBy = placeable;
            OnOccupied.Invoke(placeable);
        }
        if (hideWhenOccupied && SceneObject.ActiveSelf)
        {
            // Must be set before the object goes inactive, or OnDisabled would drop the new
            // occupant.
            hiddenForOccupy = true;
            SceneObject.ActiveSelf = false;
        }
        return true;
    }

    public void Release(XRSnapPlaceable placeable)
    {
        // A piece that does not hold the zone cannot free it.
        if (OccupiedBy == placeable) ResetForRoom();
    }

    public void ResetForRoom()
    {
        var former = OccupiedBy;
        OccupiedBy = null;
        hiddenForOccupy = false;
        SceneObject.ActiveSelf = true;
        // Comes last, so listeners find the zone free and shown.
        if (former != null) OnFreed.Invoke(former);
    }

    public bool IsPointInside(Vector3 point) =>
        ZoneCollider is { } collider && Vector3.DistanceSquared(point, collider.ClosestPoint(point)) < 0.0001f;

    internal bool Overlaps(XRSnapPlaceable placeable, Collider? placeableCollider) => placeableCollider != null && ZoneCollider is { } own
        ? own.Bounds.Overlaps(placeableCollider.Bounds)
        : IsPointInside(placeable.Transform.Position);

    protected override void OnCreated()
    {
        if (ZoneCollider is not { IsTrigger: false } solid) return;
        Log.Warning($"[XRSnapZone] '{Name}' collider should be a trigger. Enabling isTrigger.");
        solid.IsTrigger = true;
    }

    protected override void OnEnabled()
    {
        if (snapId == "") return;
        if (!ZonesById.TryGetValue(snapId, out var zones)) ZonesById[snapId] = zones = new(2);
        zones.Add(this);
    }

    /// <summary>
    /// Removing entries during the loop is allowed for a Dictionary, so an emptied list goes at
    /// once.
    /// </summary>
    protected override void OnDisabled()
    {
        // By the zone and not by its id, which a script may have changed meanwhile.
        foreach (var (id, zones) in ZonesById)
            if (zones.Remove(this) && zones.Count == 0) ZonesById.Remove(id);
        if (!hiddenForOccupy) OccupiedBy = null;
    }

    private sealed class Registry
    {
        public readonly Dictionary<string, List<XRSnapZone>> ZonesById = [];
    }
}

/*
 * Keeps one shown-or-hidden value per object id in a synced dictionary, and switches the matching
 * object whenever a value arrives. A request from the owner's client goes as a command to the
 * server, which checks it and writes the dictionary; OnEntrySet then applies the value to the
 * object and tells the listeners. OnCreated must fill objectLookup first, since ids are turned
 * into objects there. Throwables feed the same path from the other end: when one goes away or
 * comes back on the owner's client, that is reported as a request, unless Apply caused it.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

/// <summary>Shows or hides objects below a player, which have no identity of their own, on every copy of that player alike.</summary>
public sealed partial class LocalObjectVisibilitySync : NetworkComponent, IPoolable
{
    /// <summary>The ids are the owner's word, and everybody who comes gets them all.</summary>
    public const int MostEntries = 32, LongestId = 64;

    public sealed class LocalObjectEntry
    {
        public string objectId = "";
        public SceneObject? targetObject;
        public bool visibleOnStart = true;

        /// <summary>
        /// Looked up at each use, so it follows a target that RegisterObject has swapped. Null if
        /// the target is gone or is no throwable.
        /// </summary>
        internal LocalThrowableObject? throwableScript => targetObject.OrNone()?.Find<LocalThrowableObject>();
    }

    public List<LocalObjectEntry> localObjects = [];

    private readonly Dictionary<string, LocalObjectEntry> objectLookup = [];
    /// <summary>
    /// Each changed id takes one, also within a batch. 4 * 32 = 128 at once is room for four
    /// batches of 32 ids.
    /// </summary>
    private readonly GuestAllowance _changes = new(atOnce: 4 * MostEntries, perSecond: 20);
    private bool _isApplying;

    [Synced] private partial SyncedDictionary<string, bool> visibilityStates { get; }

    /// <summary>With the object's id, on every copy.</summary>
    public event Action<string, bool>? OnObjectVisibilityChanged;

    [Command] public partial void CmdSetObjectVisible(string? objectId, bool visible);
    [Command] public partial void CmdSetMultipleVisible(string?[]? objectIds, bool[]? states);

    /// <summary>
    /// An id without a value reads as hidden, so ToggleObject asks for it to be shown.
    /// </summary>
    public bool GetVisibility(string objectId) => visibilityStates.GetValueOrDefault(objectId);

    public SceneObject? GetObject(string objectId) => objectLookup.GetValueOrDefault(objectId)?.targetObject;

    public List<string> GetAllObjectIds() => localObjects.ConvertAll(entry => entry.objectId);

    public void ShowObject(string objectId) => Request(objectId, true);

    public void HideObject(string objectId) => Request(objectId, false);

    public void ToggleObject(string objectId) => Request(objectId, !GetVisibility(objectId));

    public void ShowAll() => RequestAll(_ => true);

    public void HideAll() => RequestAll(_ => false);

    /// <summary>
    /// Registered ids that are not named get hidden, so a call without arguments hides them all.
    /// </summary>
    public void ShowOnly(params string[] objectIdsToShow) => RequestAll(id => objectIdsToShow.Contains(id));

    public void RegisterObject(string objectId, SceneObject? target, bool visibleOnStart = true)
    {
        if (objectLookup.TryGetValue(objectId, out var known))
        {
            // The entry stays the same, with its first visibleOnStart; only the target changes.
            known.targetObject = target;
            return;
        }
        var entry = new LocalObjectEntry { objectId = objectId, targetObject = target, visibleOnStart = visibleOnStart };
        localObjects.Add(entry);
        objectLookup.Add(objectId, entry);
        if (IsLocalPlayer) HookThrowable(entry);
        // The value may have come before the object, when Apply could only warn. It is caught up
        // here, without raising the event again. Only an id that has no value yet gets the start
        // value, and from the server alone.
        if (visibilityStates.TryGetValue(objectId, out var visible)) Apply(objectId, visible);
        else if (IsServer) visibilityStates[objectId] = visibleOnStart;
    }

    public void UnregisterObject(string objectId)
    {
        // The id's value stays in visibilityStates, so registering the id again brings back its
        // last state and not visibleOnStart.
        localObjects.RemoveAll(entry => entry.objectId == objectId);
        objectLookup.Remove(objectId);
    }

    public void OnReturnedToPool()
    {
        // Sets the objects directly and sends nothing.
        foreach (var entry in objectLookup.Values) entry.targetObject.OrNone()?.ActiveSelf = entry.visibleOnStart;
    }

    // Before the first values arrive, so that a latecomer's whole dictionary comes the same way as every change.
    protected override void OnCreated()
    {
        foreach (var entry in localObjects)
        {
            // The first entry with an id wins. Skipped ones stay in localObjects but are not found
            // by id.
            if (string.IsNullOrEmpty(entry.objectId)) Log.Warning("[VisSync] Entry has empty objectId, skipping.");
            else if (!objectLookup.TryAdd(entry.objectId, entry))
                Log.Warning($"[VisSync] Duplicate objectId '{entry.objectId}', skipping.");
        }
        visibilityStates.EntrySet += OnEntrySet;
    }

    protected override void OnStartServer()
    {
        // A value that is already there is newer than the template's and is kept.
        foreach (var (id, entry) in objectLookup)
            if (!visibilityStates.ContainsKey(id)) visibilityStates[id] = entry.visibleOnStart;
    }

    protected override void OnStartLocalPlayer()
    {
        foreach (var entry in objectLookup.Values)
        {
            HookThrowable(entry);
            entry.throwableScript?.OnThrown.AddListener((Vector3 velocity) =>
                Log.Info($"[VisSync] '{entry.objectId}' thrown at {velocity.Length():F2} m/s — will sync when deactivated."));
        }
    }

    private void HookThrowable(LocalObjectEntry entry)
    {
        entry.throwableScript?.OnDeactivated.AddListener(() => Report(false));
        entry.throwableScript?.OnReactivated.AddListener(() => Report(true));

        // What the server said is not said back: a late echo would show again what the owner has put away since.
        void Report(bool visible)
        {
            // Both tests run when the event fires, not when it is hooked. If the server's value
            // makes Apply call Reactivate, an OnReactivated raised meanwhile finds _isApplying set
            // and sends nothing.
            if (IsLocalPlayer && !_isApplying) CmdSetObjectVisible(entry.objectId, visible);
        }
    }

    private void Request(string objectId, bool visible)
    {
        // The owner goes through the command and its limits even where it is also the server.
        // Otherwise the server writes directly, and on any other client the request does nothing.
        if (IsLocalPlayer) CmdSetObjectVisible(objectId, visible);
        else if (IsServer) visibilityStates[objectId] = visible;
    }

    private void RequestAll(Converter<string, bool> isVisible)
    {
        var ids = GetAllObjectIds().ToArray();
        var states = Array.ConvertAll(ids, isVisible);
        if (IsLocalPlayer) CmdSetMultipleVisible(ids, states);
        else if (IsServer) RunCmdSetMultipleVisible(ids, states);
    }

    private void RunCmdSetObjectVisible(string? objectId, bool visible)
    {
        // Null fails the pattern too. An id of 64 characters passes, one of 65 does not. Apply
        // writes ids into the log, where control characters would break up the lines.
        if (objectId is not { Length: <= LongestId } || objectId.Any(char.IsControl)) return;
        // A full dictionary refuses new ids only; the 32 known ones can still change.
        if (!visibilityStates.ContainsKey(objectId) && visibilityStates.Count >= MostEntries) return;
        // Comes last, so that a refused id uses up no allowance.
        if (_changes.TryTake(Sender)) visibilityStates[objectId] = visible;
    }

    private void RunCmdSetMultipleVisible(string?[]? objectIds, bool[]? states)
    {
        // Null arrays count as empty, and Zip ends with the shorter one: three ids with two states
        // change two. A refused id does not stop those after it.
        foreach (var (id, visible) in (objectIds ?? []).Zip(states ?? [])) RunCmdSetObjectVisible(id, visible);
    }

    private void OnEntrySet(string objectId, bool visible)
    {
        // The object is switched first, so listeners find it in its new state. They are told even
        // if this copy has no such object.
        Apply(objectId, visible);
        OnObjectVisibilityChanged?.Invoke(objectId, visible);
    }

    private void Apply(string objectId, bool visible)
    {
        if (!objectLookup.TryGetValue(objectId, out var entry)) Log.Warning($"[VisSync] Unknown objectId '{objectId}'.");
        else if (entry.targetObject.OrNone() is not { } target) Log.Warning($"[VisSync] Target for '{objectId}' is null.");
        else
        {
            _isApplying = true;
            // Only a step from hidden to shown goes through Reactivate. A repeated true leaves a
            // throwable that is already out where it is.
            if (visible && !target.ActiveSelf && entry.throwableScript is { } throwable) throwable.Reactivate();
            else target.ActiveSelf = visible;
            _isApplying = false;
            Log.Info($"[VisSync] '{objectId}' → {(visible ? "VISIBLE" : "HIDDEN")}");
        }
    }
}

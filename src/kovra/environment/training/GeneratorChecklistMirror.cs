/*
 * Copies text and colour from a board's labels to two other checklists, matching labels by their
 * path below each root. RebuildCaches gathers the labels once, and LateTick then calls SyncNow at
 * intervals, which writes only what differs. The root setters refill one cache and sync at once,
 * without waiting for the interval. With syncOnlyWhenManualChecklistVisible on, the task list
 * panel decides which copy may be written, so it has to mark a list as visible before it asks for
 * a sync.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Keeps the copies of a training room's checklist as its board reads: the flat panel's and the clipboard's. Texts belong together
/// that have the same path below their roots. Each client copies for itself.
/// </summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class GeneratorChecklistMirror : Behaviour
{
    /// <summary>Left empty, the active object "Contents".</summary>
    public Transform? boardContentRoot;

    /// <summary>The panel beside this sets both, the second while a headset's clipboard is out.</summary>
    public Transform? flatManualContentRoot, headsetManualContentRoot;

    /// <summary>When off, the copies stay as the board is even while nobody sees them.</summary>
    public bool syncOnlyWhenManualChecklistVisible;
    public float syncIntervalSeconds = 0.1f;

    private readonly Dictionary<string, Label> _flatManualTexts = [], _headsetManualTexts = [];
    private (string Path, Label Text)[] _boardTexts = [];
    private double _nextSyncTime;

    /// <summary>
    /// Null means that nobody is asked. The patterns below refuse only when a panel exists and says
    /// its list is hidden, so without a panel copying goes on.
    /// </summary>
    private GeneratorPlatformTaskListUI? PanelToAsk => syncOnlyWhenManualChecklistVisible ? GeneratorPlatformTaskListUI.Instance : null;
    private bool MayCopyToFlat => flatManualContentRoot.Exists() && PanelToAsk is not { IsFlatChecklistVisible: false };
    private bool MayCopyToHeadset => headsetManualContentRoot.Exists() && PanelToAsk is not { IsHeadsetChecklistVisible: false };

    public void SyncNow()
    {
        if (!boardContentRoot.Exists()) return;
        // Gathers again only if the board or both copies have no labels. Labels added to a filled
        // cache's checklist need a call of RebuildCaches.
        if (_boardTexts.Length == 0 || _flatManualTexts.Count == 0 && _headsetManualTexts.Count == 0) RebuildCaches();
        if (MayCopyToFlat) CopyTo(_flatManualTexts);
        if (MayCopyToHeadset) CopyTo(_headsetManualTexts);
    }

    public void RebuildCaches()
    {
        Fill(_flatManualTexts, flatManualContentRoot);
        Fill(_headsetManualTexts, headsetManualContentRoot);
        _boardTexts = [.. TextsBelow(boardContentRoot)];
    }

    public void SetManualContentRoot(Transform? root) => SetFlatManualContentRoot(root);

    public void SetFlatManualContentRoot(Transform? root)
    {
        flatManualContentRoot = root;
        Fill(_flatManualTexts, root);
        SyncNow();
    }

    public void SetHeadsetManualContentRoot(Transform? root)
    {
        headsetManualContentRoot = root;
        Fill(_headsetManualTexts, root);
        SyncNow();
    }

    /// <summary>
    /// Clears the cache along with the root, so no labels of a clipboard that was put away are
    /// kept.
    /// </summary>
    public void ClearHeadsetManualContentRoot()
    {
        headsetManualContentRoot = null;
        _headsetManualTexts.Clear();
    }

    protected override void OnCreated()
    {
        boardContentRoot ??= Search.ByName("Contents")?.Transform;
        RebuildCaches();
    }

    protected override void LateTick()
    {
        // Unscaled time keeps the copies up to date while game time is slowed or stopped. An
        // interval of 0.1 allows at most ten rounds a second.
        if (!boardContentRoot.Exists() || Time.UnscaledNow < _nextSyncTime || !MayCopyToFlat && !MayCopyToHeadset) return;
        _nextSyncTime = Time.UnscaledNow + syncIntervalSeconds;
        SyncNow();
    }

    private static void Fill(Dictionary<string, Label> texts, Transform? root)
    {
        texts.Clear();
        // Labels with the same path share one entry, and the last one found stays.
        foreach (var (path, text) in TextsBelow(root)) texts[path] = text;
    }

    private static IEnumerable<(string Path, Label Text)> TextsBelow(Transform? root)
    {
        if (!root.Exists()) return [];
        var texts = root.SceneObject.FindAllInChildren<Label>(alsoInactive: true);
        // The root itself is left out: PathBelow climbs until a parent is the root, and from the
        // root it would climb past it.
        return texts.Where(text => text.Transform != root).Select(text => (PathBelow(root, text.Transform), text));
    }

    /// <summary>
    /// A label "Text" in "Row1" gives "Row1/Text" under any root, so the roots' own names may
    /// differ.
    /// </summary>
    private static string PathBelow(Transform root, Transform place) =>
        place.Parent == root ? place.Name : $"{PathBelow(root, place.Parent!)}/{place.Name}";

    /// <summary>
    /// The distance is squared: 1e-10 stands for 0.00001, which lets rounding pass as equal.
    /// </summary>
    private static bool LooksEqual(Color one, Color other) => Vector4.DistanceSquared(one.ToVector(), other.ToVector()) < 1e-10f;

    private void CopyTo(Dictionary<string, Label> copy)
    {
        foreach (var (path, text) in _boardTexts)
        {
            // Cached labels may have been destroyed since, and a copy may lack some of the board's
            // paths. Both are passed over.
            if (!text.Exists() || !copy.TryGetValue(path, out var twin) || !twin.Exists()) continue;
            if (twin.Text == text.Text && LooksEqual(twin.Color, text.Color)) continue;
            twin.Text = text.Text;
            twin.Color = text.Color;
        }
    }
}

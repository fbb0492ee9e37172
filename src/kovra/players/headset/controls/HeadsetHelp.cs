using System.Numerics;
using Kovra.Engine;

/// <summary>A card above the left controller that tells what the controllers do here and now. Its last row folds it.</summary>
public sealed class HeadsetHelp : Behaviour
{
    private static readonly Vector3 FromHand = new(0, 0.05f, 0.06f);

    /// <summary>Of 35 degrees between the middles of card and tablet.</summary>
    private const float CosineOfOverlap = 0.82f;

    /// <summary>Among the preferences: whoever has folded it needs no lines in the next room.</summary>
    private const string FoldedKey = "HeadsetHelpFolded";

    public Headset_PlayerRig? rig;
    public SceneObject? card;
    public Button? foldButton;
    public SceneObject? rows;

    /// <summary>Rows that are not always true.</summary>
    public SceneObject[] whileWalkingIsAllowed = [], whileSeated = [], whileStanding = [], whereTasksAre = [];

    private TeleportProvider? _teleports;

    private PreferenceStore Preferences => SceneObject.World.Data.Preferences;

    protected override void OnStarted()
    {
        _teleports = rig?.SceneObject.FindInChildren<TeleportProvider>(alsoInactive: true);
        rows?.ActiveSelf = Preferences.Get(FoldedKey, 0) == 0;
        foldButton?.Clicked.AddListener(Fold);
    }

    protected override void LateTick()
    {
        if (rig is not { cameraAnchor: { } eyes, leftHand: { } hand }) return;
        Transform.SetPose(hand.Position + eyes.ToWorldDirection(FromHand), eyes.WorldRotation);
        card?.ActiveSelf = !CoversTablet(eyes.Position);
        foreach (var row in whileWalkingIsAllowed) row.ActiveSelf = _teleports is { IsActive: true };
        foreach (var row in whileSeated) row.ActiveSelf = rig.SitPoint != null;
        foreach (var row in whileStanding) row.ActiveSelf = rig.SitPoint == null;
        foreach (var row in whereTasksAre) row.ActiveSelf = GeneratorPlatformTaskListUI.Instance != null && rig.SitPoint == null;
    }

    private void Fold()
    {
        if (rows == null) return;
        rows.ActiveSelf = !rows.ActiveSelf;
        Preferences.Set(FoldedKey, rows.ActiveSelf ? 0 : 1);
        Preferences.Save();
    }

    /// <summary>It would keep the ray from the tablet's buttons, the way out of the room among them.</summary>
    private bool CoversTablet(Vector3 eyes) => rig!.headset_NetworkPlayerRig is { IsTabletVisible: true, tablet: { } tablet }
        && Vector3.Dot(Vector3.Normalize(tablet.Position - eyes), Vector3.Normalize(Transform.Position - eyes)) > CosineOfOverlap;
}

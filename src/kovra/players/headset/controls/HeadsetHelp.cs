using System.Numerics;
using Kovra.Engine;

/// <summary>A card above the left controller that tells what the controllers do here and now.</summary>
public sealed class HeadsetHelp : Behaviour
{
    private static readonly Vector3 FromHand = new(0, 0.05f, 0.06f);

    /// <summary>Of 45 degrees between hand and tablet, as the rows reach to the right of the hand.</summary>
    private const float CosineOfOverlap = 0.7f;

    public Headset_PlayerRig? rig;
    public SceneObject? card;

    /// <summary>Rows that are not always true.</summary>
    public SceneObject[] whileWalkingIsAllowed = [], whileSeated = [], whileStanding = [], whereTasksAre = [];

    /// <summary>They stay when the card is folded.</summary>
    public SceneObject? whileToolIsOut, whileToolIsHeld, whileOneHandIsFull;

    private readonly List<Interactor> _leftHand = [], _rightHand = [];
    private readonly List<HeadsetTool> _tools = [];
    private Headset_NetworkPlayerRig? _toolsOwner;
    private TeleportProvider? _teleports;

    protected override void OnStarted()
    {
        _teleports = rig?.SceneObject.FindInChildren<TeleportProvider>(alsoInactive: true);
        rig?.leftHand?.SceneObject.FindAllInChildren(_leftHand, alsoInactive: true);
        rig?.rightHand?.SceneObject.FindAllInChildren(_rightHand, alsoInactive: true);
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
        whileOneHandIsFull?.ActiveSelf = _teleports is { IsActive: true } && Carries(_leftHand) != Carries(_rightHand);
        ShowToolRows(rig.headset_NetworkPlayerRig);
    }

    private static bool Carries(List<Interactor> hand) => hand.Exists(static part => part.Selected is GrabInteractable);

    private void ShowToolRows(Headset_NetworkPlayerRig? player)
    {
        if (player != _toolsOwner)
        {
            _toolsOwner = player;
            _tools.Clear();
            player?.SceneObject.FindAllInChildren(_tools);
        }
        var isHeld = _tools.Exists(static tool => tool.IsGrabbed);
        whileToolIsHeld?.ActiveSelf = isHeld;
        whileToolIsOut?.ActiveSelf = !isHeld && _tools.Exists(static tool => tool.IsOut);
    }

    /// <summary>It would keep the ray from the tablet's buttons, the way out of the room among them.</summary>
    private bool CoversTablet(Vector3 eyes) => rig!.headset_NetworkPlayerRig is { IsTabletVisible: true, tablet: { } tablet }
        && Vector3.Dot(Vector3.Normalize(tablet.Position - eyes), Vector3.Normalize(Transform.Position - eyes)) > CosineOfOverlap;
}

using System.Numerics;
using Kovra.Engine;
using Kovra.Network;

/// <summary>What a desktop user sees of the own pen: the pen at the pointer, and a line on how it works, or why it does not.</summary>
public sealed class DesktopPenView : Behaviour
{
    /// <summary>Metres from the eyes. Where the ink comes out the pen would be a speck.</summary>
    private const float PenDistance = 0.6f;
    private const float SecondsOfRefusal = 5;

    /// <summary>As a right hand holds it, seen from the eyes.</summary>
    private static readonly Quaternion Slant = Rotation.Looking(new Vector3(-0.55f, -0.7f, 0.45f));

    /// <summary>Its tip is its origin.</summary>
    public Transform? model;
    public SceneObject? keys;

    /// <summary>Its parent is shown while it has something to say.</summary>
    public Label? refusal;

    private readonly Listening _listening = new();
    private DrawLineController? _pen;
    private Windows_InteractionSystem? _hand;
    private double _refusedUntil;
    private bool _wasDrawing;

    protected override void OnStarted()
    {
        _pen = SceneObject.FindInParents<DrawLineController>();
        _hand = SceneObject.FindInParents<Windows_InteractionSystem>();
        _listening.To(NetworkObjectSpawner.Instance?.Refused, ShowRefusal);
    }

    protected override void LateTick()
    {
        if (_pen == null || _hand?.characterController is not { playerCamera: { } eyes }) return;
        if (_pen.IsCurrentlyDrawing && !_wasDrawing && !RoomPermissionHelper.LocalUserCanSpawnContent())
            ShowRefusal("Only admins may draw in this room.");
        _wasDrawing = _pen.IsCurrentlyDrawing;

        var isShown = _pen.IsInHand;
        var isRefused = Time.Now < _refusedUntil;
        keys?.ActiveSelf = isShown && !isRefused;
        refusal?.Transform.Parent!.SceneObject.ActiveSelf = isShown && isRefused;
        model?.SceneObject.ActiveSelf = isShown;
        if (isShown && _pen.PointerRay is { } ray) model?.SetPose(ray.At(PenDistance), eyes.Transform.WorldRotation * Slant);
    }

    protected override void OnDestroyed() => _listening.End();

    private void ShowRefusal(string english)
    {
        refusal?.Text = Texts.Of(english);
        _refusedUntil = Time.Now + SecondsOfRefusal;
    }
}

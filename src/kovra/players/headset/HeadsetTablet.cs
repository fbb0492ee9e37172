using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The tablet of a headset's player as a thing: it appears before the eyes, can be carried, and is put away by a throw.</summary>
internal sealed class HeadsetTablet(Headset_NetworkPlayerRig player, Transform tablet)
{
    private const float SmallestScale = 0.05f;
    private static readonly Vector2 Size = new(0.57f, 0.38f);

    private readonly LocalThrowableObject? _throwable = tablet.Find<LocalThrowableObject>();
    private NetworkTransform? _sync;
    private float _usualDistance;

    /// <summary>The pose travels in the world's space, because a hand takes the tablet out of the player.</summary>
    public void PrepareSync()
    {
        var syncs = player.SceneObject.FindAllInChildren<NetworkTransform>(alsoInactive: true).FindAll(sync => sync.Target == tablet);
        if (syncs.Count == 0)
        {
            Log.Warning("[Headset_NetworkRig] No NetworkTransform found for tablet — grab will not replicate.");
            return;
        }
        _sync = syncs[0];
        _sync.Space = PoseSpace.World;
        _sync.Source = MovedBy.Owner;
        _sync.ClearSnapshots();
        foreach (var sync in syncs) sync.Enabled = sync == _sync;
    }

    public void Bind(bool isVisible)
    {
        Unbind();
        _throwable?.ManageNetworkTransform = false;
        _throwable?.OnDeactivated.AddListener(OnThrownAway);
        _throwable?.OnDropped.AddListener(OnDropped);
        // The tablets of others cannot be taken, and stop no ray.
        tablet.Find<GrabInteractable>()?.Enabled = player.IsLocalPlayer;
        tablet.Find<Collider>()?.Enabled = player.IsLocalPlayer;
        tablet.SceneObject.ActiveSelf = isVisible;
    }

    public void Unbind()
    {
        _throwable?.OnDeactivated.RemoveListener(OnThrownAway);
        _throwable?.OnDropped.RemoveListener(OnDropped);
    }

    /// <summary>One that is held or thrown would outlive its player.</summary>
    public void DestroyIfDetached()
    {
        if (tablet.Exists() && tablet.Parent == null) tablet.SceneObject.Destroy();
    }

    public void Place(Vector3 position, Transform? viewer)
    {
        _throwable?.ClearThrownStateForManualShow();
        ReturnToPlayer();
        tablet.SceneObject.ActiveSelf = true;
        if (Math.Min(tablet.WorldScale.X, tablet.LocalScale.X) < SmallestScale)
        {
            tablet.LocalScale = Vector3.One;
            _throwable?.CaptureCurrentScaleAsOriginal();
        }
        if (viewer != null)
        {
            // A wall, or what hangs there, would hide the way out of the room. Nearer and smaller, it leaves the keyboard in view.
            _usualDistance = Vector3.Distance(viewer.Position, position);
            var share = new ClearSight().ShareOfWay(viewer.Position, position, Size);
            position = Vector3.Lerp(viewer.Position, position, share);
            tablet.LocalScale *= share;
        }
        tablet.Position = position;
        var toViewer = viewer == null ? default : (viewer.Position - position).Level();
        // The screen lies across the x axis, hence the quarter turn.
        if (toViewer.LengthSquared() > 0.0001f) tablet.WorldRotation = Rotation.Looking(toViewer) * Rotation.FromAngles(0, 90, 0);
        _sync?.Jump();
    }

    /// <summary>After it has opened close to a wall, it looks as large as ever while a hand carries it away.</summary>
    public void GrowInHand(Vector3 eyes)
    {
        if (_throwable is not { IsGrabbed: true, OriginalLocalScale: var full }) return;
        tablet.LocalScale = Vector3.Clamp(full * Vector3.Distance(eyes, tablet.Position) / _usualDistance, tablet.LocalScale, full);
    }

    private void ReturnToPlayer()
    {
        if (tablet.Parent != player.Transform) tablet.SetParent(player.Transform);
    }

    private void OnThrownAway()
    {
        if (player.IsLocalPlayer) player.CmdSetTabletVisible(false);
    }

    private void OnDropped()
    {
        if (!player.IsLocalPlayer) return;
        if (_throwable is not { IsGrabbed: true }) ReturnToPlayer();
        _sync?.ClearSnapshots();
    }
}

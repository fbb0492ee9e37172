using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The name tag above a head, with a mark that tells whether its person speaks or is muted.</summary>
[Order(1000)]
public sealed class CameraFollow : Behaviour
{
    public const float SpeakingThreshold = 0.05f;

    // Between these distances the tag keeps its size on the screen. Further away it shrinks, or a crowd would be all tags.
    private const float NearestDistance = 1.2f, FarthestDistance = 9;
    private const float DistanceOfOwnSize = 3.5f;

    public Transform? targetCamera;
    public Label? NameText;
    public Image? VoiceStatusImage;
    public NetworkVoiceChat? voiceChat;

    /// <summary>Red and green alone look the same to many people.</summary>
    public Picture? openIcon, mutedIcon;

    private NetworkBasePlayer? _player;
    private (bool IsSpeaking, bool IsMuted)? _shown;
    private Vector3 _place, _scale;

    private bool IsSpeaking => voiceChat is { IsSpeaking: true };

    public void UpdateVoiceIndicator(bool isSpeaking, bool isMuted, bool force)
    {
        if (VoiceStatusImage == null || !force && _shown == (isSpeaking, isMuted)) return;
        _shown = (isSpeaking, isMuted);
        VoiceStatusImage.Color = isMuted ? new Color(1, 0, 0) : isSpeaking ? new Color(0, 1, 0) : new Color(1, 1, 1);
        VoiceStatusImage.Picture = isMuted ? mutedIcon : openIcon;
    }

    public void OnMuteStateChanged(bool muted) => UpdateVoiceIndicator(IsSpeaking, muted, force: true);

    public void ResolveCamera() => targetCamera = (Camera.Main ?? Search.First<Camera>())?.Transform;

    protected override void OnCreated() => voiceChat ??= NetworkVoiceChat.ResolveFor(this);

    protected override void OnStarted()
    {
        if (NetworkServer.Active && !NetworkClient.Active)
        {
            Enabled = false;
            return;
        }
        _player = SceneObject.FindInParents<NetworkBasePlayer>();
        if (_player == null) Log.Warning("[CameraFollow] NetworkBasePlayer not found in parent!");
        NameText?.Text = _player?.playerUsername ?? "Unknown Player";
        if (voiceChat != null)
        {
            voiceChat.OnMuteStateChanged.AddListener(OnMuteStateChanged);
            OnMuteStateChanged(voiceChat.IsMuted);
        }
        _place = Transform.LocalPosition;
        _scale = Transform.LocalScale;
    }

    // A pooled player comes back as somebody else, and no hook runs for a value that equals the initial one.
    protected override void Tick()
    {
        if (_player != null) NameText?.Text = _player.playerUsername;
        // Only the own cameras would show the own name, and a selfie as in a mirror.
        if (_player is { IsLocalPlayer: true }) Find<Canvas>()?.Enabled = false;
        if (voiceChat != null) UpdateVoiceIndicator(IsSpeaking, voiceChat.IsMuted, force: false);
    }

    // Parallel to the view, not turned towards the viewer: so all tags are level and none is seen at a slant.
    protected override void LateTick()
    {
        if (_player is { AwaitsTurn: true }) return;
        // Those who were here first appear before the newcomer's own eyes open, so the camera of the first frame need not be the last.
        ResolveCamera();
        if (targetCamera == null) return;
        Transform.LocalPosition = _place;
        var distance = Vector3.Distance(Transform.Position, targetCamera.Position);
        Transform.LocalScale = _scale * Math.Clamp(distance, NearestDistance, FarthestDistance) / DistanceOfOwnSize;
        var ahead = targetCamera.Forward.Level();
        if (ahead.LengthSquared() >= 0.0001f) Transform.WorldRotation = Rotation.Looking(ahead);
    }

    protected override void OnDestroyed() => voiceChat?.OnMuteStateChanged.RemoveListener(OnMuteStateChanged);
}

using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The name tag above a head, with a mark that tells whether its person speaks or is muted.</summary>
[Order(1000)]
public sealed class CameraFollow : Behaviour
{
    public const float SpeakingThreshold = 0.05f;

    public Transform? targetCamera;
    public Label? NameText;
    public Image? VoiceStatusImage;
    public NetworkVoiceChat? voiceChat;

    private (bool IsSpeaking, bool IsMuted)? _shown;
    private Vector3 _place;

    private bool IsSpeaking => voiceChat is { LipSyncLevel: > SpeakingThreshold };

    public void UpdateVoiceIndicator(bool isSpeaking, bool isMuted, bool force)
    {
        if (VoiceStatusImage == null || !force && _shown == (isSpeaking, isMuted)) return;
        _shown = (isSpeaking, isMuted);
        VoiceStatusImage.Color = isMuted ? new Color(1, 0, 0) : isSpeaking ? new Color(0, 1, 0) : new Color(1, 1, 1);
    }

    public void OnMuteStateChanged(bool muted) => UpdateVoiceIndicator(IsSpeaking, muted, force: true);

    public void ResolveCamera() => targetCamera = (Camera.Main ?? Search.First<Camera>())?.Transform;

    protected override void OnCreated() => voiceChat ??= SceneObject.FindInParents<NetworkVoiceChat>();

    protected override void OnStarted()
    {
        if (NetworkServer.Active && !NetworkClient.Active)
        {
            Enabled = false;
            return;
        }
        var player = SceneObject.FindInParents<NetworkBasePlayer>();
        if (player == null) Log.Warning("[CameraFollow] NetworkBasePlayer not found in parent!");
        NameText?.Text = player?.playerUsername ?? "Unknown Player";
        if (voiceChat != null)
        {
            voiceChat.OnMuteStateChanged.AddListener(OnMuteStateChanged);
            OnMuteStateChanged(voiceChat.IsMuted);
        }
        _place = Transform.LocalPosition;
    }

    protected override void Tick()
    {
        if (voiceChat != null) UpdateVoiceIndicator(IsSpeaking, voiceChat.IsMuted, force: false);
    }

    // Parallel to the view, not turned towards the viewer: so all tags are level and none is seen at a slant.
    protected override void LateTick()
    {
        // Those who were here first appear before the newcomer's own eyes open, so the camera of the first frame need not be the last.
        ResolveCamera();
        if (targetCamera == null) return;
        Transform.LocalPosition = _place;
        var ahead = targetCamera.Forward.Level();
        if (ahead.LengthSquared() >= 0.0001f) Transform.WorldRotation = Rotation.Looking(ahead);
    }

    protected override void OnDestroyed() => voiceChat?.OnMuteStateChanged.RemoveListener(OnMuteStateChanged);
}

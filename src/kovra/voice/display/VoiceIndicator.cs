using System.Numerics;
using Kovra.Engine;

public enum OwnVoiceState { Heard, HeardInCircle, Muted, TurnedDown, Suppressed, NoMicrophone }

/// <summary>Tells the owner at all times whether the room hears them. On a screen it sits at the top; in a headset it floats.</summary>
[Order(1000)]
public sealed class VoiceIndicator : FollowsLanguage
{
    // Every step redraws the canvas.
    private const float MeterSteps = 6;
    private const float MeterFallPerSecond = 3;

    // A phone has buttons on both sides of the top. A long line would lie on them.
    private static readonly Vector2 PlaceOfNewsOnPhone = new(0, -88);

    public Button? button;
    public Image? icon, meter;
    public Label? words;
    public RectTransform? news;
    public Picture? openIcon, mutedIcon;

    /// <summary>For whoever stands in a circle and says nothing: they wonder why they hear nobody else.</summary>
    public SceneObject? circleHint;

    private NetworkVoiceChat? _voice;
    private SignBeforeEyes? _floating;
    private float _level;

    [NotInScenes] public OwnVoiceState State { get; private set; }

    protected override void OnCreated() => _voice = NetworkVoiceChat.ResolveFor(this);

    protected override void OnStarted()
    {
        button?.Clicked.AddListener(OnClicked);
        if (SceneObject.FindInParents<IHeadsetBody>() is { } user) _floating = new SignBeforeEyes(Find<Canvas>()!, user);
        if (SceneObject.World.Settings.Device != DeviceKind.Phone) return;
        news?.AnchoredPosition = PlaceOfNewsOnPhone;
        // Elsewhere the tablet leaves room for it.
        SceneObject.Add<AwayWhileTabletIsOut>();
    }

    protected override void LateTick()
    {
        if (_voice == null) return;
        if (StateOf(_voice) is var state && state != State)
        {
            State = state;
            Apply();
        }
        circleHint?.ActiveSelf = State != OwnVoiceState.HeardInCircle && IsInCircle(_voice);
        _level = Math.Max(_voice.LipSyncLevel, _level - MeterFallPerSecond * Time.UnscaledDelta);
        meter?.FillAmount = MathF.Round(_level * MeterSteps) / MeterSteps;
        _floating?.Follow();
    }

    protected override void Apply()
    {
        var (text, color) = State switch
        {
            OwnVoiceState.Heard => ("Microphone on", Theme.Accent),
            OwnVoiceState.HeardInCircle => ("Only this circle hears you", Theme.Accent),
            OwnVoiceState.Muted => ("You are muted", Theme.Danger),
            OwnVoiceState.TurnedDown => ("Your microphone volume is 0", Theme.WarmAccent),
            OwnVoiceState.Suppressed => ("The room does not hear you", Theme.WarmAccent),
            // A phone has its own, and buttons on both sides of these words.
            _ when SceneObject.World.Settings.Device == DeviceKind.Phone => ("No microphone. Tap here.", Theme.WarmAccent),
            _ => ("No microphone. Plug one in and press here.", Theme.WarmAccent),
        };
        var isHeard = State is OwnVoiceState.Heard or OwnVoiceState.HeardInCircle;
        words?.Text = Texts.Of(text);
        icon?.Color = color;
        icon?.Picture = isHeard ? openIcon : mutedIcon;
        meter?.Transform.Parent?.SceneObject.ActiveSelf = isHeard;
    }

    private static OwnVoiceState StateOf(NetworkVoiceChat voice)
    {
        if (voice.HoldsBackFrames) return OwnVoiceState.Muted;
        if (!voice.HasMicrophone) return OwnVoiceState.NoMicrophone;
        if (NetworkVoiceChat.SuppressNetworkTransmit) return OwnVoiceState.Suppressed;
        if (voice.IsTurnedDown) return OwnVoiceState.TurnedDown;
        return IsInCircle(voice) ? OwnVoiceState.HeardInCircle : OwnVoiceState.Heard;
    }

    private static bool IsInCircle(NetworkVoiceChat voice)
    {
        var isInRealm = RealmRoomSettings.IsActive && voice.PlayerRoot is { RealmId: > 0 };
        return isInRealm || !VoiceAudibility.ShouldZonesAllowHearing(0, voice.VoiceZoneId);
    }

    private void OnClicked()
    {
        if (State == OwnVoiceState.NoMicrophone) _voice?.TryMicrophoneAgain();
        else _voice?.CmdSetMute(!_voice.IsMuted);
    }
}

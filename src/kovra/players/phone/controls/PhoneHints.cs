using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Tells a newcomer what each thumb does, until that thumb has done it or the next room begins. A button brings the hints back.
/// </summary>
public sealed class PhoneHints : Behaviour
{
    /// <summary>Degrees.</summary>
    private const float RealTurn = 15;

    /// <summary>Who has just arrived looks at the room first.</summary>
    private const float SecondsToRead = 8;

    public SceneObject? walkHint, lookHint;

    /// <summary>
    /// Comes and goes with the hint on looking, since the laser is aimed that way, but only for who has asked for help: at an
    /// arrival it would hide what a character has to say.
    /// </summary>
    public SceneObject? toolsHint;

    /// <summary>
    /// Among the preferences: whoever has done or read it needs no hint in the next room. Each by itself, since nobody walks in a
    /// cinema.
    /// </summary>
    private const string WalkLearntKey = "PhoneWalkLearnt", LookLearntKey = "PhoneLookLearnt";

    private float _turned;
    private float _walkHintShown;
    private float _lookHintShown;
    private bool _hasWalked;
    private bool _hasLooked;
    private bool _isLearnt;
    private bool _isAskedFor;

    private PreferenceStore Preferences => SceneObject.World.Data.Preferences;

    /// <summary>By something that the user has opened. It has to give way when this becomes false: they have asked for the hints.</summary>
    [NotInScenes] public bool AreCovered { get; set; }

    public void Toggle()
    {
        // Only what was there has been read and can be put away: who sits sees nothing on walking.
        var (onWalking, onLooking) = (walkHint is { ActiveSelf: true }, lookHint is { ActiveSelf: true });
        var putsAway = !AreCovered && (onWalking || onLooking);
        (_hasWalked, _hasLooked) = (putsAway && (_hasWalked || onWalking), putsAway && (_hasLooked || onLooking));
        _isAskedFor = true;
        _turned = 0;
        AreCovered = false;
    }

    protected override void OnStarted() => (_hasWalked, _hasLooked) = (IsKept(WalkLearntKey), IsKept(LookLearntKey));

    protected override void LateTick()
    {
        var player = NetworkClient.LocalPlayer?.Find<Android_NetworkCharacterController>();
        if (player != null)
        {
            _turned += player.TurnByFingers;
            _hasLooked |= Math.Abs(_turned) > RealTurn;
            _hasWalked |= player.HasMovementInput();
        }
        if (!_isLearnt)
        {
            if (_hasWalked || IsRead(walkHint, ref _walkHintShown)) Keep(WalkLearntKey);
            if (_hasLooked || IsRead(lookHint, ref _lookHintShown)) Keep(LookLearntKey);
            _isLearnt = _hasWalked && _hasLooked;
        }
        var hasRoom = player is { IsTabletVisible: false } && !AreCovered;
        walkHint?.ActiveSelf = !_hasWalked && hasRoom && player!.networkSit == null;
        lookHint?.ActiveSelf = !_hasLooked && hasRoom;
        toolsHint?.ActiveSelf = _isAskedFor && lookHint is { ActiveSelf: true } && RoomPermissionHelper.LocalUserCanUseLaser();
    }

    private static bool IsRead(SceneObject? hint, ref float secondsShown)
    {
        if (hint is { Active: true }) secondsShown += Time.Delta;
        return secondsShown > SecondsToRead;
    }

    private bool IsKept(string key) => Preferences.Get(key, 0) == 1;

    private void Keep(string key)
    {
        if (IsKept(key)) return;
        Preferences.Set(key, 1);
        Preferences.Save();
    }
}

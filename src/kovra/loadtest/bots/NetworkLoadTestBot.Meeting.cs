/*
 * Runs a bot as a seated guest, in a cycle from Seated to Outbound to Inbound and back.
 * SetMeetingSimulation takes the settings and seats the bot; from then on Tick calls TickMeeting
 * in each server frame, until another mode clears _meetingMode. Walking and talking have separate
 * timers, so a bot may speak while it walks. The walk and the idle look share one yaw and pitch,
 * which ApplyLookRotation puts on the bot.
 */
using System.Numerics;
using Kovra.Engine;

// A guest of a meeting: sits, looks around a little, speaks now and then, and sometimes takes a short walk.
public sealed partial class NetworkLoadTestBot
{
    public enum MeetingMovePhase { Seated = 0, Outbound = 1, Inbound = 2 }

    /// <summary>Degrees that a seated bot looks up and down at most, and the share of a change of its look that goes there.</summary>
    private const float MostPitch = 12, PitchShare = 0.35f;
    private const float WalkReachDistance = 0.15f, ShortestWalkRadius = 0.5f, ShortestLookInterval = 0.1f;
    private const float UsualSyncInterval = 0.05f;

    private bool _meetingMode;
    private MeetingSimulationSettings _meetingSettings;
    private MeetingMovePhase _meetingMovePhase;
    private Vector3 _meetingWalkTarget;
    /// <summary>
    /// When the present seat ends or, during a walk, the one deadline for both ways together.
    /// </summary>
    private double _meetingLocomotionUntil;
    private bool _meetingTalking;
    private double _meetingStateUntil;
    private float _meetingLookYaw;
    private float _meetingLookPitch;
    private double _meetingNextLookJitter;

    /// <summary>Switched off, the bot stands still until it is told to wander.</summary>
    public void SetMeetingSimulation(bool active, MeetingSimulationSettings settings)
    {
        _meetingMode = active;
        if (!active) return;
        _stressVoiceActive = _stressMovementActive = _boneStressActive = _meetingTalking = false;
        _meetingStateUntil = 0;
        _meetingSettings = settings;
        // A walk goes at least 0.35 of this, so 0.175 at the shortest: still beyond
        // WalkReachDistance, or it could end where it starts.
        _meetingSettings.MoveRadius = Math.Clamp(settings.MoveRadius, ShortestWalkRadius, FarthestWalk);
        _meetingSettings.MoveSpeed = Math.Clamp(settings.MoveSpeed, 0, FastestWalk);
        _meetingLookYaw = Transform.Angles.Y;
        _meetingLookPitch = 0;
        _meetingNextLookJitter = 0;
        ConfigureNetworkTransform(settings.SyncInterval > 0 ? settings.SyncInterval : UsualSyncInterval);
        // Comes last, as it draws the first wait from the settings and applies the look set above.
        SitDown();
    }

    private void TickMeeting()
    {
        // Before the look, so that a bot that has just got up keeps its yaw for the walk.
        TickLocomotion();
        if (_meetingMovePhase == MeetingMovePhase.Seated) LookAround();
        TickTalking();
        if (_meetingTalking) SendVoicePackets(_meetingSettings.VoicePacketsPerSecond);
    }

    private void TickLocomotion()
    {
        var isTimeUp = Time.Now >= _meetingLocomotionUntil;
        switch (_meetingMovePhase)
        {
            // A ratio of 0 never lets it walk and 1 lets it each time. A lost draw falls to the
            // next case, which starts another wait.
            case MeetingMovePhase.Seated when isTimeUp && World.Current.Random.NextSingle() < _meetingSettings.MoveActiveRatio:
                var radius = _meetingSettings.MoveRadius;
                _meetingWalkTarget = _origin + AnyDirection() * Between(0.35f * radius, radius);
                _meetingMovePhase = MeetingMovePhase.Outbound;
                _meetingLocomotionUntil = Time.Now + Between(_meetingSettings.WalkMinSeconds, _meetingSettings.WalkMaxSeconds);
                break;
            case MeetingMovePhase.Seated when isTimeUp:
                SitDown();
                break;
            // The condition itself moves the bot, so WalkTowards has to stand before isTimeUp: the
            // other way round, the last step would be left out.
            case MeetingMovePhase.Outbound when WalkTowards(_meetingWalkTarget) || isTimeUp:
                // The way back has only the time that is left.
                _meetingMovePhase = MeetingMovePhase.Inbound;
                break;
            case MeetingMovePhase.Inbound when WalkTowards(_origin) || isTimeUp:
                SitDown();
                break;
        }
    }

    private void SitDown()
    {
        _meetingMovePhase = MeetingMovePhase.Seated;
        _meetingLocomotionUntil = Time.Now + Between(_meetingSettings.SeatedBetweenWalksMin, _meetingSettings.SeatedBetweenWalksMax);
        // Set outright, since time may run out before the bot has walked all the way back.
        SyncTransform.Position = _origin;
        ApplyLookRotation();
    }

    /// <summary>True once it is there.</summary>
    private bool WalkTowards(Vector3 target)
    {
        var body = SyncTransform;
        if (Vector3.Distance(body.Position, target) <= Math.Max(waypointReachDistance, WalkReachDistance))
        {
            body.Position = target;
            return true;
        }
        body.Position = Vectors.Towards(body.Position, target, _meetingSettings.MoveSpeed * Time.Delta);
        var ahead = (target - body.Position).Level();
        // Within a centimetre there is no clear direction left, so it keeps the yaw it has.
        if (ahead.LengthSquared() <= 0.0001f) return false;
        _meetingLookYaw = Rotation.Looking(ahead).ToAngles().Y;
        ApplyLookRotation();
        return false;
    }

    private void LookAround()
    {
        if (Time.Now < _meetingNextLookJitter) return;
        _meetingNextLookJitter = Time.Now + Math.Max(_meetingSettings.LookJitterInterval, ShortestLookInterval);
        var most = Math.Clamp(_meetingSettings.LookJitterDegrees, 0, 180);
        _meetingLookYaw += Between(-most, most);
        // With 20 degrees of jitter the yaw changes by up to 20 and the pitch by up to 7. Only the
        // pitch has a limit on its sum.
        _meetingLookPitch = Math.Clamp(_meetingLookPitch + PitchShare * Between(-most, most), -MostPitch, MostPitch);
        ApplyLookRotation();
    }

    private void TickTalking()
    {
        if (Time.Now < _meetingStateUntil) return;
        var (wasTalking, settings) = (_meetingTalking, _meetingSettings);
        // Speech is always followed by a silence, and only after that comes a new draw. A lost
        // draw is repeated after 1 to 3 seconds.
        _meetingTalking = !wasTalking && World.Current.Random.NextSingle() < settings.ActiveSpeakerRatio;
        _meetingStateUntil = Time.Now + (_meetingTalking ? Between(settings.TalkMinSeconds, settings.TalkMaxSeconds)
            : wasTalking ? Between(settings.SilentMinSeconds, settings.SilentMaxSeconds)
            : Between(1, 3));
    }

    private void ApplyLookRotation()
    {
        Transform.WorldRotation = Rotation.FromAngles(0, _meetingLookYaw, 0);
        // Written second, so that the pitch stays where the target is the bot's own transform or
        // hangs below it.
        SyncTransform.WorldRotation = Rotation.FromAngles(_meetingLookPitch, _meetingLookYaw, 0);
    }
}

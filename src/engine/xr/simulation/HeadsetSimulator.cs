using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Lets a person without a headset play one, one hand at a time; <see cref="HeadsetHint"/> tells the keys. It feeds only
/// what the person changes, so that what the pilot or a test has fed stays.
/// </summary>
internal sealed class HeadsetSimulator(World world, Headset headset)
{
    private const float DegreesAPixel = 0.15f, SteepestLook = 85, RestingDegrees = 27;
    private const float StepSpeed = 1, PlayAreaRadius = 1.5f;
    private const float ReachSpeed = 0.6f, UsualReach = 0.42f, ShortestReach = 0.2f, LongestReach = 0.7f;
    private const float ThrowSpeed = 4, SecondsOfThrow = 0.2f;
    private const float FarAway = 10;

    /// <summary>Metres that the hand keeps from what it points at. From within or behind, its ray would not meet that.</summary>
    private const float RoomToPoint = 0.2f;

    private readonly InputState _input = world.Input;
    private readonly RayHit[] _hits = new RayHit[16];
    private readonly HandRoom _room = new();
    private readonly HashSet<HandSide> _closedByKey = [];
    private HeadsetHint? _hint;
    private HandSide _side = HandSide.Right;
    private bool _followsMouse, _trigger, _primary, _points = true;
    private float? _secondsOfSwing;
    private float _reach = UsualReach, _aimDistance = FarAway;
    private Vector2 _stick;
    private Vector3 _shoulder = Shoulder(HandSide.Right);

    private Controller Hand => headset[_side];

    /// <summary>Low in the view and pointing at the floor, so that neither it nor its ray is in the way.</summary>
    public static TrackedPose AtRest(HandSide side, TrackedPose head)
    {
        var downAndOut = Rotation.FromAngles(RestingDegrees, MathF.CopySign(RestingDegrees, Shoulder(side).X), 0);
        return head.ToOuter(new TrackedPose(Shoulder(side) + Vector3.UnitZ * UsualReach, downAndOut));
    }

    /// <summary>The wheel scrolls what the mouse's hand points at.</summary>
    public Vector2 WheelOf(HandSide side) => side == _side ? _input.Wheel : default;

    /// <summary>Somebody else places the hands now, until the mouse moves again.</summary>
    public void LeaveHands() => _followsMouse = false;

    /// <summary>The hands go along, as arms do.</summary>
    public void MoveHead(TrackedPose to)
    {
        var from = headset.Head.FedPose;
        headset.Head.FedPose = to;
        headset.Left.FedPose = to.ToOuter(from.ToInner(headset.Left.FedPose));
        headset.Right.FedPose = to.ToOuter(from.ToInner(headset.Right.FedPose));
    }

    public void Feed(float seconds)
    {
        // In a scene without a rig, mouse and keys mean something else.
        var hasRig = Search.First<PlayArea>() != null;
        var isTyping = _input.TextEntry != null;
        if (Screen.Of(world).Device != null) ShowHint(hasRig && !isTyping);
        if (!hasRig)
        {
            LetGo();
            return;
        }
        if (!isTyping) FeedKeys(seconds);
        FeedPrimary(!isTyping && _input.IsHeld(Key.B));
        FeedStick(isTyping ? default : new Vector2(Tilt(Key.D, Key.A), Tilt(Key.W, Key.S)));
        if (_secondsOfSwing != null) SwingAndOpen(seconds);
        else FeedMouse();
    }

    /// <summary>A hand that stayed closed after it took a seat would press no button, since it still holds the seat.</summary>
    private static bool IsAtWork(HandSide side) => HeldBy(side) is { StaysInHand: true };

    private static Interactable? HeldBy(HandSide side) => Search.All<HandController>().Find(hand => hand.Side == side)?.Held;

    private static Vector3 Shoulder(HandSide side) => new(side == HandSide.Left ? -0.24f : 0.24f, -0.21f, 0);

    private void FeedKeys(float seconds)
    {
        if (_input.WentDown(Key.X)) ChangeHands();
        // No mouse swings the hand fast enough for a throw.
        if (_input.WentDown(Key.G) && Hand.FedGrip > 0 && _input.IsHeld(Key.R)) _secondsOfSwing = 0;
        else if (_input.WentDown(Key.G)) FeedGrip(_side, Hand.FedGrip == 0);
        OpenWhenIdle(HandSide.Left);
        OpenWhenIdle(HandSide.Right);
        _reach = Math.Clamp(_reach + Tilt(Key.R, Key.F) * ReachSpeed * seconds, ShortestReach, LongestReach);

        var step = new Vector3(Tilt(Key.Right, Key.Left), 0, Tilt(Key.Up, Key.Down));
        if (step == default) return;
        var head = headset.Head.FedPose;
        var heading = Rotation.About(Vector3.UnitY, head.Rotation.ToAngles().Y);
        var place = head.Position + Vector3.Transform(step, heading) * StepSpeed * seconds;
        if (place.Level().Length() < PlayAreaRadius) MoveHead(head with { Position = place });
    }

    /// <summary>The hand that is left behind keeps its grip, so that both can hold one thing.</summary>
    private void ChangeHands()
    {
        LetGo();
        _secondsOfSwing = null;
        if (Hand.FedGrip == 0) Hand.FedPose = AtRest(_side, headset.Head.FedPose);
        _side = _side == HandSide.Left ? HandSide.Right : HandSide.Left;
        _shoulder = Shoulder(_side);
        _followsMouse = false;
    }

    private void FeedGrip(HandSide side, bool held)
    {
        headset[side].FedGrip = held ? 1 : 0;
        if (held) _closedByKey.Add(side);
        else _closedByKey.Remove(side);
    }

    /// <summary>
    /// It opens while it still moves, as a hand does that throws. What it holds has come along for a frame at least, however long
    /// that was, and so has a speed.
    /// </summary>
    private void SwingAndOpen(float seconds)
    {
        var pose = Hand.FedPose;
        Hand.FedPose = pose with { Position = pose.Position + Vector3.Transform(Vector3.UnitZ, pose.Rotation) * ThrowSpeed * seconds };
        if (_secondsOfSwing >= SecondsOfThrow) FeedGrip(_side, false);
        _secondsOfSwing = _secondsOfSwing < SecondsOfThrow ? _secondsOfSwing + seconds : null;
    }

    /// <summary>What the other hand held may also be gone, as a tool is with its room.</summary>
    private void OpenWhenIdle(HandSide side)
    {
        if (!_closedByKey.Contains(side) || headset[side].Grip is not { IsHeld: true, WentDown: false } || IsAtWork(side)) return;
        FeedGrip(side, false);
        if (side != _side) headset[side].FedPose = AtRest(side, headset.Head.FedPose);
    }

    /// <summary>Of what is held down by a key or a mouse button.</summary>
    private void LetGo()
    {
        FeedTrigger(false);
        FeedPrimary(false);
        FeedStick(default);
    }

    private void FeedTrigger(bool held)
    {
        if (held != _trigger) Hand.FedTrigger = (_trigger = held) ? 1 : 0;
    }

    private void FeedPrimary(bool held)
    {
        if (held != _primary) Hand.FedPrimary = _primary = held;
    }

    private void FeedStick(Vector2 stick)
    {
        if (stick != _stick) Hand.FedStick = _stick = stick;
    }

    private void FeedMouse()
    {
        FeedTrigger(_input.IsMouseHeld(0));
        if (_input.IsMouseHeld(1))
        {
            Look(_input.MouseMovement * DegreesAPixel);
            return;
        }
        _followsMouse |= _input.MouseMovement != default || _input.MouseWentDown(0);
        if (_followsMouse && Camera.Main is { } eye) AimAtMouse(eye);
    }

    private void Look(Vector2 degrees)
    {
        if (degrees == default) return;
        var head = headset.Head.FedPose;
        var angles = head.Rotation.ToAngles();
        var pitch = Math.Clamp(Rotation.Difference(0, angles.X) - degrees.Y, -SteepestLook, SteepestLook);
        MoveHead(head with { Rotation = Rotation.FromAngles(pitch, angles.Y + degrees.X, 0) });
    }

    /// <summary>
    /// The ray does not start at the eye, so it has to know how far away the thing under the mouse is. The hand stays before that
    /// and points at it. With something to carry it does so only for a screen, and else keeps its aim, or the thing would turn.
    /// </summary>
    private void AimAtMouse(Camera eye)
    {
        var sight = eye.ScreenRay(_input.MousePosition);
        var held = Hand.Grip.IsHeld ? HeldBy(_side) : null;
        var distance = DistanceAlong(sight, held, out var isOnScreen);
        // The stroke of a pen would leap at every edge that the mouse passes.
        if (!_trigger) _points = held == null || isOnScreen;
        if (held == null || !_trigger && held is GrabInteractable { AttachPoint: not null }) _aimDistance = distance;
        var reach = _points ? Math.Clamp(distance - RoomToPoint, ShortestReach, _reach) : _reach;
        // What it takes stays there, until R moves it on.
        if (held == null && Hand.FedGrip > 0) _reach = reach;
        var towardsMouse = eye.Transform.ToLocalDirection(sight.Direction);
        var fromShoulder = Vectors.Lerp(Vector3.UnitZ, towardsMouse, 0.3f) * reach;
        var target = towardsMouse * (_points ? distance : MathF.Max(_aimDistance, reach + 0.1f));
        if (held == null) _shoulder = _room.FindShoulder(Shoulder(_side), fromShoulder, target, eye.Transform);
        var place = _shoulder + fromShoulder;
        Hand.FedPose = headset.Head.FedPose.ToOuter(new TrackedPose(place, Rotation.Looking(target - place)));
    }

    /// <summary>Past what the hand holds: that would come under the mouse, move the aim, and so move itself.</summary>
    private float DistanceAlong(Ray sight, Interactable? held, out bool isOnScreen)
    {
        var (thing, solid) = (FarAway, FarAway);
        foreach (var hit in _hits.AsSpan(0, Physics.RayCastAll(sight, _hits, FarAway, alsoTriggers: true)))
        {
            var owner = hit.SceneObject.FindInParents<Interactable>();
            if (owner != null && owner == held) continue;
            // A tool that hangs in the air is no solid body, but can be taken.
            if (owner?.IsFoundBy(hit.Collider) == true) thing = MathF.Min(thing, hit.Distance);
            if (hit.Collider.IsTrigger) continue;
            solid = hit.Distance;
            break;
        }
        isOnScreen = Canvas.NearestInWorld(world, default, sight, solid, out var distance) is { } widget
            && (held == null || !widget.Transform.IsBelow(held.Transform));
        if (isOnScreen) return distance;
        // What nobody may take now is still what the mouse is on.
        foreach (var locked in Search.All<GrabInteractable>())
            if (locked.Find<Collider>() is { IsActive: false } shape && Physics.Meets(sight, shape, out var there))
                thing = MathF.Min(thing, there);
        return MathF.Min(thing, solid);
    }

    private void ShowHint(bool keysWork)
    {
        if (!_hint.Exists()) _hint = HeadsetHint.Make(world);
        _hint.SceneObject.ActiveSelf = keysWork;
        if (keysWork && _input.WentDown(Key.H)) _hint.ShowsKeys = !_hint.ShowsKeys;
        (_hint.Side, _hint.IsClosed) = (_side, Hand.FedGrip != 0);
    }

    private int Tilt(Key more, Key less) => (_input.IsHeld(more) ? 1 : 0) - (_input.IsHeld(less) ? 1 : 0);
}

using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// A thing that hands carry and throw. It stays as it was taken, or jumps into the hand where it has an attach point. What a
/// ray takes from afar comes to the hand, to be carried and turned there; the stick pushes it away and draws it in. Between two
/// hands it turns with the line from one to the other. Forces leave it alone while it is held.
/// </summary>
[OnlyOne, Order(HeadsetOrder.Carrying), OpenToPacks]
public class GrabInteractable : Interactable
{
    /// <summary>Metres that stay free between a hand and what its ray has fetched, and seconds for most of the way.</summary>
    private const float FetchedGap = 0.25f, SecondsToFetch = 0.08f;

    /// <summary>Metres a second.</summary>
    private const float StickSpeed = 3, StickRests = 0.3f;

    private Hold _hold;

    /// <summary>Metres at which a single ray holds it: at first, and by the stick. Null in any other hold.</summary>
    private (float Nearest, float Wanted)? _reach;
    private RecentMotion? _motion;
    private PlayArea? _carriedIn;
    private bool _wasKinematic, _isThrowDue;

    public bool TracksRotation { get; set; } = true;

    /// <summary>Two hands may stretch it, if it has a <see cref="GrabScaler"/>.</summary>
    public bool TracksScale { get; set; } = true;

    /// <summary>Otherwise it is taken out of its parent for good.</summary>
    public bool KeepsParent { get; set; } = true;

    public bool ThrowsOnRelease { get; set; } = true;

    /// <summary>A throw has the mean speed of this much time before the release.</summary>
    public float ThrowSmoothingSeconds { get; set; } = 0.25f;
    public float ThrowVelocityScale { get; set; } = 1.5f;
    public float ThrowAngularVelocityScale { get; set; } = 1;

    /// <summary>It falls when it is let go, also if it floated before.</summary>
    public bool GravityOnRelease { get; set; }

    protected internal override bool StaysInHand => true;

    protected override void OnSelectEntered(InteractionEvent happened)
    {
        if (Selectors.Count == 1) PickUp(happened.Interactor);
        TakeHold();
    }

    protected override void OnSelectExited(InteractionEvent happened)
    {
        if (IsSelected) TakeHold();
        else PutDown(throws: ThrowsOnRelease && !happened.IsCancelled);
    }

    protected override void LateTick()
    {
        if (IsSelected) Follow();
        else if (_isThrowDue) Throw();
    }

    private void PickUp(Interactor hand)
    {
        (_carriedIn, _isThrowDue) = (hand.PlayArea, false);
        (_motion ??= new RecentMotion()).Clear();
        if (!KeepsParent) Transform.SetParent(null);
        if (Find<RigidBody>() is { } body) (_wasKinematic, body.IsKinematic) = (body.IsKinematic, true);
    }

    private void PutDown(bool throws)
    {
        if (Find<RigidBody>() is not { } body) return;
        body.IsKinematic = _wasKinematic;
        body.UsesGravity |= GravityOnRelease;
        // Later in this frame, when the listeners have decided whether the body is free to fly.
        _isThrowDue = throws;
    }

    private void TakeHold()
    {
        var grasp = Hold.GraspOf(Selectors, out var span);
        var thing = TrackedPose.Of(Transform);
        var inGrasp = Selectors.Count == 1 && AttachPoint.Exists() ? TrackedPose.Of(AttachPoint).ToInner(thing) : grasp.ToInner(thing);
        _hold = new Hold(inGrasp, span, Transform.LocalScale);
        _reach = null;
        if (Selectors is not [RayInteractor] || AttachPoint.Exists()) return;
        // A large thing stops where it can still be seen whole.
        var size = SceneObject.FindInChildren<Collider>()?.Bounds.Size.Length() ?? 0;
        var nearest = Math.Min(inGrasp.Position.Length(), FetchedGap + size / 2);
        _reach = (nearest, nearest);
    }

    private void Follow()
    {
        var grasp = Hold.GraspOf(Selectors, out var span);
        if (Selectors is [RayInteractor ray] && _reach is var (nearest, wanted)) Reel(ray, nearest, wanted);
        var inGrasp = _hold.InGrasp;
        if (Selectors.Count > 1)
        {
            grasp = _hold.Turned(grasp, span);
            var growth = Stretch(span);
            // In the hands it grows around them. At the end of two rays it would recede as it grows, and look no larger.
            if (Selectors[0] is not RayInteractor) inGrasp = inGrasp with { Position = inGrasp.Position * growth };
        }
        var pose = grasp.ToOuter(inGrasp);
        Transform.SetPose(pose.Position, TracksRotation ? pose.Rotation : Transform.WorldRotation);
        _motion!.Note(SceneObject.World.Clock.Now, Floor.ToInner(TrackedPose.Of(Transform)));
    }

    private void Reel(RayInteractor ray, float nearest, float wanted)
    {
        const float Noticeable = 0.01f;
        var (seconds, stick) = (SceneObject.World.Clock.Delta, ray.Hand!.Device.Stick.Y);
        // The middle of a very large thing is farther away than the ray reaches.
        var farthest = Math.Max(nearest, ray.Length);
        if (MathF.Abs(stick) > StickRests) wanted = Math.Clamp(wanted + stick * StickSpeed * seconds, nearest, farthest);
        _reach = (nearest, wanted);
        var place = _hold.InGrasp.Position;
        var left = wanted - place.Length();
        if (MathF.Abs(left) < Noticeable) return;
        var way = place.Normalized() * left * Scalars.SmoothingShare(seconds, SecondsToFetch);
        _hold = _hold with { InGrasp = _hold.InGrasp with { Position = place + way } };
        // Its way to the hand is no throw.
        _motion!.Clear();
    }

    /// <summary>Answers by how much it has grown since the second hand came.</summary>
    private float Stretch(Vector3 span) =>
        TracksScale && Find<GrabScaler>() is { IsActive: true } scaler ? scaler.Stretch(_hold.Scale, _hold.RatioOf(span)) : 1;

    private void Throw()
    {
        _isThrowDue = false;
        if (Find<RigidBody>() is not { } body) return;
        var (linear, angular) = _motion!.MeanSpeeds(ThrowSmoothingSeconds);
        body.Velocity = Vector3.Transform(linear, Floor.Rotation) * ThrowVelocityScale;
        body.AngularVelocity = Vector3.Transform(angular, Floor.Rotation) * ThrowAngularVelocityScale;
    }

    /// <summary>Motion is measured from the play area, so that a teleport is not taken for a throw.</summary>
    private TrackedPose Floor => _carriedIn.Exists() ? TrackedPose.Of(_carriedIn.Transform) : new TrackedPose(default);

    /// <summary>How the thing lay in the hands when their number last changed.</summary>
    private readonly record struct Hold(TrackedPose InGrasp, Vector3 Span, Vector3 Scale)
    {
        /// <summary>Hands that are nearer to each other tell no direction.</summary>
        private const float LeastSpan = 0.01f;

        /// <summary>One hand's own pose, or the middle between the first two and the way from one to the other.</summary>
        public static TrackedPose GraspOf(IReadOnlyList<Interactor> hands, out Vector3 span)
        {
            var first = TrackedPose.Of(hands[0].Transform);
            span = hands.Count > 1 ? hands[1].Transform.Position - first.Position : default;
            return hands.Count > 1 ? new TrackedPose(first.Position + span / 2) : first;
        }

        public TrackedPose Turned(TrackedPose grasp, Vector3 span) =>
            Tells(span) ? grasp with { Rotation = Rotation.Between(Span, span) } : grasp;

        public float RatioOf(Vector3 span) => Tells(span) ? span.Length() / Span.Length() : 1;

        private bool Tells(Vector3 span) => Span.Length() > LeastSpan && span.Length() > LeastSpan;
    }
}

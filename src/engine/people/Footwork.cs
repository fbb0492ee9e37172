using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Where the feet of a body go that is moved from above. A foot stays where it was put until the body has left it behind or has
/// turned away; then it steps, one at a time, to where the body is about to be. Places are on the floor, with y = 0.
/// </summary>
internal sealed class Footwork
{
    private const float StanceWidth = 0.105f, LeastGap = 0.12f, ToesOutward = 7, FarthestFromBody = 0.5f;
    private const float StepDistance = 0.15f, StepDegrees = 32, TidyShare = 0.35f, TidyAfterSeconds = 0.4f;
    private const float ShuffleSeconds = 0.3f, WalkSeconds = 0.42f, RunSeconds = 0.26f;

    private readonly Foot[] _feet = [new(-1), new(1)];
    private Foot? _swinging;
    private Vector3 _liftedAt;
    private float _liftedHeading, _progress, _standingSeconds;

    public sealed class Foot(int side)
    {
        public int Side => side;
        public Vector3 Place { get; set; }
        public float Heading { get; set; }

        /// <summary>Metres above the floor.</summary>
        public float Lift { get; set; }
    }

    /// <summary>What the feet have to carry.</summary>
    /// <param name="Width">1 for the usual stance of a person of the standard height.</param>
    public readonly record struct Body(Vector3 Place, float Heading, Vector3 Velocity, float Width);

    /// <summary>Left is 0.</summary>
    public Foot this[int index] => _feet[index];

    public Vector3 Middle => (_feet[0].Place + _feet[1].Place) / 2;
    public float Heading => _feet[0].Heading + Rotation.Difference(_feet[0].Heading, _feet[1].Heading) / 2;

    public void PutBelow(Body body)
    {
        _swinging = null;
        foreach (var foot in _feet)
        {
            foot.Place = HomeOf(foot, body);
            foot.Heading = HeadingOf(foot, body);
            foot.Lift = 0;
        }
    }

    public void Carry(TrackedPose move)
    {
        var turn = PersonRig.HeadingOf(move.Rotation);
        _liftedAt = move.ToOuter(new TrackedPose(_liftedAt)).Position.Level();
        _liftedHeading += turn;
        foreach (var foot in _feet)
        {
            foot.Place = move.ToOuter(new TrackedPose(foot.Place)).Position.Level();
            foot.Heading += turn;
        }
    }

    public void Advance(Body body, float seconds)
    {
        if (_swinging == null) ChooseFoot(body, seconds);
        if (_swinging != null) Swing(_swinging, body, seconds);
        // Faster than legs can go, the feet slide rather than tear off.
        foreach (var foot in _feet)
        {
            foot.Place = Vectors.Towards(HomeOf(foot, body), foot.Place, FarthestFromBody);
            foot.Heading = body.Heading + Math.Clamp(Rotation.Difference(body.Heading, foot.Heading), -75, 75);
        }
    }

    private void ChooseFoot(Body body, float seconds)
    {
        _standingSeconds += seconds;
        var (left, right) = (NeedToStep(_feet[0], body), NeedToStep(_feet[1], body));
        if (MathF.Max(left, right) < (_standingSeconds > TidyAfterSeconds ? TidyShare : 1)) return;
        _swinging = _feet[left > right ? 0 : 1];
        _liftedAt = _swinging.Place;
        _liftedHeading = _swinging.Heading;
        _progress = 0;
        _standingSeconds = 0;
    }

    /// <summary>The foot has to step when this reaches 1.</summary>
    private static float NeedToStep(Foot foot, Body body)
    {
        var way = HomeOf(foot, body) + body.Velocity * 0.25f - foot.Place;
        var turn = Rotation.Difference(foot.Heading, HeadingOf(foot, body));
        // A turn begins with the foot on its side.
        return MathF.Max(way.Length() / StepDistance, (MathF.Abs(turn) + MathF.Sign(turn) * foot.Side) / StepDegrees);
    }

    private void Swing(Foot foot, Body body, float seconds)
    {
        var speed = body.Velocity.Length();
        var duration = Scalars.Lerp(Scalars.Lerp(ShuffleSeconds, WalkSeconds, speed), RunSeconds, Scalars.Fraction(1.2f, 3, speed));
        var standing = _feet[foot == _feet[0] ? 1 : 0];
        var hurry = 1 + 2 * Scalars.Fraction(0.3f, FarthestFromBody, Vector3.Distance(standing.Place, HomeOf(standing, body)));
        _progress = MathF.Min(_progress + seconds * hurry / duration, 1);

        // It lands as far ahead of the body as it will be behind when it leaves the floor again.
        var goal = HomeOf(foot, body) + body.Velocity * duration * (1 - _progress + 0.42f);
        var outward = Outward(foot, body);
        goal += outward * MathF.Max(LeastGap - Vector3.Dot(goal - standing.Place, outward), 0);

        var share = Scalars.SmoothStep(_progress);
        foot.Place = Vector3.Lerp(_liftedAt, goal, share);
        foot.Heading = _liftedHeading + Rotation.Difference(_liftedHeading, HeadingOf(foot, body)) * share;
        var height = Scalars.Lerp(0.035f, 0.13f, Vector3.Distance(_liftedAt, goal) / 1.5f);
        foot.Lift = _progress < 1 ? height * MathF.Sin(MathF.Pow(_progress, 0.7f) * MathF.PI) : 0;
        if (_progress == 1) _swinging = null;
    }

    private static Vector3 HomeOf(Foot foot, Body body) => body.Place + Outward(foot, body) * StanceWidth * body.Width;

    private static float HeadingOf(Foot foot, Body body) => body.Heading + ToesOutward * body.Width * body.Width * foot.Side;

    private static Vector3 Outward(Foot foot, Body body) =>
        Vector3.Transform(Vector3.UnitX * foot.Side, Rotation.FromAngles(0, body.Heading, 0));
}

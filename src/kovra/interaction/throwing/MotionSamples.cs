using System.Numerics;
using Kovra.Engine;

/// <summary>How fast a held thing moved and turned in the last physics steps.</summary>
internal sealed class MotionSamples
{
    private readonly List<(Vector3 Linear, Vector3 Angular)> _samples = new(8);
    private Vector3 _previousPosition;
    private Quaternion _previousRotation;

    public int Count => _samples.Count;

    /// <summary>The mean of the vectors, so that a shake to and fro counts as standing still.</summary>
    public (Vector3 Linear, Vector3 Angular) Mean
    {
        get
        {
            var linear = Vector3.Zero;
            var angular = Vector3.Zero;
            foreach (var sample in _samples)
            {
                linear += sample.Linear / Count;
                angular += sample.Angular / Count;
            }
            return (linear, angular);
        }
    }

    public int CountAtLeast(float speed) => _samples.Count(sample => sample.Linear.Length() >= speed);

    public void Restart(Transform thing)
    {
        _samples.Clear();
        Remember(thing);
    }

    /// <summary>Call it in a fixed tick.</summary>
    public void Add(Transform thing, int mostSamples)
    {
        // A hand moves the thing once a frame. On a slow machine a frame has several steps, and they share its way.
        var share = 1f / (1 + Time.FixedStepsLeft);
        var perSecond = share / MathF.Max(Time.FixedDelta, 0.0001f);
        var turn = thing.WorldRotation * Quaternion.Inverse(_previousRotation);
        // The shorter way round.
        if (turn.W < 0) turn = -turn;
        var axis = new Vector3(turn.X, turn.Y, turn.Z);
        var radians = 2 * MathF.Atan2(axis.Length(), turn.W);
        _samples.Add(((thing.Position - _previousPosition) * perSecond, axis.Normalized() * radians * perSecond));
        if (Count > mostSamples) _samples.RemoveAt(0);
        _previousPosition = Vector3.Lerp(_previousPosition, thing.Position, share);
        _previousRotation = Rotation.Slerp(_previousRotation, thing.WorldRotation, share);
    }

    private void Remember(Transform thing)
    {
        _previousPosition = thing.Position;
        _previousRotation = thing.WorldRotation;
    }
}

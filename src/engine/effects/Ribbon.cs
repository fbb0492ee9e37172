/*
 * Builds a mesh of left and right vertex pairs along a row of points, facing one camera. Make
 * stores the camera, widths and colours in fields that the helpers read, then drops points that
 * lie too close and measures the length. Draw walks the remaining points and adds pairs for caps
 * and corners. Finish joins neighbouring pairs with two triangles each, so pairs must be added in
 * their order along the band.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// A flat band along points that turns its face to the eye. It is made anew whenever something moves, and takes new memory
/// only when it grows.
/// </summary>
internal sealed class Ribbon
{
    private const float Apart = 1e-5f; // Nearer points count as one.
    private const float NearlyStraight = 0.99f;

    private readonly List<Vector3> _points = [];
    private Camera? _seenBy;
    private float _length, _startWidth, _endWidth;
    private Gradient _colors = new();
    private int _count;

    public Mesh Mesh { get; } = new() { Name = "Ribbon", Triangles = [[]] };

    /// <summary>Further points at each end and each corner, to make them round.</summary>
    public int CapPoints { get; set; }
    public int CornerPoints { get; set; }

    /// <summary>Metres. Ends and corners get fewer points, or none, where they are then off by no more.</summary>
    public float Tolerance { get; set; }

    public void Make(Camera camera, ReadOnlySpan<Vector3> points, bool closed, float startWidth, float endWidth, Gradient colors)
    {
        _seenBy = camera;
        _startWidth = startWidth;
        _endWidth = endWidth;
        _colors = colors;
        _count = 0;
        Take(points, closed);
        // A single point has neither a direction nor a length to divide by, so no pair is added
        // and Finish leaves no index in use.
        if (_points.Count > 1) Draw(closed && _points.Count > 2);
        Finish();
    }

    private void Take(ReadOnlySpan<Vector3> points, bool closed)
    {
        _points.Clear();
        _length = 0;
        foreach (var point in points) Take(point);
        // Repeating the first point makes the closing stretch an ordinary segment; if the line
        // already ends there, the repeat is dropped as too near.
        if (closed && _points.Count > 2) Take(_points[0]);
    }

    private void Take(Vector3 point)
    {
        if (_points.Count > 0)
        {
            var step = Vector3.Distance(_points[^1], point);
            // Negated so that a NaN distance is dropped too. Kept neighbours are thus more than
            // Apart from each other, which Direction and the divisions by _length rely on.
            if (!(step > Apart)) return;
            _length += step;
        }
        _points.Add(point);
    }

    private void Draw(bool closed)
    {
        var last = _points.Count - 1;
        var way = 0f;
        for (var i = 0; i <= last; i++)
        {
            var point = _points[i];
            if (i > 0) way += Vector3.Distance(_points[i - 1], point);
            // On a closed band the last point repeats the first, so both use the last and the
            // first segment and their edges meet. An open end has one segment, which serves for
            // both sides.
            var before = i > 0 ? Direction(i - 1) : closed ? Direction(last - 1) : Direction(0);
            var after = i < last ? Direction(i) : closed ? Direction(0) : Direction(last - 1);
            if (i == 0 && !closed) AddCap(point, -after, Across(point, after), way, outwards: false);
            AddCorner(point, Across(point, before), Across(point, after), way);
            if (i == last && !closed) AddCap(point, before, Across(point, before), way, outwards: true);
        }
    }

    private Vector3 Direction(int segment) => Vector3.Normalize(_points[segment + 1] - _points[segment]);

    /// <summary>To the right as the eye sees it, when it follows the band upwards.</summary>
    private Vector3 Across(Vector3 point, Vector3 direction)
    {
        var view = _seenBy!.Orthographic ? _seenBy.Transform.Forward : point - _seenBy.Transform.Position;
        var across = Vector3.Cross(direction, view).Normalized();
        return across == default ? _seenBy.Transform.Right : across;
    }

    private void AddCorner(Vector3 point, Vector3 before, Vector3 after, float way)
    {
        var bend = Vector3.Dot(before, after);
        var radius = WidthAt(way) / 2;
        // How far a pointed corner sticks out past the half width; the root is the cosine of half
        // the bend. At a right angle bend is 0, which gives radius / 0.707 - radius, about 0.41
        // radius. The 1e-6 keeps a full reversal from dividing by zero.
        var tipOfMiter = radius / MathF.Sqrt(MathF.Max((1 + bend) / 2, 1e-6f)) - radius;
        if (CornerPoints == 0 || bend > NearlyStraight || tipOfMiter < Tolerance)
        {
            // Wider in the bend, so that the band keeps its width on both sides of it.
            var middle = (before + after).Normalized();
            // A right angle stretches the pair by 1 / 0.707, about 1.41; the 0.5 stops sharper
            // bends at twice the width. A full reversal has no middle, so the new direction is
            // used.
            Add(point, middle == default ? after : middle / MathF.Max(Vector3.Dot(middle, after), 0.5f), way);
            return;
        }
        var steps = StepsFor(MathF.Acos(MathF.Max(bend, -1)), radius, CornerPoints + 1);
        for (var i = 0; i <= steps; i++)
        {
            var across = Vector3.Lerp(before, after, (float)i / steps).Normalized();
            Add(point, across == default ? after : across, way);
        }
    }

    private void AddCap(Vector3 point, Vector3 out_, Vector3 across, float way, bool outwards)
    {
        // StepsFor solves the chord formula for the number of steps: a quarter turn with radius
        // 0.05 and tolerance 0.001 gives 1 + (int)(1.571 * 2.5) = 4, if CapPoints allows as many.
        // With 0 steps the end stays flat.
        var steps = StepsFor(MathF.PI / 2, WidthAt(way) / 2, CapPoints);
        for (var i = 0; i < steps; i++)
        {
            // Share 0 is the tip. Share 1, the full width, is left out because the corner's pair
            // already stands there. Two steps give 0, 0.5 at the start and 0.5, 0 at the end, so
            // the pairs stay in order.
            var share = outwards ? 1 - (i + 1f) / steps : (float)i / steps;
            var (wide, far) = MathF.SinCos(share * MathF.PI / 2);
            Add(point + out_ * far * WidthAt(way) / 2, across * wide, way);
        }
    }

    /// <summary>A chord over an angle a lies about radius * a² / 8 within its arc.</summary>
    private int StepsFor(float radians, float radius, int most) =>
        Tolerance > 0 ? Math.Min(most, 1 + (int)(radians * MathF.Sqrt(radius / (8 * Tolerance)))) : most;

    private float WidthAt(float way) => Scalars.Lerp(_startWidth, _endWidth, way / _length);

    private void Add(Vector3 middle, Vector3 across, float way)
    {
        if ((_count + 1) * 2 > Mesh.Positions.Length) Grow();
        var half = across * WidthAt(way) / 2;
        var left = _count * 2;
        var share = way / _length;
        (Mesh.Positions[left], Mesh.Positions[left + 1]) = (middle - half, middle + half);
        var sight = _seenBy!.Orthographic ? _seenBy.Transform.Forward : (middle - _seenBy.Transform.Position).Normalized();
        Mesh.Normals[left] = Mesh.Normals[left + 1] = -sight;
        (Mesh.TextureCoordinates[left], Mesh.TextureCoordinates[left + 1]) = (new Vector2(share, 1), new Vector2(share, 0));
        Mesh.Colors[left] = Mesh.Colors[left + 1] = _colors.Evaluate(share);
        _count++;
    }

    private void Grow()
    {
        var size = Math.Max(16, Mesh.Positions.Length * 2);
        var (positions, normals, coordinates, colors) = (Mesh.Positions, Mesh.Normals, Mesh.TextureCoordinates, Mesh.Colors);
        Array.Resize(ref positions, size);
        Array.Resize(ref normals, size);
        Array.Resize(ref coordinates, size);
        Array.Resize(ref colors, size);
        (Mesh.Positions, Mesh.Normals, Mesh.TextureCoordinates, Mesh.Colors) = (positions, normals, coordinates, colors);
        // One quad fewer than pairs: 16 vertices are 8 pairs and 7 quads, so 42 indices. Finish
        // fills them in.
        Mesh.Triangles = [new int[(size / 2 - 1) * 6]];
    }

    private void Finish()
    {
        var triangles = Mesh.Triangles[0];
        for (var i = 0; i < triangles.Length / 6; i++)
        {
            // What is left over collapses into a point.
            var corner = i < _count - 1 ? i * 2 : -1;
            ReadOnlySpan<int> six = corner < 0 ? [0, 0, 0, 0, 0, 0] : [corner, corner + 2, corner + 1, corner + 1, corner + 2, corner + 3];
            six.CopyTo(triangles.AsSpan(i * 6));
        }
        Mesh.IndicesInUse = Math.Max(_count - 1, 0) * 6;
        Mesh.RecalculateBounds();
        Mesh.MarkChanged();
    }
}

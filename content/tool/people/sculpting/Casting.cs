/*
 * Samples the distance of a form on a grid of points, builds a closed mesh where its sign changes
 * between neighbours, and has Thinning bring that down to the wanted number of triangles. Measure
 * has to fill the whole grid before the first Connect, because cells at the rim of a block read
 * points of the next one. Points and cells share one flat index: a cell goes by its lowest point,
 * and adding a stride moves one step along that axis.
 */
using System.Numerics;

namespace Kovra.ContentTool.People;

/// <summary>Turns a form into triangles: one corner in each cell of a grid that its border passes through.</summary>
internal sealed class Casting
{
    private const int Block = 4;

    private readonly Field _form;
    private readonly Vector3 _origin;
    private readonly float _cell;
    private readonly int[] _size, _stride;
    private readonly float[] _distances;
    private readonly Dictionary<int, int> _cornerInCell = [];
    private readonly List<Vector3> _places = [];
    private readonly List<int> _triangles = [];

    private Casting(Field form, Vector3 min, Vector3 max, float cell)
    {
        _form = form;
        // Two cells of margin here, and more at the far end through the spare blocks, keep the
        // outermost points outside the form. Connect relies on that.
        _origin = min - new Vector3(2 * cell);
        _cell = cell;
        _size = [.. Enumerable.Range(0, 3).Select(axis => ((int)((max[axis] - min[axis]) / cell) / Block + 3) * Block)];
        _stride = [1, _size[0], _size[0] * _size[1]];
        _distances = new float[_stride[2] * _size[2]];
    }

    /// <summary>What reaches out of the box is cut off flat.</summary>
    /// <param name="cell">Nothing thinner than this is kept.</param>
    /// <param name="care">How much a flaw counts at a place; 1 is usual.</param>
    public static Surface Cast(Field form, Vector3 min, Vector3 max, float cell, int triangles, Func<Vector3, float>? care = null)
    {
        var (centre, half) = ((min + max) / 2, (max - min) / 2);
        Field closed = place => MathF.Max(form(place), Clay.Box(place, centre, half));
        var casting = new Casting(closed, min, max, cell);
        foreach (var block in casting.Measure()) casting.Connect(block);
        return new Thinning(closed, casting._places, casting._triangles, care ?? (_ => 1)).To(triangles);
    }

    /// <summary>Answers with the blocks near the border. The others are measured once, in their middle.</summary>
    private List<int> Measure()
    {
        List<int> near = [];
        for (var z = 0; z < _size[2]; z += Block)
            for (var y = 0; y < _size[1]; y += Block)
                for (var x = 0; x < _size[0]; x += Block)
                {
                    var block = x + y * _stride[1] + z * _stride[2];
                    var middle = _form(PlaceOf(block) + new Vector3(_cell * (Block - 1) / 2));
                    // The corners of a block are about 2.6 cells from its middle. The limit of 5.2
                    // leaves room for forms whose distance is only approximate; too low a limit
                    // would tear holes.
                    var isNear = MathF.Abs(middle) < _cell * Block * 1.3f;
                    for (var i = 0; i < Block * Block * Block; i++)
                        _distances[PointIn(block, i)] = isNear ? _form(PlaceOf(PointIn(block, i))) : middle;
                    if (isNear) near.Add(block);
                }
        return near;
    }

    /// <summary>Each line of the grid that crosses the border gets two triangles between the four cells around it.</summary>
    private void Connect(int block)
    {
        for (var i = 0; i < Block * Block * Block; i++)
            for (var axis = 0; axis < 3; axis++)
            {
                var point = PointIn(block, i);
                // At the end of a row the next index wraps into another row, but both points lie
                // in the margin, so nothing crosses there.
                if (point + _stride[axis] >= _distances.Length || !Crosses(point, point + _stride[axis])) continue;
                var (u, v) = (_stride[(axis + 1) % 3], _stride[(axis + 2) % 3]);
                // Swapping turns the triangles round, so that they run counterclockwise seen from
                // outside whichever end of the line is inside.
                if (_distances[point] >= 0) (u, v) = (v, u);
                var (a, b, c, d) = (CornerIn(point - u - v), CornerIn(point - v), CornerIn(point), CornerIn(point - u));
                _triangles.AddRange(a, b, c, a, c, d);
            }
    }

    private int CornerIn(int cell)
    {
        // Neighbouring triangles must share one corner, or the mesh would fall apart into loose
        // pieces.
        if (_cornerInCell.TryGetValue(cell, out var known)) return known;
        var sum = Vector4.Zero;
        for (var axis = 0; axis < 3; axis++)
            for (var line = 0; line < 4; line++)
            {
                var from = cell + line % 2 * _stride[(axis + 1) % 3] + line / 2 * _stride[(axis + 2) % 3];
                var to = from + _stride[axis];
                if (!Crosses(from, to)) continue;
                // Distances of -1 and 3 put the crossing at a quarter of the way. The signs
                // differ, so the divisor is never 0; W counts the crossings for the mean.
                sum += new Vector4(Vector3.Lerp(PlaceOf(from), PlaceOf(to), _distances[from] / (_distances[from] - _distances[to])), 1);
            }
        _places.Add(sum.AsVector3() / sum.W);
        return _cornerInCell[cell] = _places.Count - 1;
    }

    /// <summary>
    /// Exactly 0 counts as outside, as it does when Connect picks the winding.
    /// </summary>
    private bool Crosses(int from, int to) => _distances[from] < 0 != _distances[to] < 0;

    /// <summary>
    /// For example, i = 27 is 3 along x, 2 along y and 1 along z.
    /// </summary>
    private int PointIn(int block, int i) => block + i % Block + i / Block % Block * _stride[1] + i / (Block * Block) * _stride[2];

    private Vector3 PlaceOf(int point) => _origin + new Vector3(point % _size[0], point / _size[0] % _size[1], point / _stride[2]) * _cell;
}

/*
 * Keeps weighted squared distances to planes as the coefficients of one quadratic, so adding two
 * quadrics joins their planes and ErrorAt costs the same for any number of them.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>The sum of squared distances to many planes, each with a weight, as a function of the place.</summary>
internal struct Quadric
{
    /// <summary>
    /// Factors of the squares, of xy, yz and zx in that order, and of x, y and z; ErrorAt must pair
    /// them alike.
    /// </summary>
    private Vector3 _diagonal, _mixed, _linear;
    private float _constant, _weight;

    public static Quadric FromPlane(Vector3 normal, Vector3 point, float weight)
    {
        // The distance of p is dot(normal, p) + offset, if the normal has length one. Normal (0,
        // 1, 0) through height 2 gives -2; at height 5, with weight 1, ErrorAt finds 25 - 20 + 4 =
        // 9.
        var offset = -Vector3.Dot(normal, point);
        return new Quadric
        {
            _diagonal = normal * normal * weight,
            _mixed = new Vector3(normal.X * normal.Y, normal.Y * normal.Z, normal.Z * normal.X) * weight,
            _linear = normal * (offset * weight),
            _constant = offset * offset * weight,
            _weight = weight,
        };
    }

    public static Quadric operator +(Quadric one, Quadric other) => new()
    {
        _diagonal = one._diagonal + other._diagonal,
        _mixed = one._mixed + other._mixed,
        _linear = one._linear + other._linear,
        _constant = one._constant + other._constant,
        _weight = one._weight + other._weight,
    };

    /// <summary>The mean squared distance.</summary>
    public readonly float ErrorAt(Vector3 p)
    {
        var sum = Vector3.Dot(_diagonal, p * p) + 2 * Vector3.Dot(_mixed, new Vector3(p.X * p.Y, p.Y * p.Z, p.Z * p.X))
            + 2 * Vector3.Dot(_linear, p) + _constant;
        // Rounding can push the sum just below zero; an empty quadric has no weight to divide by.
        return _weight > 0 ? MathF.Max(sum, 0) / _weight : 0;
    }
}

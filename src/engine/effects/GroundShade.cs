using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// A soft dark spot on the floor below its object. Out of the sun nothing else throws a shadow, and without one people
/// seem to float. It stays on the floor when they jump, and grows smaller.
/// </summary>
[OpenToPacks]
public sealed class GroundShade : Renderer
{
    /// <summary>Metres: the floor is looked for from so far above the object, to so far below it.</summary>
    private const float Above = 0.4f, Reach = 2;

    /// <summary>Above rugs, which nobody gives a collider.</summary>
    private const float Lift = 0.025f;

    private static readonly Mesh Spot = SimpleMesh.Floor();

    private Matrix4x4? _onFloor;

    public GroundShade()
    {
        // Before all other see-through things, so that the spots of a whole crowd take one call.
        (CastsShadows, SortingOrder) = (false, -1);
        SharedMaterials = [EffectMaterials.Shade];
    }

    /// <summary>Metres across.</summary>
    public float Size { get; set; } = 1.1f;

    [NotInScenes]
    public override Bounds Bounds =>
        new(Transform.Position - Vector3.UnitY * (Reach / 2), new Vector3(Size, Reach / 2 + Above, Size));

    protected internal override Mesh? DrawnMesh => _onFloor == null ? null : Spot;

    protected internal override Matrix4x4 DrawnAt => _onFloor ?? Matrix4x4.Identity;

    protected internal override void PrepareFor(Camera camera)
    {
        _onFloor = null;
        if (!Physics.RayCast(new Ray(Transform.Position + Vector3.UnitY * Above, -Vector3.UnitY), out var floor, Above + Reach)) return;
        var height = MathF.Max(floor.Distance - Above, 0);
        _onFloor = Matrix4x4.CreateScale(Size * (1 - height / Reach)) * Matrix4x4.CreateWorld(floor.Point + floor.Normal * Lift,
            Vector3.Cross(floor.Normal, Vector3.UnitX), floor.Normal);
    }
}

namespace Kovra.Engine;

/// <summary>A choice of layers, one bit for each. Scene documents write their names: "Default, UI".</summary>
public readonly record struct LayerMask(int Bits)
{
    public bool Contains(int layer) => (Bits & 1 << layer) != 0;

    public static implicit operator int(LayerMask mask) => mask.Bits;
    public static implicit operator LayerMask(int bits) => new(bits);
}

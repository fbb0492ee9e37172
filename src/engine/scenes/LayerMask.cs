namespace Kovra.Engine;

/// <summary>A choice of layers, one bit for each. Scene documents write their names: "Default, UI".</summary>
public readonly record struct LayerMask(int Bits)
{
    public static implicit operator int(LayerMask mask) => mask.Bits;
    public static implicit operator LayerMask(int bits) => new(bits);
}

using System.Globalization;

namespace Kovra.Engine;

/// <summary>A number that is drawn anew each time: "2", or from "0.5, 2".</summary>
public readonly record struct Between(float Least, float Most)
{
    public float Pick() => Least + (Most - Least) * World.Current.Random.NextSingle();

    public static implicit operator Between(float always) => new(always, always);

    public override string ToString() =>
        Least == Most ? Least.ToString(CultureInfo.InvariantCulture) : string.Create(CultureInfo.InvariantCulture, $"{Least}, {Most}");
}

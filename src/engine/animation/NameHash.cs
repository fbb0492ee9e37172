using System.Text;

namespace Kovra.Engine;

/// <summary>
/// A name as a number that is the same in every process and may travel between them. Wherever one is asked for, the name
/// itself will do.
/// </summary>
public readonly struct NameHash : IEquatable<NameHash>
{
    private readonly string? _name;

    public NameHash(int value) => Value = value;

    public NameHash(string name)
    {
        _name = name;
        // FNV-1a: short, well spread, and with no seed that would differ tomorrow.
        var hash = 2166136261;
        var bytes = name.Length <= 80 ? stackalloc byte[240] : new byte[name.Length * 3];
        foreach (var letter in bytes[..Encoding.UTF8.GetBytes(name, bytes)]) hash = (hash ^ letter) * 16777619;
        Value = (int)hash;
    }

    public int Value { get; }

    /// <summary>Null when only the number is known.</summary>
    public string? Name => _name;

    public static implicit operator NameHash(string name) => new(name);
    public static implicit operator NameHash(int value) => new(value);

    public bool Equals(NameHash other) => Value == other.Value;
    public override bool Equals(object? other) => other is NameHash hash && Equals(hash);
    public override int GetHashCode() => Value;
    public static bool operator ==(NameHash one, NameHash other) => one.Equals(other);
    public static bool operator !=(NameHash one, NameHash other) => !one.Equals(other);
    public override string ToString() => _name ?? Value.ToString(System.Globalization.CultureInfo.InvariantCulture);
}

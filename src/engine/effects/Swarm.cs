using System.Numerics;

namespace Kovra.Engine;

internal struct Particle
{
    public Vector3 Place, Velocity;
    public float Size, Age, Lifetime;

    /// <summary>0 to 1: what makes this one turn, sway and look different from the next.</summary>
    public float Seed;
}

/// <summary>Particles in the air: they fly, fall and end.</summary>
internal sealed class Swarm
{
    private Particle[] _particles = new Particle[16];

    public int Count { get; private set; }
    public ReadOnlySpan<Particle> All => _particles.AsSpan(0, Count);

    /// <summary>The box around all of them, with their size.</summary>
    public Bounds Bounds { get; private set; }

    public void Add(Particle particle)
    {
        if (Count == _particles.Length) Array.Resize(ref _particles, Count * 2);
        _particles[Count++] = particle;
    }

    public void Clear() => Count = 0;

    public void Move(float seconds, Vector3 fall, float drag, float largest)
    {
        var kept = MathF.Exp(-drag * seconds);
        var (min, max) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        for (var i = 0; i < Count; i++)
        {
            ref var particle = ref _particles[i];
            particle.Age += seconds;
            if (particle.Age >= particle.Lifetime)
            {
                particle = _particles[--Count];
                i--;
                continue;
            }
            particle.Velocity = particle.Velocity * kept + fall * seconds;
            particle.Place += particle.Velocity * seconds;
            (min, max) = (Vector3.Min(min, particle.Place), Vector3.Max(max, particle.Place));
        }
        Bounds = Count == 0 ? default : Bounds.Between(min, max).Grown(new Vector3(largest));
    }
}

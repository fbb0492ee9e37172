using System.Numerics;

namespace Kovra.Engine;

/// <summary>Where new particles begin, and which way they fly. "Up" is that of the object.</summary>
public enum ParticleShape
{
    /// <summary>Within a ball, outwards.</summary>
    Ball,
    /// <summary>On a flat disc, outwards along it.</summary>
    Disc,
    /// <summary>From a flat disc upwards, spread by <see cref="ParticleSystem.Angle"/>.</summary>
    Cone,
    /// <summary>Within a box, upwards.</summary>
    Box,
}

/// <summary>
/// Many small pictures that are born, fly and fade: smoke, sparks, spray, confetti. They always face the camera.
/// </summary>
[OpenToPacks]
public sealed class ParticleSystem : Renderer
{
    private readonly Swarm _swarm = new();
    private readonly SpriteMesh _sprites = new();
    private float _time, _owed;
    private bool _isPaused;

    public ParticleSystem()
    {
        CastsShadows = false;
        SharedMaterials = [EffectMaterials.SoftDot];
    }

    public bool PlaysAtStart { get; set; } = true;

    /// <summary>Seconds that it gives out particles, once or over and over.</summary>
    public float Duration { get; set; } = 5;
    public bool Loop { get; set; } = true;

    public float PerSecond { get; set; } = 10;

    /// <summary>So many at once, each time the duration begins.</summary>
    public int Burst { get; set; }

    /// <summary>Up to 20,000, since a downloaded room may ask for any number.</summary>
    public int MostParticles { get; set => field = Math.Clamp(value, 0, 20_000); } = 1000;

    public ParticleShape Shape { get; set; } = ParticleShape.Cone;

    /// <summary>Metres; the size of a box is its half side.</summary>
    public float Radius { get; set; } = 0.5f;

    /// <summary>Degrees between the middle of a cone and its side.</summary>
    public float Angle { get; set; } = 25;

    /// <summary>Seconds.</summary>
    public Between Lifetime { get; set; } = 3;
    public Between Speed { get; set; } = 1;
    public Between Size { get; set; } = 0.1f;
    public Color Color { get; set; } = Color.White;

    /// <summary>1 falls as things do, -0.1 rises like smoke.</summary>
    public float Gravity { get; set; }

    /// <summary>How fast the air slows them: at 1, to about a third in a second.</summary>
    public float Drag { get; set => field = Math.Max(value, 0); }

    /// <summary>Above 0 they tumble like scraps of paper, and sway from side to side at about so many metres a second.</summary>
    public float Flutter { get; set; }

    /// <summary>Each particle takes one of these, which multiplies its colour.</summary>
    public Color[] Palette { get; set; } = [];

    /// <summary>Particles stay behind when the object moves on; otherwise they go with it.</summary>
    public bool InWorld { get; set; }

    /// <summary>Each particle drifts at its own speed between these two, metres a second.</summary>
    public Vector3 LeastDrift { get; set; }
    public Vector3 MostDrift { get; set; }

    /// <summary>Multiplies the colour from birth to death.</summary>
    public Gradient? ColorOverLife { get; set; }

    /// <summary>Multiplies the size, over a life from 0 to 1.</summary>
    public AnimationCurve? SizeOverLife { get; set; }

    /// <summary>Gives out particles, or has some in the air that move.</summary>
    [NotInScenes] public bool IsPlaying => !_isPaused && (IsGivingOut || Count > 0);
    [NotInScenes] public bool IsGivingOut { get; private set; }

    /// <summary>Those in the air.</summary>
    [NotInScenes] public int Count => _swarm.Count;

    /// <summary>Begins, or goes on after a pause. This, like the next three, also holds for the systems below its object.</summary>
    public void Play() => Tell(static system =>
    {
        system._isPaused = false;
        if (system.IsGivingOut) return;
        system.IsGivingOut = true;
        system._time = 0;
        system._owed = system.Burst;
    });

    /// <summary>Gives out no more; those in the air live on.</summary>
    public void Stop() => Tell(static system => system.IsGivingOut = false);

    /// <summary>Holds everything in the air.</summary>
    public void Pause() => Tell(static system => system._isPaused = true);

    public void Clear() => Tell(static system => system._swarm.Clear());

    [NotInScenes]
    public override Bounds Bounds =>
        Count == 0 ? new Bounds(Transform.Position, default) : InWorld ? _swarm.Bounds : _swarm.Bounds.Transformed(Transform.ToWorld);

    protected override void OnStarted()
    {
        if (PlaysAtStart) Play();
    }

    protected override void LateTick()
    {
        if (_isPaused) return;
        var seconds = SceneObject.World.Clock.Delta;
        var down = new Vector3(0, -9.81f * Gravity, 0);
        _swarm.Move(seconds, InWorld ? down : Transform.ToLocalDirection(down), Drag, Size.Most + Flutter);
        if (IsGivingOut) GiveOut(seconds);
    }

    protected internal override Mesh? DrawnMesh => _sprites.Mesh;
    protected internal override Matrix4x4 DrawnAt => Matrix4x4.Identity;

    protected internal override void PrepareFor(Camera camera)
    {
        var toWorld = InWorld ? Matrix4x4.Identity : Transform.ToWorld;
        _sprites.Begin(camera);
        foreach (ref readonly var particle in _swarm.All)
        {
            var age = particle.Age / particle.Lifetime;
            var place = Vector3.Transform(particle.Place, toWorld);
            var size = particle.Size * (SizeOverLife?.Evaluate(age) ?? 1);
            var color = Color * (ColorOverLife?.Evaluate(age) ?? Color.White);
            if (Palette.Length > 0) color *= Palette[(int)(particle.Seed * 1000) % Palette.Length];
            if (Flutter > 0) AddScrap(particle, place, size, color);
            else _sprites.Add(place, size, color);
        }
        _sprites.Finish();
    }

    private void AddScrap(in Particle particle, Vector3 place, float size, Color color)
    {
        var radiansPerSecond = 3 + 4 * particle.Seed;
        var phase = particle.Seed * 100 + particle.Age * radiansPerSecond;
        var sway = new Vector3(MathF.Sin(phase), 0, MathF.Cos(phase * 0.8f)) * (Flutter / radiansPerSecond * MathF.Min(particle.Age, 1));
        var facing = MathF.Abs(MathF.Cos(phase * 1.7f));
        var shaded = (color * (0.7f + 0.3f * facing)).WithAlpha(color.A);
        _sprites.AddTurned(place + sway, size, shaded, phase * (particle.Seed - 0.5f), 0.1f + 0.55f * facing);
    }

    private void GiveOut(float seconds)
    {
        _time += seconds;
        _owed += PerSecond * seconds;
        if (_time >= Duration)
        {
            IsGivingOut = Loop;
            _time = 0;
            if (Loop) _owed += Burst;
        }
        for (; _owed >= 1 && Count < MostParticles; _owed--) _swarm.Add(MakeParticle());
        _owed = float.IsFinite(_owed) ? _owed % 1 : 0; // What found no room is not given out later.
    }

    private Particle MakeParticle()
    {
        var (place, direction) = Begin();
        var drift = new Vector3(new Between(LeastDrift.X, MostDrift.X).Pick(), new Between(LeastDrift.Y, MostDrift.Y).Pick(),
            new Between(LeastDrift.Z, MostDrift.Z).Pick());
        var velocity = direction * Speed.Pick() + drift;
        return new Particle
        {
            Place = InWorld ? Transform.ToWorldPoint(place) : place,
            Velocity = InWorld ? Transform.ToWorldDirection(velocity) : velocity,
            Size = Size.Pick(),
            Seed = World.Current.Random.NextSingle(),
            Lifetime = MathF.Max(Lifetime.Pick(), 0.001f),
        };
    }

    private (Vector3 Place, Vector3 Direction) Begin()
    {
        var turn = World.Current.Random.NextSingle() * MathF.Tau;
        var outwards = new Vector3(MathF.Cos(turn), 0, MathF.Sin(turn));
        var onDisc = outwards * MathF.Sqrt(World.Current.Random.NextSingle()) * Radius;
        switch (Shape)
        {
            case ParticleShape.Disc: return (onDisc, outwards);
            case ParticleShape.Cone:
                var lean = Angle * Rotation.ToRadians * (Radius > 0 ? onDisc.Length() / Radius : World.Current.Random.NextSingle());
                return (onDisc, outwards * MathF.Sin(lean) + Vector3.UnitY * MathF.Cos(lean));
            case ParticleShape.Box:
                return (new Vector3(Anywhere(), Anywhere(), Anywhere()) * Radius, Vector3.UnitY);
            default:
                var height = Anywhere();
                var direction = outwards * MathF.Sqrt(1 - height * height) + Vector3.UnitY * height;
                return (direction * MathF.Cbrt(World.Current.Random.NextSingle()) * Radius, direction);
        }
    }

    /// <summary>-1 to 1.</summary>
    private static float Anywhere() => World.Current.Random.NextSingle() * 2 - 1;

    private void Tell(Action<ParticleSystem> what)
    {
        foreach (var system in SceneObject.FindAllInChildren<ParticleSystem>(alsoInactive: true)) what(system);
    }
}

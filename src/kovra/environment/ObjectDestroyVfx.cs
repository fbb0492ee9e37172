using System.Numerics;
using Kovra.Engine;

/// <summary>The puff where a thing was removed. It is local: whoever removes the thing tells every client to play it.</summary>
public static class ObjectDestroyVfx
{
    public const float MinLifetimeSeconds = 3.5f;

    public static Template? Template
    {
        get
        {
            if (!Registered.Exists()) TryAutoRegister();
            return Registered.OrNone();
        }
    }

    private static ref Template? Registered => ref World.Current.Service<State>().Template;

    /// <summary>The last one wins. None changes nothing, so a setting that may be empty can be passed as it is.</summary>
    public static void Register(Template? destroyEffectTemplate) => Registered = destroyEffectTemplate.OrNone() ?? Registered;

    public static void TryAutoRegister() => Register(
        Search.First<Windows_InteractionSystem>()?.DestroyEffectTemplate
        ?? Search.First<Android_InteractionSystem>()?.DestroyEffectTemplate);

    public static void Play(Vector3 position, Quaternion rotation)
    {
        if (Template is not { } template)
        {
            Log.Warning("[ObjectDestroyVfx] No destroy effect template registered.");
            return;
        }
        var effect = template.Instantiate(position, rotation);
        var seconds = MinLifetimeSeconds;
        foreach (var particles in effect.FindAllInChildren<ParticleSystem>(alsoInactive: true))
        {
            particles.Play();
            seconds = MathF.Max(seconds, particles.Duration + particles.Lifetime.Most);
        }
        effect.Destroy(seconds);
    }

    private sealed class State
    {
        public Template? Template;
    }
}

/*
 * Sets up and starts the particle system on its own object once, overwriting the values it had
 * there.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>Turns the particle system of its object into a spray of water.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class WaterParticles : Behaviour
{
    protected override void OnStarted()
    {
        // At 80 particles a second, each living 2 seconds, about 160 exist at once, well below the
        // limit of 500.
        if (Find<ParticleSystem>() is not { } spray) return;
        (spray.Lifetime, spray.Speed, spray.Size) = (2, 3, 0.1f);
        (spray.Color, spray.Gravity, spray.InWorld) = (new Color(0.2f, 0.6f, 1, 0.7f), 0.5f, true);
        (spray.MostParticles, spray.PerSecond) = (500, 80);
        (spray.Shape, spray.Radius) = (ParticleShape.Disc, 0.3f);
        // Alpha runs from 0.8 to 0, so drops fade out instead of vanishing.
        spray.ColorOverLife = new Gradient
        {
            ColorKeys = [new(new Color(0.4f, 0.8f, 1), 0), new(new Color(0.1f, 0.4f, 0.9f), 1)],
            AlphaKeys = [new(0.8f, 0), new(0, 1)],
        };
        (spray.LeastDrift, spray.MostDrift) = (new Vector3(-0.3f, 0, -0.3f), new Vector3(0.3f, 0, 0.3f));
        spray.Play();
    }
}

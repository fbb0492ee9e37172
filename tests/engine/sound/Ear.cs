using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Sounds;

/// <summary>A stepped world with a listener at the origin that looks forward; what it hears is pulled by hand.</summary>
internal sealed class Ear : IDisposable
{
    public const int Block = Sound.BlockFrames;
    private readonly TestWorld _test = new();
    private readonly Mixer _mixer;

    public Ear()
    {
        _mixer = Sound.MixByHand();
        Listener = new SceneObject("Ear").Add<SoundListener>();
    }

    public SoundListener Listener { get; }
    public World World => _test.World;
    public void ExpectError(string part) => _test.ExpectError(part);

    /// <summary>A source of constant 0.5, so that what is heard shows every change of loudness.</summary>
    public static SoundSource Steady(Vector3 position = default, Action<SoundSource>? prepare = null)
    {
        var source = new SceneObject("Source").Add<SoundSource>();
        source.Transform.Position = position;
        source.Clip = new SoundClip("Steady", Enumerable.Repeat(0.5f, Sound.Rate).ToArray(), 1, Sound.Rate);
        source.Loop = true;
        prepare?.Invoke(source);
        source.Play();
        return source;
    }

    /// <summary>One frame of the world and one block of sound for each.</summary>
    public (float[] Left, float[] Right) Hear(int blocks = 1)
    {
        var (left, right) = (new float[blocks * Block], new float[blocks * Block]);
        var block = new float[2 * Block];
        for (var i = 0; i < left.Length; i++)
        {
            if (i % Block == 0)
            {
                World.Step((float)Block / Sound.Rate);
                _mixer.Mix(block);
            }
            (left[i], right[i]) = (block[2 * (i % Block)], block[2 * (i % Block) + 1]);
        }
        return (left, right);
    }

    public void Dispose() => _test.Dispose();
}

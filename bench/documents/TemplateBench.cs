/*
 * Compares three ways to make the same small chair and then times a scene of 10,000 of them. Run
 * feeds the engine YAML texts from memory through Files, so no disk is measured. Fastest times the
 * making by code, by template and by copy, and the time by code is the divisor for the other two.
 * The chair exists twice, as the text Chair and as MakeByHand, and the comparison holds only while
 * both describe the same parts.
 */
using System.Diagnostics;
using System.Numerics;
using System.Text;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>What it costs to make objects from templates, beside making the same ones in code, and to read a large scene.</summary>
internal static class TemplateBench
{
    /// <summary>
    /// "Seat" and the keys below it name the class Seat and its properties, so renaming one means
    /// changing the text too. "cushion: Cushion" refers to the child of that name, as MakeByHand
    /// does with the child's Seat.
    /// </summary>
    private const string Chair = """
        Seat: { label: Window, height: 0.45, tint: "#37D3BE", size: [0.5, 0.9, 0.5], cushion: Cushion }
        children:
          - { name: Cushion, position: [0, 0.45, 0], Seat: { label: Soft, height: 0.1 } }
          - { name: Back, position: [0, 0.9, -0.2], Seat: { label: Hard } }
        """;

    public static void Run()
    {
        using var world = new World();
        // The paths carry endings, while Load below asks for the bare names "Chair" and "Hall".
        var files = new Files(("Chair.template.yaml", Chair), ("Hall.scene.yaml", Hall(10_000)));
        var resources = new Resources(files);
        var template = resources.Load<Template>("Chair")!;
        var original = template.Instantiate();
        original.ActiveSelf = false;

        var byHand = Fastest(MakeByHand);
        var byTemplate = Fastest(() => template.Instantiate());
        var byCopy = Fastest(() => original.Copy());
        Console.WriteLine($"A chair of three parts: from a template {byTemplate / byHand:F1} times, "
            + $"as a copy {byCopy / byHand:F1} times as long as in code ({byTemplate:F0}, {byCopy:F0} and {byHand:F0} µs)");

        var start = Stopwatch.GetTimestamp();
        var hall = resources.Load<SceneDocument>("Hall")!;
        // Done inside the timed stretch, so that preparing counts as reading and not as making.
        hall.Prepare();
        var read = Stopwatch.GetElapsedTime(start);
        // The clock is not restarted for the making, so the time of reading is taken off the total
        // below.
        world.Scenes.LoadNow("Hall", hall.Make);
        Console.WriteLine($"A scene of 10,000 chairs: {read.TotalMilliseconds:F0} ms to read, "
            + $"{(Stopwatch.GetElapsedTime(start) - read).TotalMilliseconds:F0} ms to make");
    }

    private static string Hall(int chairs)
    {
        var text = new StringBuilder("objects:\n");
        // The chairs stand in a grid of 100 by 100: number 250 lands at (50, 0, 2). Each sets its
        // own height over the 0.45 of the template. Doubled braces write a single one.
        for (var i = 0; i < chairs; i++)
            text.Append($"  - {{ template: Chair, name: Chair {i}, position: [{i % 100}, 0, {i / 100}], Seat: {{ height: 0.5 }} }}\n");
        return text.ToString();
    }

    private static SceneObject MakeByHand()
    {
        var chair = new SceneObject("Chair");
        var seat = chair.Add<Seat>(seat =>
        {
            seat.Label = "Window";
            seat.Height = 0.45f;
            seat.Tint = new Color(0.2f, 0.8f, 0.7f);
            seat.Size = new Vector3(0.5f, 0.9f, 0.5f);
        });
        var cushion = new SceneObject("Cushion", chair.Transform) { Transform = { LocalPosition = new Vector3(0, 0.45f, 0) } };
        seat.Cushion = cushion.Add<Seat>(part => (part.Label, part.Height) = ("Soft", 0.1f));
        var back = new SceneObject("Back", chair.Transform) { Transform = { LocalPosition = new Vector3(0, 0.9f, -0.2f) } };
        back.Add<Seat>(part => part.Label = "Hard");
        return chair;
    }

    /// <summary>Microseconds for one object, from the best of many rounds.</summary>
    private static double Fastest(Func<SceneObject> make)
    {
        var best = double.MaxValue;
        // 200 objects are timed together, since a single one would be too short for the clock.
        var made = new SceneObject[200];
        for (var round = 0; round < 200; round++)
        {
            var start = Stopwatch.GetTimestamp();
            for (var i = 0; i < made.Length; i++) made[i] = make();
            best = Math.Min(best, Stopwatch.GetElapsedTime(start).TotalMicroseconds / made.Length);
            // Destroyed after the time is taken, so clearing up does not count and each round
            // starts with as many objects as the one before.
            for (var i = made.Length - 1; i >= 0; i--) made[i].DestroyNow();
        }
        return best;
    }

    /// <summary>
    /// Its properties cover a text, a number, a colour, a vector and a reference to another
    /// component, so that each kind is read and copied.
    /// </summary>
    private sealed class Seat : Behaviour
    {
        public string Label { get; set; } = "";
        public float Height { get; set; }
        public Color Tint { get; set; }
        public Vector3 Size { get; set; }
        public Seat? Cushion { get; set; }
    }

    private sealed class Files(params (string Path, string Text)[] files) : IAssetSource
    {
        IReadOnlyCollection<string> IAssetSource.Files => [.. files.Select(file => file.Path)];
        /// <summary>
        /// The path must match exactly, for First throws when there is none. Each call gives a new
        /// stream that starts at the beginning.
        /// </summary>
        public Stream Open(string path) => new MemoryStream(Encoding.UTF8.GetBytes(files.First(file => file.Path == path).Text));
    }
}

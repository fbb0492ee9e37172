using System.ComponentModel;
using System.Diagnostics;

namespace Kovra.ContentTool.Media;

/// <summary>What is heard in the Workshop: a voice for each task, and the generator.</summary>
internal static class TrainingSounds
{
    private const float SecondsPerWord = 0.35f;

    /// <summary>By the names that the room's scene uses.</summary>
    private static readonly (string Name, string Words)[] Sentences =
    [
        ("say-welcome", "Welcome to the workshop! This little generator would love to run again. The board tells you how."),
        ("say-fuel", "Fetch the red fuel can from the workbench, and set it on the yellow tank."),
        ("say-plug", "Well done! Now the spark plug. It lies among the flowers. Put it onto the engine."),
        ("say-tap", "Open the fuel tap, until the needle stands in the green."),
        ("say-oil", "Look at the oil glass. Does the oil reach the red mark?"),
        ("say-start", "All is ready. Press the start button!"),
        ("say-runs", "It runs! Thank you. Enjoy the lights."),
    ];

    public static void Save(string folder)
    {
        foreach (var (name, words) in Sentences) Speak(words, Path.Combine(folder, $"{name}.wav"));
        Running().Save(Path.Combine(folder, "generator-runs.wav"));
    }

    /// <summary>Without flite the tasks begin with a signal, so that the room stays whole. The board has the words too.</summary>
    private static void Speak(string words, string file)
    {
        try
        {
            using var flite = Process.Start("flite", ["-voice", "slt", "-t", words, "-o", file]);
            flite.WaitForExit();
            if (flite.ExitCode == 0) return;
        }
        catch (Win32Exception)
        {
            if (file.Contains(Sentences[0].Name))
                Console.WriteLine("Without flite the Workshop has no voice; once it is installed, the next start gives it one.");
        }
        new Tune(words.Count(letter => letter == ' ') * SecondsPerWord).Play(0.14f, 1, 0.25f, 7, 12, 16).Save(file);
    }

    /// <summary>Eight strokes a second, each with a little knock. It can loop.</summary>
    private static Tune Running()
    {
        var tune = new Tune(1);
        for (var stroke = 0; stroke < 8; stroke++)
        {
            tune.Strike(stroke / 8f, stroke % 2 == 0 ? -29 : -31, 0.2f, 0.5f);
            tune.Strike(stroke / 8f + 0.02f, 3 + stroke % 3, 0.03f, 0.08f);
        }
        return tune;
    }
}

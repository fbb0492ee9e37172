/*
 * Turns a text into sound at Audio.SpeechRate. Speak looks in a cache first, then runs the program
 * for the text's language, or hums if that one is missing, and stores the result. The programs are
 * looked for once, at construction.
 */
using System.Collections.Concurrent;
using System.Diagnostics;

namespace Kovra.StandIns;

/// <summary>Speaks English with flite and Persian with espeak-ng. Without them it hums for as long as the words would take.</summary>
public sealed class Synthesiser(bool scripted)
{
    public const string Missing = "Without flite and espeak-ng, characters answer in tones; their words can be read on their cards.";
    public const int LongestText = 4096;

    private const int MostCached = 100;
    private static readonly string[] LowVoices = ["ash", "cedar", "echo", "onyx", "verse"];

    /// <summary>
    /// Null when scripted or not found. Each program is judged by itself, so one language can be
    /// spoken while the other is hummed.
    /// </summary>
    private readonly string? _flite = scripted ? null : FindProgram("flite");
    private readonly string? _espeak = scripted ? null : FindProgram("espeak-ng");
    /// <summary>
    /// The key holds the pitch and not the voice's name, so "ash" and "onyx" share an entry.
    /// </summary>
    private readonly ConcurrentDictionary<(string Text, bool IsLow), Audio> _cache = [];

    public bool IsReal => _flite != null && _espeak != null;

    public async Task<Audio> Speak(string text, string voice)
    {
        var isLow = LowVoices.Contains(voice);
        if (_cache.TryGetValue((text, isLow), out var known)) return known;
        // A language whose program is missing matches neither guard and falls through to the hum.
        // The "--" keeps espeak-ng from reading a text that starts with a dash as an option.
        var audio = Words.IsPersian(text) switch
        {
            true when _espeak != null => await Run(_espeak, "-v", isLow ? "fa" : "fa+f3", "--stdout", "--", text),
            false when _flite != null => await Run(_flite, "-voice", isLow ? "rms" : "slt", "-t", text, "-o", "/dev/stdout"),
            _ => Hum(text),
        };
        // Empties the cache at 100 entries instead of choosing which to drop; a lost entry only
        // costs another synthesis.
        if (_cache.Count >= MostCached) _cache.Clear();
        return _cache[(text, isLow)] = audio.Resampled(Audio.SpeechRate);
    }

    private static string? FindProgram(string name) =>
        (Environment.GetEnvironmentVariable("PATH") ?? "").Split(Path.PathSeparator)
        .Select(folder => Path.Combine(folder, name)).FirstOrDefault(File.Exists);

    private static async Task<Audio> Run(string program, params string[] arguments)
    {
        using var process = Process.Start(new ProcessStartInfo(program, arguments) { RedirectStandardOutput = true })!;
        using var wav = new MemoryStream();
        // Read to the end before waiting for the exit: a program that fills the pipe would
        // otherwise block, and never exit.
        await process.StandardOutput.BaseStream.CopyToAsync(wav);
        await process.WaitForExitAsync();
        return process.ExitCode == 0 ? Audio.FromWav(wav.ToArray()) : throw new Refusal(500, $"{Path.GetFileName(program)} failed.");
    }

    private static Audio Hum(string text)
    {
        const double SecondsPerLetter = 0.05, Hertz = 220, SyllablesPerSecond = 4, Loudness = 6000;
        // 20 letters take 1 s, which is 24,000 samples.
        var samples = new short[(int)(text.Length * SecondsPerLetter * Audio.SpeechRate)];
        for (var i = 0; i < samples.Length; i++)
        {
            var seconds = (double)i / Audio.SpeechRate;
            // The second sine falls to zero every quarter of a second, which shapes the tone into
            // four swells a second.
            samples[i] = (short)(Loudness * Math.Sin(Math.Tau * Hertz * seconds) * Math.Sin(Math.PI * SyllablesPerSecond * seconds));
        }
        return new Audio(samples, Audio.SpeechRate);
    }
}

using System.Runtime.InteropServices;

namespace Kovra.StandIns;

/// <summary>Hears English with pocketsphinx. In other languages, and without it, any voice asks the next question of a script.</summary>
public sealed class Recogniser(bool scripted)
{
    public const string Missing = "Without pocketsphinx-en-us, characters do not hear what is said, but questions from a script.";

    private const string Library = "libpocketsphinx.so.3", BaseLibrary = "libsphinxbase.so.3";

    /// <summary>Newer systems have this one alone in the place of both, with the same calls.</summary>
    private const string NewLibrary = "libpocketsphinx.so.5";

    private const string Model = "/usr/share/pocketsphinx/model/en-us";
    private const int ModelRate = 16_000;

    private static readonly string[] EnglishScript = ["how do i share my slides", "who are you", "how do i sit down"];
    private static readonly string[] PersianScript = ["اسلایدهایم را چطور نشان بدهم؟", "تو کی هستی؟", "چطور بنشینم؟"];

    // The model takes a second and 100 MB, which nobody should pay who never asks.
    private readonly Lazy<Task<nint>> _decoder = new(() => Task.Run(Load));
    private int _scriptLine = -1;

    static Recogniser() =>
        NativeLibrary.SetDllImportResolver(typeof(Recogniser).Assembly, static (name, _, _) => Find(name, out var found) ? found : 0);

    public bool IsReal { get; } = !scripted && Directory.Exists(Model) && Find(Library, out _);

    /// <summary>A question is on its way: the model can load meanwhile.</summary>
    public void Prepare() => _ = IsReal ? _decoder.Value : null;

    public async Task<string> Hear(Audio audio, string language)
    {
        if (!audio.HasVoice) return "";
        if (!IsReal || language is not ("" or "en"))
        {
            var script = language == "fa" ? PersianScript : EnglishScript;
            return script[Interlocked.Increment(ref _scriptLine) % script.Length];
        }
        var decoder = await _decoder.Value;
        var samples = audio.Resampled(ModelRate).Samples;
        lock (_decoder)
        {
            ps_start_utt(decoder);
            ps_process_raw(decoder, samples, samples.Length, noSearch: 0, isWhole: 1);
            ps_end_utt(decoder);
            return Marshal.PtrToStringUTF8(ps_get_hyp(decoder, out _)) ?? "";
        }
    }

    private static bool Find(string name, out nint found) =>
        NativeLibrary.TryLoad(NewLibrary, out found) || NativeLibrary.TryLoad(name, out found);

    private static nint Load()
    {
        err_set_logfp(0);
        string[] options =
        [
            "-hmm", $"{Model}/en-us", "-dict", $"{Model}/cmudict-en-us.dict", "-lm", $"{Model}/en-us.lm.bin",
            // A narrower search than usual: it finds the same words in three quarters of the time.
            "-maxhmmpf", "3000",
        ];
        var decoder = ps_init(cmd_ln_parse_r(0, ps_args(), options.Length, options, strict: 1));
        return decoder != 0 ? decoder : throw new Refusal(500, $"The speech model in {Model} cannot be loaded.");
    }

    [DllImport(BaseLibrary)] private static extern void err_set_logfp(nint file);
    [DllImport(BaseLibrary)] private static extern nint cmd_ln_parse_r(nint into, nint known, int count, string[] options, int strict);
    [DllImport(Library)] private static extern nint ps_args();
    [DllImport(Library)] private static extern nint ps_init(nint options);
    [DllImport(Library)] private static extern int ps_start_utt(nint decoder);
    [DllImport(Library)] private static extern int ps_process_raw(nint decoder, short[] samples, nint count, int noSearch, int isWhole);
    [DllImport(Library)] private static extern int ps_end_utt(nint decoder);
    [DllImport(Library)] private static extern nint ps_get_hyp(nint decoder, out int score);
}

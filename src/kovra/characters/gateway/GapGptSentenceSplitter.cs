using System.Text;

namespace Kovra.Npc.GapGpt;

/// <summary>
/// Cuts a reply that arrives in pieces into sentences, so that each can be spoken the moment it is complete. A list that
/// it hands out is good until the next call.
/// </summary>
public sealed class GapGptSentenceSplitter
{
    private static readonly char[] SoftBreaks = ['\n', ' ', ',', '\u060C'];

    private readonly StringBuilder _buf = new(128);
    private readonly List<string> _ready = new(4);

    public IReadOnlyList<string> Push(string? delta)
    {
        _buf.Append(delta);
        return ExtractReady(flushTail: false);
    }

    /// <summary>The reply is complete: what is left is its last sentence.</summary>
    public IReadOnlyList<string> Flush() => ExtractReady(flushTail: true);

    /// <summary>Of an unfinished sentence that has grown so long, hands out all up to its last blank or comma.</summary>
    public IReadOnlyList<string> TrySoftFlush(int minChars)
    {
        _ready.Clear();
        if (minChars < 1 || _buf.Length < minChars) return _ready;
        var text = _buf.ToString();
        var cut = text.LastIndexOfAny(SoftBreaks);
        if (cut < Math.Max(8, minChars / 2)) return _ready;
        HandOut(text.AsSpan(0, cut + 1));
        _buf.Remove(0, cut + 1);
        return _ready;
    }

    /// <summary>Latin, Persian and East Asian end marks.</summary>
    public static bool IsSentenceEnd(char c) => c is '.' or '!' or '?' or '\u061F' or '…' or '\u3002' or '\uFF01';

    private List<string> ExtractReady(bool flushTail)
    {
        _ready.Clear();
        var text = _buf.ToString();
        var start = 0;
        for (var end = 1; end <= text.Length; end++)
        {
            var isLast = end == text.Length;
            var endsRunOfMarks = IsSentenceEnd(text[end - 1]) && (isLast || !IsSentenceEnd(text[end]));
            if (!endsRunOfMarks && !(isLast && flushTail)) continue;
            HandOut(text.AsSpan(start..end));
            start = end;
        }
        _buf.Remove(0, start);
        return _ready;
    }

    private void HandOut(ReadOnlySpan<char> sentence)
    {
        if (!sentence.IsWhiteSpace()) _ready.Add(sentence.Trim().ToString());
    }
}

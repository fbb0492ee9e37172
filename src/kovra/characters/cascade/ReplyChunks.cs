using System.Threading.Channels;
using Kovra.Engine;

namespace Kovra.Npc.GapGpt;

/// <summary>Cuts a reply into the chunks that are spoken one by one, while it still arrives. One thread at a time adds to it.</summary>
/// <param name="firstChunkChars">A first sentence that grows longer is cut early, so that the voice begins sooner. 0 for never.</param>
public sealed class ReplyChunks(int firstChunkChars)
{
    private readonly GapGptSentenceSplitter _splitter = new();
    private readonly Channel<string> _queue = Channel.CreateUnbounded<string>();
    private bool _wasCutEarly;

    /// <summary>All that has come so far.</summary>
    public string Text { get; private set; } = "";

    public ChannelReader<string> Queue => _queue.Reader;

    public void Add(string delta)
    {
        Text += delta;
        EnqueueParts(_splitter.Push(delta));
        if (firstChunkChars <= 0) return;
        var early = _splitter.TrySoftFlush(_wasCutEarly ? Math.Max(110, 3 * firstChunkChars) : firstChunkChars);
        _wasCutEarly |= early.Count > 0;
        EnqueueParts(early);
    }

    public void Complete()
    {
        EnqueueParts(_splitter.Flush());
        _queue.Writer.Complete();
    }

    public static List<string> SplitReplyIntoSentences(string reply)
    {
        var splitter = new GapGptSentenceSplitter();
        var sentences = splitter.Push(reply).ToList();
        sentences.AddRange(splitter.Flush());
        return sentences;
    }

    /// <summary>Joins neighbours while they fit, which saves requests.</summary>
    public static List<string> CoalesceShortSentences(IEnumerable<string> parts, int maxChars)
    {
        var chunks = new List<string>();
        foreach (var part in parts)
        {
            if (chunks.Count > 0 && chunks[^1].Length + 1 + part.Length <= maxChars) chunks[^1] += $" {part}";
            else chunks.Add(part);
        }
        return chunks;
    }

    private void EnqueueParts(IReadOnlyList<string> parts)
    {
        foreach (var part in parts)
        {
            _queue.Writer.TryWrite(part);
            Log.Info($"{GapGptVoiceClient.LogPrefix}Live queue +{part.Truncate(50)}");
        }
    }
}

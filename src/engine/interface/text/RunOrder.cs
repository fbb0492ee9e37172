using Topten.RichTextKit;

namespace Kovra.Engine;

/// <summary>
/// Within a Latin sentence, the text library takes a half space or a number for the end of the Persian words around it, and
/// puts the two halves the wrong way round. Not needed once Words_of_the_other_direction_keep_their_order passes without it.
/// </summary>
internal static class RunOrder
{
    private const int HalfSpace = 0x200C;

    public static void Mend(TextLine line)
    {
        var runs = line.Runs;
        for (var first = 0; first < runs.Count; first++)
        {
            if (!IsPersian(runs[first])) continue;
            var (last, left) = (first, runs[first].XCoord);
            while (last + 1 < runs.Count && GoesOn(runs[last], runs[last + 1])) left = Math.Min(left, runs[++last].XCoord);
            for (var i = last; i >= first; i--)
            {
                Move(runs[i], left);
                left += runs[i].Width;
            }
            first = last;
        }
    }

    private static bool IsPersian(FontRun run) => run is { RunKind: FontRunKind.Normal, Direction: TextDirection.RTL };

    // The library's own way to the run before fails on every line but the first.
    private static bool GoesOn(FontRun before, FontRun run) => IsPersian(run)
        || run is { RunKind: FontRunKind.Normal, Length: > 0 } && run.CodePoints[0] is var start
        && (start == HalfSpace || start <= char.MaxValue && char.IsDigit((char)start) && before.Direction == TextDirection.RTL);

    private static void Move(FontRun run, float left)
    {
        foreach (ref var glyph in run.GlyphPositions.AsSpan()) glyph.X += left - run.XCoord;
        run.XCoord = left;
    }
}

namespace Kovra.StandIns;

/// <summary>What shall go otherwise than usual, for the next so many requests to a path. docs/services.md explains each member.</summary>
public sealed record Trouble
{
    public static readonly Trouble None = new();

    public string Path { get; init; } = "";
    public int Times { get; init; } = 1;

    public double Delay { get; init; }
    public int Status { get; init; }
    public string? Body { get; init; }

    public string? Transcript { get; init; }
    public string? Reply { get; init; }
    public bool EndlessWav { get; init; }

    public double PieceDelay { get; init; }
    public int? CutAfter { get; init; }
    public int? StallAfter { get; init; }
    public int? CloseAfter { get; init; }
    public int LateDeltas { get; init; }
    public bool SplitCharacters { get; init; }

    public static Trouble Of(HttpContext context) => context.Features.Get<Trouble>() ?? None;

    /// <summary>Before each piece of a streamed answer, counted from 0. Ends the work on it by a cancellation.</summary>
    public async Task BeforePiece(int number, HttpContext context, CancellationToken cancellation)
    {
        if (number == StallAfter) await Task.Delay(Timeout.Infinite, cancellation);
        if (number == CutAfter)
        {
            // A reset throws away what is still on its way, and the pieces before the cut are meant to arrive.
            await Task.Delay(TimeSpan.FromSeconds(0.2), cancellation);
            context.Abort();
            throw new OperationCanceledException();
        }
        await Task.Delay(TimeSpan.FromSeconds(PieceDelay), cancellation);
    }
}

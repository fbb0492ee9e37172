using System.Text;

namespace Kovra.Engine;

/// <summary>How a transfer ended. Also a refusal by the service, such as "404 Not Found", is a completed transfer.</summary>
public enum HttpState { Completed, Failed, TimedOut, Aborted }

public sealed class HttpAnswer
{
    private string? _text;

    public required HttpState State { get; init; }

    /// <summary>200, 404 and so on; 0 when no answer came.</summary>
    public int Status { get; init; }

    /// <summary>The transfer completed and the service said yes (200 to 299).</summary>
    public bool Succeeded => State == HttpState.Completed && Status is >= 200 and <= 299;

    public byte[] Bytes { get; init; } = [];
    public string Text => _text ??= Encoding.UTF8.GetString(Bytes).TrimStart('\uFEFF');

    /// <summary>Names in any letter case.</summary>
    public IReadOnlyDictionary<string, string> Headers { get; init; } = new Dictionary<string, string>();

    /// <summary>One sentence on what went wrong; empty after success.</summary>
    public string Error { get; init; } = "";

    /// <summary>The cause, with its inner causes, of a transfer that did not complete.</summary>
    public Exception? Failure { get; init; }
}

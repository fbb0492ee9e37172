namespace Kovra.Bench;

/// <summary>A server that passes on what people do.</summary>
interface IRoom : IDisposable
{
    /// <summary>What its people are told, so that they speak its language.</summary>
    string Kind { get; }
    ushort Port { get; }

    /// <summary>How many take part by now.</summary>
    int People { get; }

    /// <summary>Reliable bytes that wait for the client that is furthest behind, if that can be known.</summary>
    int? LongestQueue { get; }

    /// <summary>Of the process that the server runs in, as is the memory in bytes.</summary>
    TimeSpan ProcessorTime => Environment.CpuUsage.TotalTime;
    long Memory => Environment.WorkingSet;

    /// <summary>Frames of the server since its start, if it has its own; otherwise it steps with <see cref="Tick"/>.</summary>
    long? Frames => null;

    /// <summary>This process is one of the clients, and steps it with <see cref="Tick"/>.</summary>
    bool IsWatched => false;
    void Tick(float seconds);

    /// <summary>Lets one more client in, and tells how that went; null where nobody watches.</summary>
    string? Welcome(int people) => null;
}

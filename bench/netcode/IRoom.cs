namespace Kovra.Bench;

/// <summary>A server that passes on what people do.</summary>
interface IRoom : IDisposable
{
    /// <summary>What its people are told, so that they speak its language.</summary>
    string Kind { get; }
    ushort Port { get; }

    /// <summary>How many take part by now.</summary>
    int People { get; }
    long BytesSent { get; }

    /// <summary>Reliable bytes that wait for the client that is furthest behind.</summary>
    int LongestQueue { get; }
    void Tick(float seconds);
}

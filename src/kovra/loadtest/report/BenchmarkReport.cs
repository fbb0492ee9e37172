/// <summary>What a load test has measured, as one client saw it.</summary>
public sealed class BenchmarkReport
{
    public string scene = "";
    public string platform = "";
    public string transport = "";

    /// <summary>The start of the test, in ISO 8601.</summary>
    public string capturedAtUtc = "";

    /// <summary>Why it has less than was planned, if so.</summary>
    public string? trouble;

    /// <summary>In the order of the test.</summary>
    public List<BenchmarkTierResult> tiers = [];
}

/// <summary>One step of a load test: so many people in the room.</summary>
public sealed class BenchmarkTierResult
{
    public int playerCount;
    public float fpsMin = float.MaxValue;
    public float fpsMax;
    public float fpsAvg;

    /// <summary>Milliseconds; the second is how much the first varies.</summary>
    public float pingMsAvg;
    public float pingJitterMsAvg;

    /// <summary>Poses that waited to be shown, for the object that had most of them.</summary>
    public float snapshotBufferAvg;

    /// <summary>A second. The first is known only where the server runs in the client's process.</summary>
    public float serverSentKiBAvg;
    public float clientRecvKiBAvg;

    public bool voiceLoadTest;

    /// <summary>Voice packets that really came from each bot.</summary>
    public float voicePacketsPerSecond;

    public List<BenchmarkSample> samples = [];

    /// <summary>After the warm-up; null without a window.</summary>
    public byte[]? screenshotPng;

    /// <summary>Beside the report; empty until that is written, and without a picture.</summary>
    public string screenshotFileName = "";

    public void Add(BenchmarkSample sample)
    {
        samples.Add(sample);
        fpsMin = Math.Min(fpsMin, sample.fps);
        fpsMax = Math.Max(fpsMax, sample.fps);
        Include(ref fpsAvg, sample.fps);
        Include(ref pingMsAvg, sample.pingMs);
        Include(ref pingJitterMsAvg, sample.jitterMs);
        Include(ref snapshotBufferAvg, sample.snapshotBuffer);
        Include(ref serverSentKiBAvg, sample.serverSentKiB);
        Include(ref clientRecvKiBAvg, sample.clientRecvKiB);

        void Include(ref float average, float value) => average += (value - average) / samples.Count;
    }
}

/// <summary>One second of a step.</summary>
public sealed class BenchmarkSample
{
    /// <summary>The first one is 0.</summary>
    public int t;
    public float fps;
    public float pingMs;
    public float jitterMs;
    public int snapshotBuffer;
    public float serverSentKiB;
    public float clientRecvKiB;
    public int connections;
}

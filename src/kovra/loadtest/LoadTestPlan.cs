/// <summary>What the bots do while they are measured.</summary>
internal enum LoadKind
{
    /// <summary>They wander, and all of them speak.</summary>
    Steady,
    /// <summary>The same, for long.</summary>
    Soak,
    /// <summary>They sit, and now and then somebody speaks or takes a walk.</summary>
    Meeting,
    /// <summary>They run, speak and swing their limbs.</summary>
    Hard,
}

/// <summary>One test: a step for each number of people.</summary>
internal sealed record LoadTestPlan(LoadKind Kind, int[] PlayerCounts)
{
    private const float LongSample = 60;

    public required float SampleSeconds { get; init; }
    public required float WarmupSeconds { get; init; }

    /// <summary>Null leaves it to the runner's own setting.</summary>
    public bool? Voice { get; init; }

    /// <summary>The name of the report's files, without an ending. When it is empty, the runner chooses one.</summary>
    public string ReportName
    {
        get => field == "" && Kind is LoadKind.Soak or LoadKind.Hard ? $"network-room-stress-soak-{PlayerCounts[0]}p-1hr" : field;
        init;
    } = "";

    public bool ShowsProgress
    {
        get => field || Kind is LoadKind.Soak or LoadKind.Hard || Kind == LoadKind.Meeting && SampleSeconds >= LongSample;
        init;
    }

    /// <summary>What a meeting is like.</summary>
    public MeetingSimulationSettings Meeting { get; init; }

    /// <summary>What is asked of the bots of a hard test.</summary>
    public NetworkRoomLoadTestRunner.BenchmarkHardStressMessage Hard { get; init; }
}

namespace Kovra.Netcode;

/// <summary>What a thread needs to put together one client's share of all that moves and changes.</summary>
internal sealed class UpdateWriter(SessionClock clock)
{
    private int[] _due = [];

    public PosePacket Poses { get; } = new(clock);
    public MessageWriter Values { get; } = new();

    public ReadOnlySpan<int> Find(DueUpdates updates, Viewpoint view) => updates.For(view, ref _due);
}

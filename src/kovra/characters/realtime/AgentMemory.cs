/*
 * Keeps a character's facts and latest turns and writes them out as a section of text for its
 * instructions. The facts are lines in npc.persistentFacts, while the turns live only in this
 * object. What the user said waits in _pendingUserLine until the assistant's transcript comes, and
 * the two make one turn. A change to the facts, the turns or the switch ends in
 * PushMemoryToSession.
 */
namespace Kovra.Npc.Realtime;

/// <summary>
/// The facts and recent turns of a realtime character. The service has no memory beyond a session, so they travel in the
/// instructions, which are sent anew with every change.
/// </summary>
public sealed class AgentMemory(RealtimeNpcTalker npc)
{
    private readonly List<string> _memoryTurns = new(16);
    private string? _pendingUserLine;

    public int TurnCount => _memoryTurns.Count;

    public void AddMemoryFact(string? fact)
    {
        if (fact.IsBlank()) return;
        // BuildMemorySection splits at line breaks, so a fact of two lines becomes two facts.
        npc.persistentFacts = npc.persistentFacts.IsBlank() ? fact.Trim() : $"{npc.persistentFacts.TrimEnd()}\n{fact.Trim()}";
        PushMemoryToSession();
    }

    public void ClearMemoryTurns()
    {
        _memoryTurns.Clear();
        _pendingUserLine = null;
        PushMemoryToSession();
    }

    public void ClearAllMemory()
    {
        // Has to come before ClearMemoryTurns, which sends the instructions; the old facts would
        // otherwise go out once more.
        npc.persistentFacts = "";
        ClearMemoryTurns();
        npc.SetStatus("Memory cleared");
    }

    public void SetMemoryEnabled(bool enabled)
    {
        if (enabled == npc.enableConversationMemory) return;
        // Switching off deletes nothing: the turns so far come back when it is switched on again.
        npc.enableConversationMemory = enabled;
        PushMemoryToSession();
    }

    public void OnUserTranscriptDone(string transcript)
    {
        // A second transcript before the answer replaces the first.
        if (npc.enableConversationMemory && !transcript.IsBlank()) _pendingUserLine = transcript.Trim();
    }

    public void OnAssistantTranscriptDone(string transcript)
    {
        if (!npc.enableConversationMemory || transcript.IsBlank()) return;
        var answer = $"{npc.agentName}: {transcript.Trim()}";
        _memoryTurns.Add(_pendingUserLine == null ? answer : $"کاربر: {_pendingUserLine} | {answer}");
        // Drops the oldest. With a limit of 6, a seventh turn removes one; a limit of 0 still
        // keeps 2.
        _memoryTurns.RemoveRange(0, Math.Max(0, _memoryTurns.Count - Math.Max(2, npc.maxMemoryTurns)));
        _pendingUserLine = null;
        PushMemoryToSession();
    }

    /// <summary>Empty when there is nothing to remember.</summary>
    public string BuildMemorySection()
    {
        if (!npc.enableConversationMemory) return "";
        var facts = npc.persistentFacts.TrimmedOr("").Split('\n', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries);
        var section = List("Facts you always remember:", facts)
            + List("Recent conversation (use naturally, never read aloud as a list):", _memoryTurns);
        return section.TrimEnd();

        static string List(string heading, IReadOnlyList<string> lines) =>
            lines.Count == 0 ? "" : $"{heading}\n{string.Concat(lines.Select(line => $"- {line}\n"))}";
    }

    private void PushMemoryToSession()
    {
        // Not awaited. Without a ready session nothing is sent, but the facts and turns stay for
        // the next time the section is built.
        if (npc.Session is { IsSessionReady: true } session) _ = session.UpdateInstructionsAsync(npc.BuildAgentInstructions());
    }
}

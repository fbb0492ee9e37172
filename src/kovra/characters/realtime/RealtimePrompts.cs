/*
 * Puts a talker's settings together into the one instruction text that steers its voice. Role,
 * name and identity come first, then the optional sections in a fixed order, and the rule to stay
 * in character closes the text. A blank setting either falls back to a default sentence or drops
 * out together with its heading. The temperature number is turned into a sentence about style.
 */
using System.Text;
using Kovra.Npc.GapGpt;

namespace Kovra.Npc.Realtime;

/// <summary>The service takes no persona, temperature or memory of their own: all that shapes the answers is one text.</summary>
public static class RealtimePrompts
{
    public static string BuildAgentInstructions(this RealtimeNpcTalker npc)
    {
        var name = npc.agentName.TrimmedOr("NPC");
        var text = new StringBuilder("You are an in-world voice agent. Stay strictly in character at all times.\n");
        text.Append($"Agent name: {name}\n");
        text.Append($"Identity / backstory:\n{npc.agentIdentity.TrimmedOr("You are a helpful NPC in Kovra.")}\n");
        Section("Speaking rules:\n", npc.speakingStyle.TrimmedOr("Reply in clear spoken Persian. Keep answers short."));
        Section("Voice delivery:\n", npc.voiceDeliveryInstructions);
        Section("Accent and pronunciation:\n", npc.persianAccentPrompt);
        // With the flag off even a custom guide is left out; with it on, a blank guide gives way
        // to the built-in text.
        if (npc.usePersianPronunciationGuide) Section("", npc.customPronunciationGuide.TrimmedOr(GapGptPersianPronunciationPrompt.Text));
        Section("", npc.Memory.BuildMemorySection());
        Section("", BuildTemperatureSteering(npc.chatTemperature));
        return text.Append($"Never say you are an AI or language model. Speak as {name}.").ToString();

        void Section(string heading, string? body)
        {
            if (!body.IsBlank()) text.Append($"\n{heading}{body.Trim()}\n");
        }
    }

    /// <summary>
    /// Both limits belong to the lower band: 0.7 is still calm, 0.71 and 1.15 are balanced, 1.2 is
    /// playful.
    /// </summary>
    public static string BuildTemperatureSteering(float temperature) => temperature switch
    {
        <= 0.7f => "Response style: stay calm, focused and predictable. "
            + "Keep answers plain and to the point; avoid jokes, tangents or improvisation.",
        <= 1.15f => "Response style: balanced and natural — mostly direct answers with an occasional light personal touch.",
        _ => "Response style: be playful and spontaneous. "
            + "Vary word choice and reactions between turns, improvise small asides, and never answer the same way twice.",
    };
}

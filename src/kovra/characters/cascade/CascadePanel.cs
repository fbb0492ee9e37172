/*
 * Draws one character's status, options and transcripts, then the buttons that drive it. What it
 * shows is read afresh from the character, its conversation and its recorder on each call; what it
 * gives back is the held state of the talk button, a greeting turn, a cleared memory or other
 * voice presets.
 */
using Kovra.Engine;
using static System.FormattableString;

namespace Kovra.Npc.GapGpt;

/// <summary>The test panel of a <see cref="GapGptVoiceNpc"/>.</summary>
internal static class CascadePanel
{
    /// <summary>Room for all rows, with status and transcripts of two lines each.</summary>
    private const float Height = 290;

    public static void Show(GapGptVoiceNpc npc, DebugPanel panel)
    {
        var talk = npc.Conversation;
        var mic = npc.Recorder;
        panel.Box(12, 12, 540, Height, "GapGPT Voice NPC (TEST)");
        // Stands 4 units below the box: that ends at 12 + 290 = 302, and this begins at 306.
        if (panel.At(12, Height + 16, 260, 28).Button("Apply less-robotic voice presets")) npc.ApplyLessRoboticPresets();
        using var area = panel.Area(20, 36, 524, Height - 30);
        panel.Label($"Status: {npc.Status}");
        panel.Label(Invariant(
            $"Busy: {talk.IsBusy}  Rec: {mic.IsRecording}  Mic: {mic.MicMode}  Level: {mic.LastMicRms:F3}  Peak: {mic.PeakMicRms:F3}"));
        panel.Label(Options(npc));
        if (talk.LastUser != "") panel.Label($"You: {talk.LastUser.Truncate(90)}");
        if (talk.LastNpc != "") panel.Label($"NPC: {talk.LastNpc.Truncate(90)}");
        ShowButtons(npc, panel);
        var interrupting = npc.enableBargeIn ? "; hold again to interrupt." : ".";
        panel.Label(Invariant($"Hold {npc.pushToTalkKey} (Game view focused){interrupting} Mic Gain={npc.micGain:F1}"));
    }

    private static string Options(GapGptVoiceNpc npc)
    {
        // Counts messages, not exchanges: a remembered exchange adds two.
        var memory = npc.enableConversationMemory ? $"{npc.Conversation.HistoryCount}/{npc.maxHistoryMessages}" : "off";
        // Token streaming has an effect only along with sentence streaming, so its own switch is
        // not enough for "sse".
        var stream = !npc.enableSentenceStreaming ? "off" : npc.useChatTokenStream ? "sse+tts" : "tts";
        var vector = npc.enableVectorMemory ? $"{npc.Conversation.VectorMemory.LastHits} hits" : "off";
        return Invariant($"Memory: {memory}  Voice: {npc.ttsVoice} @{npc.ttsSpeed:F2}x  Cleanup:{OnOff(npc.enableTtsCleanup)}  ")
            + $"Stream:{stream}  FaPron:{OnOff(npc.usePersianPronunciationGuide)}  Barge:{OnOff(npc.enableBargeIn)}  Vec:{vector}";

        static string OnOff(bool isOn) => isOn ? "on" : "off";
    }

    private static void ShowButtons(GapGptVoiceNpc npc, DebugPanel panel)
    {
        using var row = panel.Row();
        var isBusy = npc.Conversation.IsBusy;
        var isRecording = npc.Recorder.IsRecording;
        var text = isRecording ? "Release to send…" : isBusy || npc.IsNpcSpeaking ? "Hold to interrupt…" : "Hold to talk";
        // The button comes first in the condition so that it is drawn in every state. While the
        // character is busy and silent and barge-in is off, a press does not count.
        npc.GuiHoldTalk = panel.HoldButton(text, 160, 28) && (!isBusy || npc.enableBargeIn || npc.IsNpcSpeaking);

        panel.Enabled = !isBusy && !isRecording;
        if (panel.Button("Say hello", 100)) _ = npc.RunTextTurnAsync(CascadePrompts.Greeting);
        // Enabled again, or the memory button would be blocked during a turn as well.
        panel.Enabled = true;
        if (panel.Button("Clear memory", 120)) npc.ClearConversationMemory();
    }
}

/*
 * Draws the test controls of a talking character and applies them to it directly. Show lays out
 * the frame, then calls ShowState for the readings and ShowButtons for connection, talk and
 * memory, and ends with the voice grid and the sound sliders. It keeps no state between calls:
 * each drawing starts from the character's present values and writes the sliders' results back.
 * IsDense and Enabled belong to the panel and last until changed, so the order of the steps
 * matters.
 */
using System.Globalization;
using Kovra.Engine;

namespace Kovra.Npc.Realtime;

/// <summary>The test panel of a <see cref="RealtimeNpcTalker"/>.</summary>
internal static class RealtimePanel
{
    /// <summary>
    /// The box's height, from which the rest follows: at 430 the two lower buttons start at 446 and
    /// the inner area is 400 high.
    /// </summary>
    private const float Height = 430;

    /// <summary>
    /// The place of a name equals its enum value, as RealtimeVoice counts from 0 without gaps; Show
    /// casts the grid's index on the strength of that.
    /// </summary>
    private static readonly string[] Voices = Enum.GetNames<RealtimeVoice>();

    public static void Show(RealtimeNpcTalker npc, DebugPanel panel)
    {
        panel.Box(12, 12, 520, Height, "Realtime NPC (TEST)");
        if (panel.At(12, Height + 16, 310, 28).Button("Apply Talin presets (like GapGPT NPC)")) npc.ApplyTalinPresets();
        if (panel.At(326, Height + 16, 206, 28).Button("Clear all NPC memory")) npc.Memory.ClearAllMemory();
        // Lasts to the end of the method, so all that follows is drawn inside it; the two buttons
        // above are not.
        using var area = panel.Area(20, 36, 504, Height - 30);
        ShowState(npc, panel);
        ShowButtons(npc, panel);
        // Set again, because ShowButtons turned it off.
        panel.IsDense = true;
        using (panel.Row(38))
        {
            panel.Label("Voice", 45);
            var chosen = (RealtimeVoice)panel.Grid((int)npc.voice, Voices, 5);
            // Only on a change: SetVoice reconnects a connected character, which would otherwise
            // happen at every drawing.
            if (chosen != npc.voice) npc.SetVoice(chosen, npc.IsConnected);
        }

        npc.voicePitch = panel.GuiSlider("Pitch", npc.voicePitch, 0.6f, 1.5f, "F2");
        npc.voiceSoftness = panel.GuiSlider("Soft", npc.voiceSoftness, 0, 1, "F2");
        // Three decimals, since with two the range up to 0.05 would show only six different
        // values.
        npc.noiseGate = panel.GuiSlider("Gate", npc.noiseGate, 0, 0.05f, "F3");
        npc.playbackGain = panel.GuiSlider("Vol", npc.playbackGain, 0.1f, 3, "F2");
        npc.warmth = panel.GuiSlider("Warm", npc.warmth, 0, 1, "F2");
        npc.presence = panel.GuiSlider("Bright", npc.presence, 0, 1, "F2");
        npc.compression = panel.GuiSlider("Comp", npc.compression, 0, 1, "F2");
        npc.rumbleHighPassHz = panel.GuiSlider("HP Hz", npc.rumbleHighPassHz, 0, 200, "F0");

        var voice = RealtimeNpcTalker.VoiceToApiId(npc.voice);
        panel.Label(npc.usePushToTalk
            ? $"HOLD {npc.pushToTalkKey} while speaking, RELEASE to get reply | voice={voice}"
            : $"Always-on mic (VAD) | voice={voice}");
    }

    private static void ShowState(RealtimeNpcTalker npc, DebugPanel panel)
    {
        panel.IsDense = true;
        panel.Label($"Status: {npc.Status}");
        panel.Label($"Agent: {npc.agentName}");
        if (!npc.HasValidApiKey()) panel.Label($"⚠ Paste OpenAI {ServiceAccess.KeyPrefix}... key in Inspector first (not GapGPT)");
        var pushToTalk = !npc.usePushToTalk ? "OFF" : npc.IsPushToTalkHeld ? "ON (holding)" : "ON (release)";
        panel.Label(FormattableString.Invariant($"Connected: {npc.IsConnected}   PTT: {pushToTalk}   mic={npc.Feed.LastMicRms:F3}"));
        if (npc.Session?.LastUserTranscript is { Length: > 0 } question) panel.Label($"You: {question.Truncate(90, "...")}");
        if (npc.Answer != "") panel.Label($"NPC: {npc.Answer.Truncate(90, "...")}");
    }

    private static void ShowButtons(RealtimeNpcTalker npc, DebugPanel panel)
    {
        var isReady = npc.Session is { IsSessionReady: true };
        panel.IsDense = false;
        using var row = panel.Row();
        // Until the socket is open this reads "Connect", and pressing it during a connect does
        // nothing, as ConnectAsync returns while another is under way.
        if (panel.Button(npc.IsConnected ? "Disconnect" : "Connect", 98)) npc.ToggleConnection();
        panel.Enabled = npc.usePushToTalk ? isReady : npc.IsConnected;
        var text = !isReady ? "Wait for Ready…" : npc.IsPushToTalkHeld ? "Talking… (hold)" : "Hold to talk";
        // The order counts: without push-to-talk the button is not drawn at all, while isReady
        // comes last so that it is drawn before the session is ready, but holding it has no
        // effect.
        npc.GuiHoldTalk = npc.usePushToTalk && panel.HoldButton(text, 136) && isReady;
        if (!npc.usePushToTalk) panel.Label("Always-on mic", 136);
        panel.Enabled = isReady;
        if (panel.Button("Say hello", 86)) npc.Greet("Hello! Please greet me briefly.");
        // Memory can be cleared without a connection, and later controls must not inherit the
        // disabled state.
        panel.Enabled = true;
        panel.Label(npc.enableConversationMemory ? $"Mem: {npc.Memory.TurnCount}/{npc.maxMemoryTurns}" : "Mem: off", 76);
        if (panel.Button("Clear mem", 92)) npc.Memory.ClearMemoryTurns();
    }

    private static float GuiSlider(this DebugPanel panel, string label, float value, float min, float max, string fmt)
    {
        using var row = panel.Row();
        panel.Label(label, 45);
        value = panel.Slider(value, min, max, 330);
        // Printed after the slider has answered, so the number shows the new value.
        panel.Label(value.ToString(fmt, CultureInfo.InvariantCulture), 50);
        return value;
    }
}

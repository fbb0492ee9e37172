/*
 * Builds the JSON texts that steer a realtime session: its settings, the audio buffer, typed
 * messages and responses. Nothing is sent or remembered here, so the caller keeps the order, such
 * as appending audio before it commits. Settings pass through Update, which wraps them as a
 * session.update.
 */
using System.Text.Json.Nodes;

namespace Kovra.Npc.Realtime;

/// <summary>What a client says to the realtime service, as JSON.</summary>
internal static class ClientEvents
{
    public const string Commit = """{"type":"input_audio_buffer.commit"}""";
    public const string Clear = """{"type":"input_audio_buffer.clear"}""";
    public const string Cancel = """{"type":"response.cancel"}""";

    /// <param name="manualTurnDetection">The client commits each turn itself; otherwise the service listens for pauses.</param>
    /// <param name="transcriptionModel">Empty for no transcripts of the user.</param>
    public static string Configure(
        string model, string voice, string instructions, bool manualTurnDetection, string language, string transcriptionModel)
    {
        // In manual mode the key stays, with a JSON null that turns detection off. Without the key
        // the service would keep its own setting.
        var input = new JsonObject { ["format"] = Format(), ["turn_detection"] = manualTurnDetection ? null : TurnDetection() };
        if (transcriptionModel != "") input["transcription"] = new JsonObject { ["model"] = transcriptionModel, ["language"] = language };
        var audio = new { input, output = new { format = Format(), voice } };
        return Update(new { type = "realtime", model, instructions, output_modalities = new[] { "audio" }, audio });

        static JsonObject Format() => new() { ["type"] = "audio/pcm", ["rate"] = TalkingCharacter.SpeechRate };

        // MicrophoneFeed.SendPause sends one second of silence to end a turn. A
        // silence_duration_ms above 1000 would make that too short.
        static JsonObject TurnDetection() =>
            new() { ["type"] = "server_vad", ["threshold"] = 0.5, ["prefix_padding_ms"] = 300, ["silence_duration_ms"] = 700 };
    }

    /// <summary>
    /// The service changes only the fields it is sent, so voice and audio settings stay as
    /// Configure left them.
    /// </summary>
    public static string Instruct(string instructions) => Update(new { type = "realtime", instructions });

    /// <summary>
    /// Inserted without escaping, which the base64 alphabet does not need. Other text could break
    /// the JSON.
    /// </summary>
    public static string Append(string base64Audio) => $$"""{"type":"input_audio_buffer.append","audio":"{{base64Audio}}"}""";

    public static string UserText(string text) => ServiceJson.Write(new
    {
        type = "conversation.item.create",
        item = new { type = "message", role = "user", content = new[] { new { type = "input_text", text } } },
    });

    public static string Respond(string instructions)
    {
        var response = new JsonObject { ["output_modalities"] = new JsonArray((JsonNode)"audio") };
        // Left out when blank, so that the instructions of the session apply to this response.
        if (!instructions.IsBlank()) response["instructions"] = instructions;
        return ServiceJson.Write(new { type = "response.create", response });
    }

    /// <summary>
    /// The parameter's name becomes the JSON key, so renaming it would change the message.
    /// </summary>
    private static string Update(object session) => ServiceJson.Write(new { type = "session.update", session });
}

/*
 * Drives a local speech and chat service through the official OpenAI client, so the protocol is
 * checked by the library that real callers use. The class fixture starts out shared by the tests
 * and supplies the address, the log and a direct Speak call that makes input audio. One test
 * speaks and transcribes, one compares whole and streamed chat, one runs a realtime session, and
 * the last calls Speak without the client.
 */
using System.ClientModel;
using OpenAI;
using OpenAI.Audio;
using OpenAI.Chat;
using OpenAI.Realtime;

namespace Kovra.Tests;

/// <summary>The official client of the protocols, against stand-ins that really hear and speak.</summary>
public sealed class OfficialClientTest(LocalStandIns service) : IClassFixture<LocalStandIns>
{
    private const string Question = "How do I share my slides?";
    private static readonly ApiKeyCredential Key = new("any-key-will-do");

    private Uri Endpoint => new($"{service.Address}/v1");
    private OpenAIClient Client => new(Key, new OpenAIClientOptions { Endpoint = Endpoint });

    [Fact]
    public async Task What_is_spoken_is_heard_again()
    {
        // The service's log decides whether this test can run, and its text becomes the skip
        // reason.
        Assert.SkipWhen(service.LogText.Contains("Without"), service.LogText);
        var options = new SpeechGenerationOptions { ResponseFormat = GeneratedSpeechFormat.Pcm };
        BinaryData pcm = await Client.GetAudioClient("tts").GenerateSpeechAsync(Question, GeneratedSpeechVoice.Echo, options);
        // At 24 kHz, 16-bit mono, one second takes 48,000 bytes, so 48,000 to 144,000 bytes pass.
        Assert.InRange(pcm.Length / 48_000.0, 1, 3);

        using var wav = new MemoryStream(service.Speak(Question, "wav"));
        AudioTranscription heard = await Client.GetAudioClient("stt").TranscribeAudioAsync(wav, "question.wav");
        // The comparison is case-sensitive and stops before the plural, so "slide" and "slides"
        // both pass.
        Assert.StartsWith("how do i share my slide", heard.Text);
    }

    [Theory]
    [InlineData(Question, "Choose a PDF")]
    [InlineData("Are you a robot?", "no language model")]
    [InlineData("What is the capital of Peru?", "I do not know")]
    [InlineData("What is my name?", "Your name is Mina.")]
    [InlineData("اسلایدهایم را چطور نشان بدهم؟", "پردهٔ بزرگ")]
    [InlineData("- (0.75) The gate opens at nine.\n\nپیام کاربر:\nWhen does the gate open?", "My notes say: The gate opens at nine.")]
    public async Task Chat_answers_the_same_whole_and_in_pieces(string question, string fitting)
    {
        var chat = Client.GetChatClient("chat");
        // The earlier turn holds the name, so the "What is my name?" case passes only if history
        // is read.
        ChatMessage[] messages = [new UserChatMessage("My name is Mina."), new AssistantChatMessage("Hi."), new UserChatMessage(question)];
        ChatCompletion whole = await chat.CompleteChatAsync(messages, new ChatCompletionOptions { MaxOutputTokenCount = 100 });
        var pieces = await chat.CompleteChatStreamingAsync(messages).SelectMany(update => update.ContentUpdate).ToListAsync();

        Assert.Contains(fitting, whole.Content[0].Text);
        Assert.Equal(whole.Content[0].Text, string.Concat(pieces.Select(piece => piece.Text)));
        // At least four pieces are required; one chunk holding the full answer would satisfy the
        // equality above.
        Assert.True(pieces.Count > 3);
    }

    [Fact]
    public async Task A_spoken_question_gets_a_spoken_answer_in_a_realtime_session()
    {
        using var patience = new CancellationTokenSource(Patience.Limit);
        var client = new RealtimeClient(Key, new RealtimeClientOptions { Endpoint = Endpoint });
        using var session = await client.StartConversationSessionAsync("realtime");
        var input = new RealtimeConversationSessionInputAudioOptions();
        // With turn detection off, the server does not end the turn itself, so the commit and the
        // response request below must follow the audio in that order.
        input.DisableTurnDetection();
        await session.ConfigureConversationSessionAsync(new() { AudioOptions = new() { InputAudioOptions = input } });
        await session.SendInputAudioAsync(BinaryData.FromBytes(service.Speak(Question, "pcm")));
        await session.CommitPendingAudioAsync();
        await session.StartResponseAsync();

        // Reading stops at the response's done event, which is left out of the list; the token
        // ends the wait if that event never comes.
        var updates = await session.ReceiveUpdatesAsync(patience.Token)
            .TakeWhile(update => update is not RealtimeServerUpdateResponseDone).ToListAsync();
        Assert.Empty(updates.OfType<RealtimeServerUpdateError>());
        Assert.Single(updates.OfType<RealtimeServerUpdateSessionUpdated>());
        Assert.Contains("Choose a PDF", updates.OfType<RealtimeServerUpdateResponseOutputAudioTranscriptDone>().Single().Transcript);
        Assert.InRange(updates.OfType<RealtimeServerUpdateResponseOutputAudioDelta>().Sum(audio => audio.Delta.Length) / 48_000.0, 3, 10);
    }

    /// <summary>
    /// More than 24,000 bytes means over half a second of sound, which text swallowed as a
    /// command-line option would not give.
    /// </summary>
    [Fact]
    public void Persian_is_spoken_too_and_no_text_is_taken_for_an_option() =>
        Assert.All(["سلام، خوش آمدی", "--version سلام", "--help me please"],
            text => Assert.True(service.Speak(text, "pcm").Length > 24_000));
}

/*
 * Tests the chain of GapGptVoiceNpc from recorded speech through transcription, chat and speech
 * synthesis, with a scripted service in place of the real one. Begin builds a Talk in one of three
 * ways of streaming, and Trouble scripts what one route does wrong. A test then asks and compares
 * status, log and recorded request bodies. Trouble comes after Begin and before the question.
 */
using System.Text.Json.Nodes;
using Kovra.Engine;
using Kovra.Npc;
using Kovra.Npc.GapGpt;

namespace Kovra.Tests.Characters;

public sealed class CascadeTest(ScriptedStandIns service) : IClassFixture<ScriptedStandIns>
{
    private const string Hear = "/v1/audio/transcriptions", Chat = "/v1/chat/completions", Speech = "/v1/audio/speech";
    /// <summary>
    /// The key is distinctive enough to be searched for in statuses and logs, where it must show up
    /// only as ***.
    /// </summary>
    private const string Idle = "Hold V to talk", Key = "my-own-secret";

    /// <summary>
    /// Live streams both the chat tokens and the sentences, Prefetch only the sentences, and Whole
    /// neither of them.
    /// </summary>
    public enum Way { Live, Prefetch, Whole }

    [Theory]
    [InlineData(Way.Live, Hear, "'status':401", "Error: STT failed (401): {\"error\":{\"message\":\"This key is not known: ***\"}}", true)]
    [InlineData(Way.Live, Hear, "'body':'<html>'", "Error: ", true)]
    [InlineData(Way.Live, Hear, "'transcript':' '", "Heard nothing", false)]
    [InlineData(Way.Live, Chat, "'status':500", "Error: Chat failed (500)", true)]
    [InlineData(Way.Live, Chat, "'reply':''", Idle, false)]
    [InlineData(Way.Live, Speech, "'status':401", "Error: TTS failed (401)", false)]
    [InlineData(Way.Live, Speech, "'body':'{error: my-own-secret}'", "Error: TTS returned JSON, not audio: {error: ***}", false)]
    [InlineData(Way.Live, Speech, "'body':''", "TTS returned empty PCM", false)]
    [InlineData(Way.Prefetch, Speech, "'status':500", "Error: TTS failed (500)", false)]
    [InlineData(Way.Whole, Speech, "'body':'x'", "TTS returned empty PCM", false)]
    [InlineData(Way.Whole, Speech, "'status':500", "Error: TTS failed (500)", true)]
    public void A_failure_is_told_and_the_next_question_works(Way way, string path, string trouble, string status, bool logsError)
    {
        using var talk = Begin(way);
        // An error in the log has to be announced beforehand. The last column tells which failures
        // are logged as errors and which only show in the status.
        if (logsError) talk.Room.ExpectError("[GapGptNPC] ");
        // With 'times':0 the trouble also meets the retries and lasts until the Reset below. A
        // passing trouble is covered by the next test.
        Trouble(path, $"{trouble},'times':0");
        talk.Ask();

        Assert.False(talk.Finish());
        Assert.StartsWith(status, talk.Character.Status);
        // The character does not slip back to Ready at once, so the user has a chance to read what
        // went wrong.
        Assert.NotEqual(TalkState.Ready, talk.State);
        Assert.False(talk.Room.Logged(Key));
        service.Reset();
        talk.AssertAnswersNext();
    }

    /// <summary>
    /// The number of failures decides how far the fallbacks go: two failed speech requests lead to
    /// the WAV attempt, and a third makes the whole first try fail. In each case the question still
    /// gets its answer.
    /// </summary>
    [Theory]
    [InlineData(Way.Live, Chat, "'status':500", "Chat token stream failed (InvalidOperationException)")]
    [InlineData(Way.Live, Chat, "'cutAfter':0", "Speaking 1 chunk(s) with prefetch")]
    [InlineData(Way.Live, Chat, "'cutAfter':3", "using partial reply")]
    [InlineData(Way.Live, Speech, "'status':500,'times':2", "Bare PCM failed, last resort WAV")]
    [InlineData(Way.Live, Speech, "'status':500,'times':3", "Live TTS failed (try 1)")]
    [InlineData(Way.Live, Speech, "'endlessWav':true", "PCM clip ready")]
    [InlineData(Way.Live, "/v1/query", "'status':500", "Vector query failed: Vector query failed (500)")]
    [InlineData(Way.Prefetch, Chat, "'status':500", "recreating client and retrying once")]
    public void A_passing_trouble_is_got_over(Way way, string path, string trouble, string logged)
    {
        using var talk = Begin(way);
        Trouble(path, trouble);
        talk.AssertAnswersNext();
        Assert.True(talk.Room.Logged(logged));
        Assert.Equal(Idle, talk.Character.Status);
    }

    /// <summary>
    /// The last number counts the messages of the next chat request. Two are the system prompt and
    /// the new question, so the interrupted exchange was dropped. Four mean that its question and
    /// reply are included as well.
    /// </summary>
    [Theory]
    [InlineData(Way.Live, 2, 2)]
    [InlineData(Way.Prefetch, 1, 2)]
    [InlineData(Way.Whole, 1, 4)]
    public void An_interrupted_reply_is_remembered_only_when_it_was_spoken_whole(Way way, int speechRequests, int messagesNext)
    {
        using var talk = Begin(way);
        service.Trouble(new { path = Chat, reply = "The first sentence. The second one." });
        talk.Ask();
        talk.AwaitVoice();
        // Waits until the expected speech requests have gone out, so that the interruption hits
        // the same point on each run.
        talk.Room.Await(() => service.Bodies(Speech).Count == speechRequests);
        talk.Ask();
        talk.Finish();
        // Index 1 is the second chat request, the one made after the interruption.
        Assert.Equal(messagesNext, service.Bodies(Chat)[1]["messages"]!.AsArray().Count);
    }

    [Fact]
    public void It_remembers_whole_exchanges_and_looks_up_what_has_left_the_history()
    {
        using var talk = Begin(Way.Whole, npc =>
        {
            npc.maxHistoryMessages = 1;
            npc.upsertTurnsToVectorDb = true;
            // A new collection for each run, so that texts stored by another run cannot be found.
            npc.vectorCollection = $"{Guid.NewGuid()}";
        });
        Assert.Equal("Nice to meet you, Mina.", Type("My name is Mina"));
        Assert.Equal("Your name is Mina.", Type("What is my name?"));
        Type("The gate opens at nine");
        Type("Thanks");
        // The history holds only the exchange about "Thanks" by now, so this sentence can only
        // come from the vector database.
        Assert.Contains("The gate opens at nine", Type("gate opens"));

        // A limit of one message still keeps a question together with its answer, so the request
        // has four messages and not three.
        string[] roles = ["system", "user", "assistant", "user"];
        var messages = service.Bodies(Chat)[^1]["messages"]!.AsArray();
        Assert.Equal(roles, messages.Select(message => (string)message!["role"]!));
        Assert.Equal("Thanks", (string)messages[1]!["content"]!);
        // What was found stands before the user's words, which remain the last part of the
        // message.
        Assert.EndsWith("\n\nپیام کاربر:\ngate opens", (string)messages[3]!["content"]!);
        Assert.Matches("""^\{"agent":"Talin","ts":"[-\dT:]+\.\d{7}Z"\}$""", service.Bodies("/v1/upsert")[0]["metadata"]!.ToJsonString());

        // Runs a turn from text, without a microphone, and keeps the room going until the task has
        // completed.
        string Type(string text)
        {
            var turn = talk.Cascade.RunTextTurnAsync(text);
            talk.Room.Await(() => turn.IsCompleted);
            return talk.Character.Answer;
        }
    }

    [Fact]
    public void The_greeting_key_does_nothing_during_a_question_and_a_long_question_ends_by_itself()
    {
        using var talk = Begin(Way.Live, npc => npc.maxRecordSeconds = 2);
        talk.Press();
        // Written as Engine.Key because the constant Key of this class hides the enum.
        talk.Mina.Tap(Engine.Key.F7);
        Assert.Equal((TalkState.Listening, 0), (talk.State, service.Requests.Count));

        talk.Room.Until(() => talk.State != TalkState.Listening, mostSeconds: 1.5f);
        Assert.True(talk.Finish());
        // The question ended by its time limit and was answered, but the mute follows the key,
        // which is still down.
        Assert.True(talk.IsMuteInRoom);
        talk.Release();
        Assert.False(talk.IsMuteInRoom);
        Assert.InRange((double)Assert.Single(service.Bodies("upload"))["seconds"]!, 1.95, 2);
    }

    [Fact]
    public void A_question_keeps_its_pace_when_another_microphone_with_another_rate_is_chosen_meanwhile()
    {
        using var talk = new Talk(service, Talk.Guide, microphones: "Desk=440;Old=440@16000");
        talk.Press(1);
        talk.Mina.Do(() => talk.Mina.Voice().SwitchMicrophone("Old"));
        talk.Room.Seconds(1);
        talk.Release();
        talk.Finish();
        // One second from each microphone makes two. Samples of the second counted at the rate of
        // the first would stretch or shrink its half.
        Assert.InRange((double)Assert.Single(service.Bodies("upload"))["seconds"]!, 1.9, 2.1);
    }

    [Fact]
    public void Without_barge_in_a_press_does_not_disturb_the_answer()
    {
        using var talk = Begin(Way.Live, npc => npc.enableBargeIn = false);
        talk.Ask();
        talk.AwaitVoice();
        talk.Press(0.2f);
        // The press neither stops the voice nor mutes the user, since no question begins.
        Assert.Equal((TalkState.Speaking, false), (talk.State, talk.IsMuteInRoom));
    }

    [Fact]
    public void Speech_that_would_fill_the_memory_is_refused()
    {
        // At 1000 samples a second each sample lasts a millisecond, so the speech for 1000 letters
        // grows past the permitted length.
        using var talk = Begin(Way.Prefetch, npc => npc.ttsPcmSampleRate = 1000);
        service.Trouble(new { path = Chat, reply = new string('x', 1000) });
        talk.Ask();
        Assert.Equal((false, "Error: TTS audio is too long."), (talk.Finish(), talk.Character.Status));
    }

    [Fact]
    public void The_placeholder_is_no_key()
    {
        using var test = new TestWorld();
        test.ExpectError("Set GapGPT API key");
        var npc = new SceneObject("Talin").Add<GapGptVoiceNpc>();
        // The task is not awaited, so the refusal has to be in the status by the time the call
        // returns.
        npc.RunTextTurnAsync("سلام");
        Assert.Equal("Error: Set GapGPT API key on GapGptVoiceNpc.", npc.Status);
    }

    /// <summary>
    /// Single quotes keep the test data readable and become double quotes here, so the members
    /// cannot contain an apostrophe. For example, "'status':500" for Chat becomes
    /// {"path":"/v1/chat/completions","status":500}.
    /// </summary>
    private void Trouble(string path, string members) =>
        service.Trouble(JsonNode.Parse($"{{'path':'{path}',{members}}}".Replace('\'', '"'))!);

    private Talk Begin(Way way, Action<GapGptVoiceNpc>? prepare = null)
    {
        // The address carries a version and surplus slashes on purpose. The scripted routes match
        // only if the client tidies it.
        var talk = new Talk(service, Talk.Guide, settings: usual => usual with { Gateway = $"{service.Address}/v1//", GatewayKey = Key });
        talk.Cascade.enableSentenceStreaming = way != Way.Whole;
        talk.Cascade.useChatTokenStream = way == Way.Live;
        // Runs last, so that a test can override the settings made above.
        prepare?.Invoke(talk.Cascade);
        return talk;
    }
}

/*
 * Checks what the realtime voice character sends to a scripted service, and what the player then
 * sees and hears. Most tests build a Talk, which resets the shared service, puts Mina in a room
 * with the Host and waits until the character is no longer connecting; others drive an
 * OpenAIRealtimeSession directly, and must then reset the service and pump the session themselves.
 * A trouble is set before the connection or question that shall run into it, and an expected error
 * is announced before it can occur. The results are read from the service's log of requests, the
 * state and status of the character, and the sound at Mina's ears.
 */
using System.Text.Json.Nodes;
using Kovra.Engine;
using Kovra.Npc;
using Kovra.Npc.GapGpt;
using Kovra.Npc.Realtime;

namespace Kovra.Tests.Characters;

public sealed class RealtimeTest(ScriptedStandIns service) : IClassFixture<ScriptedStandIns>
{
    /// <summary>
    /// Connections and events stand in one log of the service: Socket is logged for a connect, the
    /// others for events sent over it. Reply picks the answer to a question when a trouble is set,
    /// so a trouble with Reply leaves the connection itself alone.
    /// </summary>
    private const string Reply = "/reply", Socket = "/v1/realtime", Update = "session.update", Append = "input_audio_buffer.append";

    [Fact]
    public void A_turn_is_these_events_in_this_order()
    {
        // The configuration goes out with the first connection, so the model has to be changed
        // before the character is switched on.
        using var talk = new Talk(service, Talk.Host, npc => ((RealtimeNpcTalker)npc).transcriptionModel = "");
        talk.AssertAnswersNext();
        // The second update follows the answer. Without this wait the key could close the
        // connection before it was sent, and the order below would depend on timing.
        talk.Room.Await(() => service.Bodies(Update).Count == 2);
        talk.Mina.Tap(Key.F6);
        talk.Room.Await(() => service.Bodies("close").Count == 1);

        string[] events =
        [
            Socket, Update, "response.cancel", "input_audio_buffer.clear", Append,
            "input_audio_buffer.commit", "response.create", Update, "close",
        ];
        var sent = service.Requests.ConvertAll(request => request.What);
        // How many appends there are depends on how long the key was held, so a run of them counts
        // as one. The first entry is the connect, which is no append, so the index before it is
        // never read.
        Assert.Equal(events, sent.Where((what, index) => what != Append || sent[index - 1] != Append));
        // 6400 letters of Base64 are 4800 bytes, or 2400 samples of 16 bits: a tenth of a second
        // at 24 kHz. Only the last piece may differ, because it takes what is left when the key is
        // released.
        Assert.All(service.Bodies(Append).SkipLast(1), length => Assert.Equal(6400, (int)length));
        var configuration = service.Bodies(Update)[0];
        // The instructions are emptied so that the remainder can be compared as one text, in which
        // the order of the members counts too.
        configuration["session"]!["instructions"] = "";
        Assert.Equal("""{"type":"session.update","session":{"type":"realtime","model":"gpt-realtime-2.1","instructions":"","output_"""
            + """modalities":["audio"],"audio":{"input":{"format":{"type":"audio/pcm","rate":24000},"turn_detection":null},"output":{"""
            + "\"format\":{\"type\":\"audio/pcm\",\"rate\":24000},\"voice\":\"cedar\"}}}}", configuration.ToJsonString());
        // After the turn, the instructions sent anew contain a list that begins with a line for
        // Kian.
        Assert.Contains("as a list):\n- Kian: ", (string)service.Bodies(Update)[1]["session"]!["instructions"]!);
        Assert.Equal(("bye", TalkState.Offline), ((string)service.Bodies("close")[0]!, talk.State));
    }

    /// <summary>
    /// Each trouble is a piece of JSON in single quotes. An orderly close and a cut connection show
    /// the same status, but only the cut logs an error, hence the null. In the first row the
    /// service's message reaches the status with the key masked.
    /// </summary>
    [Theory]
    [InlineData("'status':500", "Error: This went wrong on purpose, for the key ***.", "on purpose")]
    [InlineData("'closeAfter':2", "Disconnected", null)]
    [InlineData("'cutAfter':2", "Disconnected", "Receive loop error")]
    [InlineData("'status':429", "Error: The quota is used up.", "quota")]
    public void A_failure_is_told_and_the_next_question_works(string trouble, string status, string? error)
    {
        using var talk = new Talk(service, Talk.Host);
        if (error != null) talk.Room.ExpectError(error);
        // The quotes are exchanged after the path is filled in, so the first row becomes
        // {"path":"/reply","status":500}.
        service.Trouble(JsonNode.Parse($"{{'path':'{Reply}',{trouble}}}".Replace('\'', '"'))!);
        talk.Ask();
        talk.Finish();
        talk.Room.Await(() => talk.State == TalkState.Failed && talk.Character.Status == status);
        talk.AssertAnswersNext();
    }

    [Fact]
    public void A_refused_connect_is_told_and_the_next_question_connects_again()
    {
        using var talk = new Talk(service, Talk.Host);
        talk.Room.ExpectError("401");
        service.Trouble(new { path = Socket, status = 401 });
        // Talk is connected by now. A new voice makes the character connect once more, and that
        // attempt meets the trouble.
        talk.Realtime.SetVoice(RealtimeVoice.Coral, reconnectIfConnected: true);
        talk.Finish();

        Assert.Matches("^Connect failed: .*401", talk.Character.Status);
        talk.AssertAnswersNext();
        // Entry 0 came from the first connection. The refused one got no chance to send any, so
        // entry 1 belongs to the connection that the question opened, and it still has the new
        // voice.
        Assert.Equal("coral", (string)service.Bodies(Update)[1]["session"]!["audio"]!["output"]!["voice"]!);
    }

    [Fact]
    public void A_connection_that_ends_during_a_question_gives_the_user_back_to_the_room()
    {
        using var talk = new Talk(service, Talk.Host);
        // Speech goes out in many small appends, so this limit is reached while the key is held.
        service.Trouble(new { path = Socket, closeAfter = 5 });
        talk.Realtime.SetVoice(RealtimeVoice.Coral, reconnectIfConnected: true);
        talk.Press();
        talk.Room.Await(() => talk.State == TalkState.Failed);

        // The key is still down here: the failure alone has to end the suppression, not the
        // release.
        Assert.False(talk.IsMuteInRoom);
        talk.Release();
        talk.AssertAnswersNext();
        // The one commit is that of the second question. Releasing the key after the failure must
        // not commit the lost one.
        Assert.Single(service.Bodies("input_audio_buffer.commit"));
    }

    [Fact]
    public void A_service_that_ended_an_idle_session_has_not_failed_and_hears_the_next_question_from_its_first_word()
    {
        using var talk = new Talk(service, Talk.Host);
        service.Trouble(new { path = Socket, closeAfter = 1 });
        talk.Realtime.SetVoice(RealtimeVoice.Coral, reconnectIfConnected: true);
        talk.Room.Await(() => talk.State == TalkState.Ready);
        // A new fact changes the instructions, which sends an update although nobody has asked
        // anything.
        talk.Realtime.Memory.AddMemoryFact("Any event makes the service close.");
        talk.Room.Await(() => !talk.Realtime.IsConnected);
        // Gives the character some frames to notice the loss, since the assertion is that its
        // state does not change.
        talk.Room.Frames(3);
        Assert.Equal((TalkState.Ready, "Disconnected"), (talk.State, talk.Character.Status));

        service.Trouble(new { path = Socket, delay = 2 });
        talk.Press(0);
        Assert.Equal((TalkState.Listening, true), (talk.State, talk.IsMuteInRoom));
        // Game time runs ahead of the delayed connect, as the state Connecting after the release
        // shows. What is said meanwhile has to be kept until there is a connection.
        talk.Room.Seconds(3);
        talk.Release();
        Assert.Equal((TalkState.Connecting, false), (talk.State, talk.IsMuteInRoom));
        Assert.True(talk.Finish());
        // Three seconds are 192,000 letters at 64,000 a second. The tolerance of 0.05 seconds is
        // half an append, so one lost piece at the beginning would be noticed.
        Assert.InRange(service.Bodies(Append).Sum(length => (int)length) / Talk.Base64PerSecond, 2.95, 3.05);
    }

    [Fact]
    public void A_service_that_falls_silent_before_its_reply_is_complete_has_failed()
    {
        service.Reset();
        using var test = new TestWorld();
        test.ExpectError("Receive loop error");
        using var session = EnterImpatiently(test);
        var failures = 0;
        session.Failed += () => failures++;
        // Patience is meant for a reply that is due. An idle session has to outlast it several
        // times over.
        Thread.Sleep(3 * session.ReplyPatience);
        Assert.True(session.IsSessionReady);

        service.Trouble(new { path = Reply, stallAfter = 1 });
        session.SendTextAsync("Hello");
        // No character pumps this session, so the test must do it for Failed to be raised.
        test.Until(() =>
        {
            session.PumpMainThread();
            return failures > 0;
        });
        Assert.Equal((false, false, "The operation has timed out."), (session.IsConnected, session.IsReplyPending, session.LastError));
    }

    [Fact]
    public void A_service_that_never_confirms_the_session_has_failed()
    {
        service.Reset();
        using var test = new TestWorld();
        test.ExpectError("Receive loop error");
        service.Trouble(new { path = Socket, stallAfter = 0 });
        using var session = ConnectImpatiently();
        // LastError is set without any pumping, unlike the Failed event.
        test.Until(() => session.LastError != "");
        Assert.False(session.IsConnected);
    }

    [Fact]
    public void An_ear_that_is_always_open_hears_nobody_who_is_muted()
    {
        using var talk = new Talk(service, Talk.Host, npc =>
            (((RealtimeNpcTalker)npc).usePushToTalk, ((RealtimeNpcTalker)npc).startOnEnable) = (false, false));
        var card = talk.Mina.Find<CharacterCard>();
        // Muted before the connection is opened, as otherwise some speech could go out first. In
        // the second that follows, an open ear would send about ten appends.
        Mute(talk, true);
        talk.Mina.Tap(Key.F6);
        talk.Room.Await(() => talk.State == TalkState.Ready);
        talk.Room.Seconds(1);
        Assert.Equal("You are muted", card.button!.Text);
        Assert.Empty(service.Bodies(Append));
        Mute(talk, false);
        talk.Room.Await(() => service.Bodies(Append).Count > 0);
        Assert.Equal("I hear all that you say here", card.button!.Text);
    }

    [Fact]
    public void Who_speaks_to_an_ear_that_is_always_open_and_then_mutes_is_answered()
    {
        using var talk = new Talk(service, Talk.Host, npc => ((RealtimeNpcTalker)npc).usePushToTalk = false);
        // More than five appends are over half a second of the tone, enough for a question. The
        // mute then has to bring its answer about, because no key is released here.
        talk.Room.Await(() => service.Bodies(Append).Count > 5);
        Mute(talk, true);
        talk.AwaitVoice();
    }

    [Fact]
    public void An_ear_that_is_always_open_and_has_lost_its_service_is_opened_again_at_its_card()
    {
        using var talk = new Talk(service, Talk.Host, npc => ((RealtimeNpcTalker)npc).usePushToTalk = false);
        // An ear that is always open sends without a key, so the limit is reached unaided. Unlike
        // the end of an idle session, this counts as a failure, and the card offers a way back.
        service.Trouble(new { path = Socket, closeAfter = 5 });
        talk.Realtime.SetVoice(RealtimeVoice.Coral, reconnectIfConnected: true);
        talk.Room.Await(() => talk.State == TalkState.Failed);
        talk.Room.Frames();

        var card = talk.Mina.Find<CharacterCard>();
        Assert.Equal("Hold V and ask", card.button!.Text);
        talk.Mina.Click(card.button);
        talk.Room.Await(() => talk.State == TalkState.Ready);
        Assert.Equal("I hear all that you say here", card.button.Text);
    }

    [Fact]
    public void The_greeting_key_disturbs_neither_a_question_nor_its_answer()
    {
        using var talk = new Talk(service, Talk.Host);
        // The delay leaves time for the second tap to fall between the question and its answer. A
        // greeting would show as a second response.create.
        service.Trouble(new { path = Reply, delay = 0.5 });
        talk.Press();
        talk.Mina.Tap(Key.F7);
        talk.Release();
        talk.Mina.Tap(Key.F7);

        // The tuple is evaluated from left to right, so the state is read only after Finish has
        // waited.
        Assert.Equal((true, TalkState.Ready), (talk.Finish(), talk.State));
        Assert.Single(service.Bodies("response.create"));
    }

    [Fact]
    public void A_reply_that_is_interrupted_before_it_has_begun_is_never_heard()
    {
        using var talk = new Talk(service, Talk.Host);
        var audio = Convert.ToBase64String(service.Speak("Far too late for this.", "pcm"));
        service.Trouble(new { path = Reply, delay = 0.5, body = $$"""{"type":"response.audio.delta","delta":"{{audio}}"}""" });
        talk.Ask();
        // Pressing again within the half second of delay interrupts the reply, so its audio
        // arrives when nobody waits for it any more.
        talk.Press(0);
        talk.Room.Await(() => talk.Character.Status.StartsWith("Ready"));
        Assert.Equal(0, talk.Ears.Listen(0.5f).Left);
    }

    [Fact]
    public void Of_three_quick_questions_only_the_last_is_answered()
    {
        service.Reset();
        using var test = new TestWorld();
        // A long patience keeps the timeout out of this test, even on a slow machine.
        using var session = ConnectImpatiently(seconds: 60);
        test.Until(() => session.IsSessionReady);
        var audio = Convert.ToBase64String(service.Speak("Far too late for this.", "pcm"));
        // The trouble holds for two replies, those to the first two questions. The third is
        // answered normally.
        service.Trouble(new { path = Reply, times = 2, delay = 0.3, body = $$"""{"type":"response.audio.delta","delta":"{{audio}}"}""" });
        var (heard, answered) = (0, false);
        session.ReplyAudioReady += _ => heard++;
        session.AssistantTranscriptCompleted += _ => answered = true;
        foreach (var question in (string[])["Who are you?", "Where am I?", "How do I leave?"])
        {
            session.CancelResponseAsync();
            session.SendTextAsync(question);
        }
        test.Until(() =>
        {
            session.PumpMainThread();
            return answered && !session.IsReplyPending;
        });
        // One more pump delivers what may still be queued, so that a late reply would be counted.
        session.PumpMainThread();
        Assert.Equal(1, heard);
    }

    [Fact]
    public void Entering_a_room_changes_the_microphone_silently()
    {
        service.Reset();
        using var test = new TestWorld(usual => usual with { StandIns = service.Address });
        Microphones.Simulate("Desk=440");
        // There is no room at first, so the character starts with a microphone of its own. When a
        // NetworkVoiceChat appears, the change must not show in the status until the key is
        // pressed.
        var npc = Resources.Shipped.Load<Template>(Talk.Host)!.Instantiate().Find<RealtimeNpcTalker>()!;
        test.Until(() => npc.State == TalkState.Ready);
        new SceneObject("Mina").Add<NetworkVoiceChat>();
        test.Frames(2);
        Assert.DoesNotContain("NetworkVoiceChat", npc.Status);
        test.World.Input.FeedKey(Key.V, true);
        test.Frames(2);
        Assert.Equal("Listening via room mic… (hold, then release)", npc.Status);
    }

    [Fact]
    public void A_connect_that_is_still_waiting_ends_with_its_character()
    {
        using var talk = new Talk(service, Talk.Host, npc => ((RealtimeNpcTalker)npc).startOnEnable = false);
        // Far longer than the test would wait, so the connect can end only because the character
        // is disabled.
        service.Trouble(new { path = Socket, delay = 600 });
        var connecting = talk.Realtime.ConnectAsync();
        talk.Room.Await(() => service.Requests.Count == 1);
        talk.Realtime.Enabled = false;
        talk.Room.Await(() => connecting.IsCompleted && service.OpenConnections == 0);
        Assert.Equal(0, talk.Mina.Do(() => NetworkVoiceChat.LocalPcmFrame.ListenerCount));
    }

    /// <summary>
    /// A short reply is heard when it is streamed but not when it is buffered, though its text
    /// arrives either way. The bodies are events that cannot be used: no JSON, members of the wrong
    /// kind, bad Base64 and half a surrogate pair. Persian letters take two bytes each in UTF-8, so
    /// decoding the pieces one by one would spoil the answer.
    /// </summary>
    [Theory]
    [InlineData(false, "Hi.", null, true)]
    [InlineData(true, "Hi.", null, false)]
    [InlineData(true, "سلام، خوش آمدی", "no JSON", true)]
    [InlineData(false, "سلام، خوش آمدی", """{"type":"response.audio.delta","delta":[1],"transcript":{}}""", true)]
    [InlineData(false, "سلام، خوش آمدی", """{"type":"response.audio.delta","delta":"no base64!"}""", true)]
    [InlineData(false, "سلام، خوش آمدی", """{"type":"response.audio_transcript.delta","delta":"\ud83d"}""", true)]
    public void Short_replies_odd_events_and_divided_characters_do_no_harm(bool buffered, string reply, string? body, bool isHeard)
    {
        using var talk = new Talk(service, Talk.Host, npc => ((RealtimeNpcTalker)npc).bufferFullReplies = buffered);
        service.Trouble(new { path = Reply, reply, body, splitCharacters = true });
        talk.Ask();
        Assert.Equal((isHeard, reply, TalkState.Ready), (talk.Finish(), talk.Character.Answer, talk.State));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_question_may_end_in_silence_and_without_the_key_the_pause_ends_it(bool usePushToTalk)
    {
        var file = Path.GetTempFileName();
        // Three seconds of silence, a word of 0.3 seconds and ten minutes of silence. The word is
        // over 3.3 seconds into the file, so a press of 5 seconds ends in silence.
        float[] oneWord = [.. new float[3 * 8000], .. VoiceKit.Tone(0.3f, 4000, rate: 8000), .. new float[600 * 8000]];
        File.WriteAllBytes(file, GapGptVoiceClient.BuildWav(oneWord, 8000));
        using var talk = new Talk(service, Talk.Host, npc => ((RealtimeNpcTalker)npc).usePushToTalk = usePushToTalk, $"Desk={file}");
        File.Delete(file);
        talk.Press(5);
        // With the key the question is still open after 5 seconds. Without it the pause has
        // already ended the question, so Mina is heard in the room again and the button is
        // disabled.
        Assert.Equal((usePushToTalk, usePushToTalk), (talk.IsMuteInRoom, talk.Mina.Find<CharacterCard>().button!.Interactable));
        talk.Release();
        talk.AwaitVoice();
    }

    /// <summary>
    /// The first key has 20 characters and is refused, the second has 21 without its blanks and is
    /// accepted, whatever the case of its prefix. Length and prefix are not enough, as the third
    /// shows.
    /// </summary>
    [Theory]
    [InlineData("sk-45678901234567890", false)]
    [InlineData(" SK-456789012345678901 ", true)]
    [InlineData("sk-replace-with-a-key-of-your-own", false)]
    [InlineData("of-another-kind-but-long-enough", false)]
    public void Only_a_key_of_the_right_form_is_tried(string key, bool isTried)
    {
        using var test = new TestWorld();
        var npc = new SceneObject("Talin").Add<RealtimeNpcTalker>();
        npc.openAiApiKey = key;
        Assert.Equal(isTried, npc.HasValidApiKey());
    }

    private static void Mute(Talk talk, bool isMuted)
    {
        // The command goes by way of the server, so the test waits until the change is visible on
        // Mina's side.
        talk.Mina.Do(() => talk.Mina.Voice().CmdSetMute(isMuted));
        talk.Room.Until(() => talk.Mina.Voice().IsMuted == isMuted);
    }

    /// <summary>On a busy machine a short patience may end before the session is confirmed, which is rightly a failure.</summary>
    private OpenAIRealtimeSession EnterImpatiently(TestWorld test)
    {
        // Tries 0.3, 0.6, 1.2 seconds and so on. A session that failed is disposed here; the one
        // returned belongs to the caller.
        for (var seconds = 0.3; ; seconds *= 2)
        {
            var session = ConnectImpatiently(seconds);
            test.Until(() => session.IsSessionReady || session.LastError != "");
            if (session.IsSessionReady) return session;
            session.Dispose();
        }
    }

    private OpenAIRealtimeSession ConnectImpatiently(double seconds = 0.3)
    {
        // Turns http into ws, and https into wss as well.
        var address = service.Address.Replace("http", "ws");
        var session = new OpenAIRealtimeSession { ServiceBaseUrl = address, ReplyPatience = TimeSpan.FromSeconds(seconds) };
        // Not awaited: the session is returned while it still connects, so callers wait for
        // IsSessionReady or LastError.
        session.ConnectAsync("sk-456789012345678901", "", "sage", "", false, true, "en", "");
        return session;
    }
}

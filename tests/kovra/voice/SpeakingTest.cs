/*
 * Follows speech from a simulated microphone through the server to another person's ears, and
 * checks the signs of it on the way: name tags, speaker list, indicator and tablet button. Tests
 * enter people with chosen microphones, change one thing such as a mute, a slider or the
 * connection, and let game time pass. They then compare loudness, packet counters and shown
 * states. The counters matter most where nothing may be sent, since silence alone would not prove
 * that no packet left.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests;

/// <summary>From a microphone, through the server, to somebody's ears.</summary>
public sealed class SpeakingTest : IDisposable
{
    private static readonly Color Red = new(1, 0, 0), Green = new(0, 1, 0);

    /// <summary>
    /// The test framework makes a new instance for each case, so no case sees the people or
    /// settings of another.
    /// </summary>
    private readonly TestRoom _room = new();

    public void Dispose() => _room.Dispose();

    [Theory]
    [InlineData("Desk=440", 48000)]
    [InlineData("Old=440@16000,8000", 16000)]
    public void The_other_hears_the_microphone_without_a_gap_and_sees_who_speaks(string microphone, int rate)
    {
        var mina = _room.EnterSpeaking("Mina", microphone);
        var jonas = _room.Enter("Jonas");
        // A 5 ms piece holds over two periods of the 440 Hz tone, so its level stays near the
        // whole's, and a gap shows as a Quietest below 0.15.
        var heard = new Ears(_room, jonas).Listen(3);

        Assert.Equal(rate, mina.Voice().sampleRate);
        Assert.Equal(VoiceKit.ToneRms, heard.Left, 0.025f);
        Assert.Equal(heard.Left, heard.Right);
        Assert.InRange(heard.Quietest, 0.15f, 1);
        // A speaker's own voice must not come back to her from the server.
        Assert.Equal(0, mina.Voice().PacketsReceived);
        Assert.Equal(Green, Mark(mina, jonas).Color);
        Assert.Same(jonas.VoiceOf(mina), mina.SeenBy(jonas).SceneObject.FindInChildren<SimpleLipSync>()!.voiceChat);
        Assert.Equal("Mina", jonas.Own<SpeakerList>().names!.Text);
        Assert.Equal(OwnVoiceState.Heard, mina.Own<VoiceIndicator>().State);
    }

    [Fact]
    public void A_headset_and_a_phone_whose_talk_button_is_held_hear_each_other()
    {
        var sara = _room.EnterHeadset(settings: usual => usual with { Microphones = "Headset=440" });
        var (mina, thumbs) = _room.EnterPhone(settings: usual => usual with { Microphones = "Phone=440" });
        thumbs.Press("Talk_Button");
        _room.Seconds(0.5f);

        Assert.Equal(VoiceKit.ToneRms, new Ears(_room, mina).Listen(1).Left, 0.025f);
        Assert.Equal(VoiceKit.ToneRms, new Ears(_room, sara).Listen(1).Left, 0.025f);
    }

    [Fact]
    public void Muted_by_the_tablet_no_packet_leaves_and_every_tag_shows_it_until_the_indicator_is_pressed()
    {
        var mina = _room.EnterSpeaking();
        var jonas = _room.Enter("Jonas");
        mina.Tap(Key.T);
        mina.Click(mina.Own<VoiceMuteButton>());
        _room.Until(() => mina.Voice().IsMuted);
        // Counted only once the mute has arrived, because frames spoken until then may still be
        // sent. Sara enters later and so has to learn of the mute from the state, not from the
        // change.
        var sent = mina.Voice().PacketsSent;

        var sara = _room.Enter("Sara");
        _room.Seconds(1);
        Assert.Equal(sent, mina.Voice().PacketsSent);
        Assert.Equal((Red, Red), (Mark(mina, jonas).Color, Mark(mina, sara).Color));
        Assert.Equal("You are muted", mina.Own<VoiceIndicator>().words!.Text);
        Assert.False(jonas.Own<SpeakerList>().plate!.Active);

        // The indicator hangs below the player, and has to stay where it is drawn however she turns.
        mina.Turn(0, 100);
        mina.Hold(1, Key.W);
        mina.Click(new Vector2(mina.Input.WindowSize.X / 2, mina.Input.WindowSize.Y - 30));
        _room.Until(() => Mark(mina, sara).Color == Green, mostSeconds: 0.3f);
        // The indicator was pressed, not this button, so its words show that both follow the same
        // mute.
        Assert.Equal("Mute", mina.Own<VoiceMuteButton>().words!.Text);
    }

    [Fact]
    public void A_character_gets_the_raw_frames_while_the_room_gets_none()
    {
        var mina = _room.EnterSpeaking();
        var jonas = _room.EnterSpeaking("Jonas");
        var levels = new List<float>();
        mina.Do(() => NetworkVoiceChat.LocalPcmFrame.AddListener((frame, _, _) => levels.Add(SoundSamples.ComputeRms(frame))));
        // Set on the type, but within Mina's world, and it must hold for her only: Jonas goes on
        // sending his fifty packets a second.
        mina.Do(() => NetworkVoiceChat.SuppressNetworkTransmit = true);
        var (fromMina, fromJonas) = (mina.Voice().PacketsSent, jonas.Voice().PacketsSent);
        _room.Seconds(0.5f);
        Assert.Equal(OwnVoiceState.Suppressed, mina.Own<VoiceIndicator>().State);
        mina.Voice().CmdSetMute(true);
        _room.Seconds(0.5f);

        // Fifty frames of 20 ms in the two half seconds together. The second half is muted, so a
        // mute must not stop the raw frames either.
        Assert.InRange(levels.Count, 49, 51);
        Assert.All(levels, level => Assert.Equal(VoiceKit.ToneRms, level, 0.01f));
        Assert.Equal(fromMina, mina.Voice().PacketsSent);
        Assert.InRange(jonas.Voice().PacketsSent - fromJonas, 49, 51);
    }

    [Theory]
    [InlineData("none", "No microphone device found")]
    [InlineData("Odd=440@44100!", "Failed to start microphone at an Opus-supported rate: Odd")]
    public void Without_a_usable_microphone_one_is_told_so_once_still_listens_and_can_plug_one_in(string microphones, string told)
    {
        // Only the refused rate is logged as an error. The lack of a device is a plain message,
        // but both are counted below.
        if (microphones != "none") _room.ExpectError(told);
        var mina = _room.EnterSpeaking("Mina", microphones);
        var jonas = _room.EnterSpeaking("Jonas");
        Assert.True(new Ears(_room, mina).HearAnything());
        Assert.Equal(OwnVoiceState.NoMicrophone, mina.Own<VoiceIndicator>().State);
        Assert.Equal(Color.White, Mark(mina, jonas).Color);

        mina.Click(mina.Own<VoiceIndicator>().button!);
        // The press before this has tried again and failed again, and must not repeat the message.
        Assert.Equal(1, _room.CountLogged(told));

        mina.Do(() => Microphones.Simulate("Headset=300"));
        mina.Click(mina.Own<VoiceIndicator>().button!);
        _room.Until(() => Mark(mina, jonas).Color == Green, mostSeconds: 0.3f);
    }

    [Fact]
    public void The_tablets_button_shows_that_there_is_no_microphone_and_finds_one_that_was_plugged_in()
    {
        var mina = _room.Enter("Mina");
        mina.TakeOutTablet();
        var button = mina.Own<VoiceMuteButton>();
        Assert.Equal(("No mic", Theme.WarmAccent), (button.words!.Text, button.sign!.Color));
        mina.Do(() => Microphones.Simulate("Headset=300"));
        mina.Click(button);
        _room.Seconds(0.3f);
        // The press that found the microphone must not also have muted it.
        Assert.Equal(("Mute", Theme.Accent, false), (button.words.Text, button.sign.Color, mina.Voice().IsMuted));
    }

    [Fact]
    public void The_tablets_button_also_mutes_in_a_frame_of_over_a_second()
    {
        var mina = _room.EnterSpeaking();
        mina.TakeOutTablet();
        var button = mina.Own<VoiceMuteButton>();
        // The mouse is fed by hand, so that the release falls into a single step of 1.5 s. Such a
        // long frame must not make the press count as something other than a click.
        mina.Input.FeedMouse(mina.Do(() => ((RectTransform)button.Transform).ScreenPoint!.Value), default);
        mina.Input.FeedMouseButton(0, true);
        _room.Frames();
        mina.Input.FeedMouseButton(0, false);
        mina.World.Step(1.5f);
        _room.Seconds(0.3f);
        Assert.True(mina.Voice().IsMuted);
    }

    /// <summary>
    /// The shares fit the square of volume / 1.4: 0.7 gives 0.25, 1.4 gives 1 and 2 gives about
    /// 2.04. The gate must not change a tone this loud, wherever it stands.
    /// </summary>
    [Theory]
    [InlineData(0f, 1.4f, 0f, OwnVoiceState.TurnedDown)]
    [InlineData(0.7f, 1.4f, 0.25f, OwnVoiceState.Heard)]
    [InlineData(1.4f, 0f, 1f, OwnVoiceState.Heard)]
    [InlineData(2f, 1.4f, 2f, OwnVoiceState.Heard)]
    [InlineData(1.4f, 2f, 1f, OwnVoiceState.Heard)]
    public void The_sliders_of_the_microphone_are_heard_by_the_others_at_once(float volume, float gate, float share, OwnVoiceState shown)
    {
        var mina = _room.EnterSpeaking();
        var ears = new Ears(_room, _room.Enter("Jonas"));
        mina.Do(() => (ClientSessionManager.MicVolume, ClientSessionManager.MicGate) = (volume, gate));
        _room.Seconds(0.5f);
        // The added 0.01 leaves room for rounding where the share is 0 and the range would
        // otherwise be empty but for exact silence.
        Assert.InRange(ears.Listen(1).Left / VoiceKit.ToneRms, 0.85f * share, 1.15f * share + 0.01f);
        Assert.Equal(shown, mina.Own<VoiceIndicator>().State);
    }

    [Fact]
    public void The_noise_gate_keeps_a_quiet_hum_from_the_others_and_lets_a_voice_through()
    {
        var file = Path.GetTempFileName();
        // One second of hum and one of tone. Listening for two seconds therefore takes in both,
        // wherever in the loop it begins.
        float[] humThenWord = [.. VoiceKit.Tone(0.02f, 8000, rate: 8000), .. VoiceKit.Tone(0.3f, 8000, rate: 8000)];
        File.WriteAllBytes(file, WavFile.Write(humThenWord, 1, 8000));
        var mina = _room.EnterSpeaking("Mina", $"Desk={file}");
        File.Delete(file);
        var ears = new Ears(_room, _room.Enter("Jonas"));
        // The hum has an RMS of 0.02 / √2, about 0.014, and must be there before the gate is
        // raised, or its absence afterwards would prove nothing.
        Assert.InRange(ears.Listen(2).Quietest, 0.005f, 1);

        mina.Do(() => ClientSessionManager.MicGate = 2);
        _room.Seconds(2);
        var heard = ears.Listen(2);
        Assert.Equal(0, heard.Quietest);
        // The tone fills half of the time, which divides the RMS over the whole by √2: 0.212
        // becomes about 0.15.
        Assert.Equal(VoiceKit.ToneRms / MathF.Sqrt(2), heard.Left, 0.03f);
    }

    [Fact]
    public void A_microphone_that_is_pulled_out_is_reported_and_speaks_again_when_it_is_back()
    {
        var mina = _room.EnterSpeaking();
        var jonas = _room.EnterSpeaking("Jonas");
        mina.Do(() => Microphones.SimulateUnplugged(true));
        _room.Seconds(1.1f);
        Assert.Equal(OwnVoiceState.NoMicrophone, mina.Own<VoiceIndicator>().State);
        Assert.Equal((false, true), (jonas.VoiceOf(mina).IsSpeaking, mina.VoiceOf(jonas).IsSpeaking));

        mina.Do(() => Microphones.SimulateUnplugged(false));
        // Nobody presses anything here: the voice has to find the returned microphone by itself.
        _room.Until(() => jonas.VoiceOf(mina).IsSpeaking, mostSeconds: 1.3f);
        Assert.Equal(OwnVoiceState.Heard, mina.Own<VoiceIndicator>().State);
    }

    [Fact]
    public void The_microphone_of_the_settings_is_opened_and_another_can_take_over_at_another_rate()
    {
        // The setting is made before Mina enters, since her microphone is opened on entering.
        // Without it the first device, at 8000, could be taken.
        var mina = _room.EnterSpeaking("Mina", "Microphone=440@8000;Headset=300", () => ClientSessionManager.MicrophoneDevice = "Headset");
        var ears = new Ears(_room, _room.Enter("Jonas"));
        // An unknown name must leave the open microphone running. The next switch differs in case
        // from the device, whose own spelling is then kept.
        mina.Voice().SwitchMicrophone("Lost");
        Assert.Equal(48000, mina.Voice().sampleRate);
        mina.Voice().SwitchMicrophone("microphone");
        _room.Seconds(0.5f);
        Assert.Equal((8000, "Microphone"), (mina.Voice().sampleRate, mina.Voice().preferredMicrophone));
        Assert.Equal(VoiceKit.ToneRms, ears.Listen().Left, 0.03f);
    }

    [Theory]
    [InlineData(1)]
    [InlineData(3)]
    public void The_load_test_tone_is_fifty_packets_a_second_without_a_microphone(int framesPerPacket)
    {
        var (mina, jonas) = (_room.Enter(), _room.Enter("Jonas"));
        mina.Voice().framesPerPacket = framesPerPacket;
        NetworkVoiceChat.SetLocalLoadTestSyntheticTransmit(true);
        Assert.Equal(0.08f / MathF.Sqrt(2), new Ears(_room, jonas).Listen(1.5f).Left, 0.01f);
        // Making the ears takes 0.5 s and listening 1.5 s, so 100 packets are due in these 2 s,
        // whatever framesPerPacket says.
        Assert.InRange(mina.Voice().PacketsSent, 99, 101);
    }

    [Fact]
    public void After_a_server_restart_both_hear_each_other_again_and_who_was_muted_is_not_overheard()
    {
        Person[] people = [_room.EnterSpeaking(), _room.EnterSpeaking("Jonas"), _room.EnterSpeaking("Sara")];
        var (mina, jonas, sara) = (people[0], people[1], people[2]);
        sara.Voice().CmdSetMute(true);
        _room.Seconds(0.2f);
        _room.Server.Manager.StopServer();
        // Waits until everybody is out, or the wait for their return could be met by the old
        // connection.
        _room.Until(() => !people.Any(person => person.IsIn));
        _room.Server.Manager.StartServer();
        _room.Until(() => people.All(person => person.IsIn));
        _room.Seconds(1);

        Assert.True(jonas.VoiceOf(mina).IsSpeaking && mina.VoiceOf(jonas).IsSpeaking);
        Assert.True(new Ears(_room, mina).HearAnything());
        // Zero packets show that the mute was back before Sara's new voice could send its first
        // frame.
        Assert.Equal((true, 0), (mina.VoiceOf(sara).IsMuted, sara.Voice().PacketsSent));
    }

    [Fact]
    public void Who_was_muted_is_not_overheard_when_the_line_breaks_again_right_after_the_return()
    {
        var mina = _room.EnterSpeaking();
        mina.Voice().CmdSetMute(true);
        _room.Until(() => mina.Voice().IsMuted);
        // The second loss follows at once, so the mute has to outlast a return that is cut short.
        for (var round = 0; round < 2; round++) mina.LoseLine();
        _room.Seconds(1);
        Assert.Equal((true, 0), (mina.Voice().IsMuted, mina.Voice().PacketsSent));
    }

    [Fact]
    public void Who_was_muted_is_not_overheard_after_the_server_has_changed_the_scene()
    {
        var mina = _room.EnterSpeaking();
        mina.Voice().CmdSetMute(true);
        _room.Until(() => mina.Voice().IsMuted);
        var before = mina.Player;
        _room.Server.Do(() => _room.Server.Manager.ServerChangeScene("Benchmark"));
        // The old player has to be gone first, because Mina may still count as in before the
        // change of scene reaches her.
        _room.Until(() => !before.Exists() && mina.IsIn);
        _room.Seconds(1);
        Assert.Equal((true, 0), (mina.Voice().IsMuted, mina.Voice().PacketsSent));
    }

    /// <summary>
    /// Finds the voice image on the viewer's own copy of the speaker. It is green for a voice that
    /// is heard, red for a muted one and white without a microphone.
    /// </summary>
    private static Image Mark(Person speaker, Person viewer) =>
        speaker.SeenBy(viewer).SceneObject.FindInChildren<CameraFollow>()!.VoiceStatusImage!;
}

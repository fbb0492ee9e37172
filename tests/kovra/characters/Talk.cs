using Kovra.Engine;
using Kovra.Npc;
using Kovra.Npc.GapGpt;
using Kovra.Npc.Realtime;

namespace Kovra.Tests.Characters;

/// <summary>Mina in a room with one of the shipped characters. Her microphone hears a tone unless the test gives her more to say.</summary>
internal sealed class Talk : IDisposable
{
    public const string Guide = "Guide", Host = "Host";

    /// <summary>Letters for a second of speech on its way to the realtime service.</summary>
    public const double Base64PerSecond = 24_000 * 2 * 4 / 3.0;

    /// <param name="prepare">Changes the character before it is switched on.</param>
    public Talk(LocalStandIns service, string template, Action<TalkingCharacter>? prepare = null, string microphones = "Desk=440",
        DeviceKind device = DeviceKind.Desktop, Func<LaunchSettings, LaunchSettings>? settings = null)
    {
        service.Reset();
        Room = new TestRoom(() => Place(template, prepare), settings: usual => usual with { StandIns = service.Address });
        Mina = Room.Enter("Mina", device, settings: usual => (settings?.Invoke(usual) ?? usual) with { Microphones = microphones });
        Ears = new Ears(Room, Mina);
        Character = Mina.Find<TalkingCharacter>();
        Room.Await(() => State != TalkState.Connecting);
    }

    public TestRoom Room { get; }
    public Person Mina { get; }
    public Ears Ears { get; }
    public TalkingCharacter Character { get; }
    public GapGptVoiceNpc Cascade => Mina.Find<GapGptVoiceNpc>();
    public RealtimeNpcTalker Realtime => Mina.Find<RealtimeNpcTalker>();
    public TalkState State => Character.State;
    public bool IsMuteInRoom => Mina.Do(() => NetworkVoiceChat.SuppressNetworkTransmit);

    public void Press(float seconds = 0.6f)
    {
        Mina.Input.FeedKey(Key.V, true);
        Room.Frames();
        Room.Await(() => State != TalkState.Connecting);
        Room.Seconds(seconds);
    }

    public void Release()
    {
        Mina.Input.FeedKey(Key.V, false);
        Room.Frames();
    }

    public void Ask(float seconds = 0.6f)
    {
        Press(seconds);
        Release();
    }

    public void AwaitVoice()
    {
        Room.Await(() => State == TalkState.Speaking);
        Until(() => Ears.HearAnything());
    }

    /// <summary>Until the turn is over and its last status has come. Answers whether anything was heard.</summary>
    public bool Finish()
    {
        var heard = false;
        Until(() =>
        {
            heard |= Ears.HearAnything();
            return State is not (TalkState.Thinking or TalkState.Speaking or TalkState.Connecting);
        });
        Room.Seconds(0.2f);
        return heard;
    }

    public void AssertAnswersNext()
    {
        Assert.False(IsMuteInRoom);
        Ask();
        Assert.True(Finish());
        Assert.Equal(TalkState.Ready, State);
    }

    public void Dispose() => Room.Dispose();

    // Not the room's Await: sound only plays on while game time passes.
    private void Until(Func<bool> condition) => Patience.Until(condition, () => { }, "the character goes on", () => Character.Status);

    private static void Place(string template, Action<TalkingCharacter>? prepare) => World.Current.MakeTogether(() =>
    {
        var place = new System.Numerics.Vector3(-1, 0, 3);
        var thing = Resources.Shipped.Load<Template>(template)!.Instantiate(place, System.Numerics.Quaternion.Identity);
        prepare?.Invoke(thing.Find<TalkingCharacter>()!);
    });
}

/*
 * Plays clients that send numbered, timed poses and speech and measure what comes back from the
 * others. The owner calls Arrive once and then Run over and over; Run receives first, which raises
 * Read, and then calls Speak and Move when they are due. BarePerson sends plain Pose records,
 * while LayeredPerson wraps them in the messages of the network layer and stays silent until its
 * own spawn has come. Both report through Notice, which raises Noticed.
 */
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>One of the crowd: never stands still, and says 50 frames a second if it speaks at all.</summary>
abstract class Person
{
    // As the shipped rooms ask of their players.
    protected const int PosesPerSecond = 30;
    private const int WordsPerSecond = 50;

    // Seconds. Whoever made up for all of a long stall at once would be thrown out for flooding.
    private const double LongestCatchUp = 0.25;

    private readonly ushort _port;
    private readonly bool _speaks;
    private double _nextPose;
    private double _nextWord;
    /// <summary>
    /// Run adds one before use, so the first number is 1; at 30 a second a ushort wraps to 0 after
    /// about 36 minutes.
    /// </summary>
    private ushort _poses;
    private ushort _words;

    /// <summary>
    /// The phase, from 0 to 1, is the share of an interval before the first send, so that a crowd
    /// does not send in step: 0.5 puts the first pose at 16.7 ms and the first word at 10 ms.
    /// </summary>
    protected Person(int port, bool speaks, double phase, Line line)
    {
        Client = BadLine.NewTransport(line);
        (_port, _speaks) = ((ushort)port, speaks);
        (_nextPose, _nextWord) = (phase / PosesPerSecond, phase / WordsPerSecond);
        Client.MessageReceived += Read;
        Client.Disconnected += reason =>
        {
            // A server that is busy with those who came before is asked again, as a real client would.
            if (reason == DisconnectReason.Unreachable) Arrive();
            else if (reason != DisconnectReason.ClosedByUs) Console.Error.WriteLine($"Somebody lost the room: {reason}.");
        };
    }

    /// <summary>
    /// Told of who moved or spoke, the number of that pose or frame, and its delay in milliseconds; NaN for somebody who is too far
    /// away to count.
    /// </summary>
    public event Action<Person, bool, int, ushort, double>? Noticed;

    public ClientTransport Client { get; }

    public void Arrive() => Client.Connect("127.0.0.1", _port);

    /// <summary>
    /// Sends at most one word and one pose a call, so it must be called more often than 50 times a
    /// second to keep pace.
    /// </summary>
    public void Run(double now)
    {
        Client.Receive();
        if (_speaks && now >= _nextWord)
        {
            // A word due at 10.00 but sent at 12.00 sets the next to 11.75 + 0.02 = 11.77, so
            // about 13 frames are made up, one a call, instead of 100.
            _nextWord = Math.Max(_nextWord, now - LongestCatchUp) + 1.0 / WordsPerSecond;
            Speak(++_words);
            Client.Flush();
        }
        if (now < _nextPose) return;
        _nextPose = Math.Max(_nextPose, now - LongestCatchUp) + 1.0 / PosesPerSecond;
        Move(++_poses);
        // Flushed even if Move sent nothing, because messages sent from within Receive, such as
        // those of Enter and Dress, have no flush of their own.
        Client.Flush();
    }

    protected abstract void Move(ushort number);
    protected abstract void Speak(ushort number);
    protected abstract void Read(ReadOnlySpan<byte> message, Channel channel);

    protected void Notice(bool isSpeech, int person, ushort number, double delay) => Noticed?.Invoke(this, isSpeech, person, number, delay);
}

sealed class BarePerson(int number, int port, bool speaks, double phase, Line line) : Person(port, speaks, phase, line)
{
    /// <summary>
    /// Serves both kinds: a pose sends the first 14 bytes, a word all 65. Pose.Write fills only
    /// eight, and the rest stays zero as padding.
    /// </summary>
    private readonly byte[] _message = new byte[Pose.WordSize];

    protected override void Move(ushort pose)
    {
        Pose.Write(_message, number, pose);
        Client.Send(_message.AsSpan(0, Pose.Size), Channel.Unreliable);
    }

    protected override void Speak(ushort word)
    {
        Pose.Write(_message, number, word);
        Client.Send(_message, Channel.Reliable);
    }

    protected override void Read(ReadOnlySpan<byte> message, Channel channel)
    {
        // The room joins many records into one message, and only the channel tells how long each
        // is: 28 unreliable bytes are two poses.
        var size = channel == Channel.Reliable ? Pose.WordSize : Pose.Size;
        for (; message.Length >= size; message = message[size..])
        {
            var (person, number1, delay) = Pose.Read(message);
            // The room sends everything to its sender too, which would count as a delay of nobody
            // else.
            if (person != number) Notice(channel == Channel.Reliable, person, number1, delay);
        }
    }
}

/// <summary>
/// Speaks the language of the whole layer without having a world: hundreds of worlds would measure this machine's memory.
/// Number and time travel in the bytes of the pose, which the server passes on as they are.
/// </summary>
class LayeredPerson(int port, bool speaks, double phase, Line line, (uint Body, uint Voice) components)
    : Person(port, speaks, phase, line)
{
    private static readonly ushort Speech = IdOf<NetworkVoiceChat>(nameof(NetworkVoiceChat.CmdSendVoiceOpus), "System.Byte[]");
    private static readonly ushort Hearing = IdOf<NetworkVoiceChat>(nameof(NetworkVoiceChat.RpcReceiveVoiceOpus), "System.Byte[]");
    private static readonly ushort Speed = IdOf<NetworkBasePlayer>(nameof(NetworkBasePlayer.CmdSetLocomotionSpeed), "System.Single");
    private static readonly ushort Look =
        IdOf<FirstPersonPlayer>(nameof(FirstPersonPlayer.CmdUpdateLookDirection), "System.Single,System.Single");

    private static readonly ushort Avatar = IdOf<NetworkBasePlayer>(nameof(NetworkBasePlayer.CmdSetAvatarIndex), "System.Int32");

    /// <summary>
    /// Shared by all that is sent, so a message must be sent before the next one is begun. Reliable
    /// ones are framed into the packet writer first.
    /// </summary>
    private readonly MessageWriter _message = new();
    private readonly MessageWriter _packet = new();
    private readonly byte[] _words = new byte[Pose.WordSize];
    private int _connection;
    private SpawnMessage _self;

    /// <summary>
    /// The network id stays 0 until ReadMessage has stored this person's own spawn; commands and
    /// poses need the ids in it.
    /// </summary>
    protected bool IsIn => _self.NetworkId != 0;

    protected override void Move(ushort number)
    {
        if (!IsIn) return;
        // The person is left at 0, since receivers tell the sender by the pose id outside these
        // bytes.
        Pose.Write(_words, 0, number);
        SendPose(PackedPose.Read(_words));
        // The worst case: look and speed change with every pose.
        SendLook(number % 30, number % 360);
        SendSpeed(number % 7);
    }

    /// <summary>
    /// Writes a batch of one in the layout that ReadPoses takes apart: kind, fixed number, then id,
    /// byte and pose.
    /// </summary>
    protected void SendPose(PackedPose pose)
    {
        Span<byte> bytes = stackalloc byte[PackedPose.Size];
        pose.Write(bytes);
        _message.Clear();
        _message.WriteUShort(MessageKind.Poses);
        _message.WriteFixedUInt(0);
        _message.WriteUInt(_self.FirstPoseId);
        _message.WriteByte(0);
        _message.WriteRaw(bytes);
        Client.Send(_message.Written, Channel.Unreliable);
    }

    protected void SendLook(float pitch, float yaw)
    {
        BeginCommand(components.Body, Look);
        _message.WriteFloat(pitch);
        _message.WriteFloat(yaw);
        Client.Send(_message.Written, Channel.Unreliable);
    }

    protected void SendSpeed(float speed)
    {
        BeginCommand(components.Body, Speed);
        _message.WriteFloat(speed);
        Client.Send(_message.Written, Channel.Unreliable);
    }

    protected void ChooseAvatar(int id)
    {
        BeginCommand(components.Body, Avatar);
        _message.WriteInt(id);
        Send(_message);
    }

    /// <summary>The server has let this person in.</summary>
    protected virtual void Enter()
    {
        Say(default(ReadyMessage));
        Say(default(AddPlayerMessage));
    }

    /// <summary>
    /// Called once the own spawn is stored, so an override may already send commands.
    /// </summary>
    protected virtual void Dress() { }

    protected virtual void NoticePose(int person, ReadOnlySpan<byte> pose)
    {
        var (_, number, delay) = Pose.Read(pose);
        Notice(false, person, number, delay);
    }

    protected override void Speak(ushort number)
    {
        if (!IsIn) return;
        BeginCommand(components.Voice, Speech);
        Pose.Write(_words, 0, number);
        _message.WriteByteArray(_words.AsSpan());
        Send(_message);
    }

    /// <summary>
    /// An unreliable message is a single batch of poses; a reliable one holds framed blocks, each a
    /// message, read until nothing remains.
    /// </summary>
    protected override void Read(ReadOnlySpan<byte> bytes, Channel channel)
    {
        var rest = new MessageReader(bytes);
        if (channel == Channel.Unreliable) ReadPoses(rest);
        else while (rest.Remaining > 0) ReadMessage(rest.ReadBlock());
    }

    /// <summary>
    /// Hashes nothing by itself but spells the signature that WireId.OfCall expects, so parameters
    /// need full type names, with commas and no spaces between them.
    /// </summary>
    private static ushort IdOf<T>(string call, string parameters) => WireId.OfCall($"System.Void {typeof(T)}::{call}({parameters})");

    private void BeginCommand(uint component, ushort command)
    {
        _message.Clear();
        _message.WriteUShort(MessageKind.Call);
        _message.WriteUInt(_self.NetworkId);
        _message.WriteUInt(component);
        _message.WriteUShort(command);
    }

    private void ReadPoses(MessageReader poses)
    {
        if (poses.ReadUShort() != MessageKind.Poses) return;
        poses.ReadFixedUInt();
        for (var id = 0u; poses.Remaining > 0;)
        {
            // Ids come as steps from the one before: 5, 2, 1 means 5, 7, 8. The byte after each is
            // unused but must be read to reach the pose.
            id += poses.ReadUInt();
            poses.ReadByte();
            NoticePose((int)id, poses.ReadRaw(PackedPose.Size));
        }
    }

    private void ReadMessage(MessageReader message)
    {
        var kind = message.ReadUShort();
        if (kind == Accepted.WireId)
        {
            // Kept because SpawnMessage.Read takes it, so this must have come before a spawn is
            // read.
            _connection = Accepted.Read(ref message).connection;
            Enter();
        }
        else if (kind == MessageKind.Spawn)
        {
            var thing = SpawnMessage.Read(ref message, _connection);
            if (!thing.IsLocalPlayer) return;
            _self = thing;
            Dress();
        }
        else if (kind == MessageKind.Call)
        {
            // Speakers are known by network id, movers by pose id. The two may differ for one
            // person, which is why a listener must keep them apart.
            var person = message.ReadUInt();
            message.ReadUInt();
            if (message.ReadUShort() != Hearing) return;
            var (_, number, delay) = Pose.Read(message.ReadByteSpan());
            Notice(true, (int)person, number, delay);
        }
    }

    /// <summary>
    /// The wire id goes first, as ReadMessage reads it to choose a case.
    /// </summary>
    protected void Say<T>(T message) where T : struct, INetworkMessage<T>
    {
        _message.Clear();
        _message.WriteUShort(T.WireId);
        message.Write(_message);
        Send(_message);
    }

    private void Send(MessageWriter message)
    {
        _packet.Clear();
        Outbox.Frame(_packet, message.Written);
        Client.Send(_packet.Written, Channel.Reliable);
    }
}

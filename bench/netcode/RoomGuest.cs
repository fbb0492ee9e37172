using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>
/// One of the people of a real room: strolls in a circle of their own, looks where they go, and tells it as the player of a
/// desktop does. Of the others, only those near by are asked for their delay. Number and time travel in the turn of the pose,
/// which the server passes on as it is.
/// </summary>
sealed class RoomGuest : LayeredPerson
{
    private const float PeoplePerSquareMetre = 0.2f, CircleMetres = 3, MetresPerSecond = 2, Near = 10;
    private const int PosesPerSpeed = 3, ShippedPeople = 6;

    private readonly Vector3 _middle;
    private readonly float _phase;
    private readonly int _number;
    private Vector3 _place;

    /// <param name="people">Who share the room. It is as crowded with few as with many.</param>
    public RoomGuest(int number, int people, int port, bool speaks, double phase, Line line, (uint Body, uint Voice) components)
        : base(port, speaks, phase, line, components)
    {
        var radius = MathF.Sqrt(people / (PeoplePerSquareMetre * MathF.PI));
        // A sunflower's seeds: evenly spread.
        var fromMiddle = radius * MathF.Sqrt((number + 0.5f) / people);
        _middle = Vector3.Transform(fromMiddle * Vector3.UnitZ, Rotation.FromAngles(0, number * 137.5f, 0));
        _phase = (float)phase * MathF.Tau;
        _number = number;
        Client.Connected += () => Say(new TokenAuthenticator.AuthRequestMessage { token = $"{number}", username = "Guest" });
    }

    protected override void Move(ushort number)
    {
        if (!IsIn) return;
        var angle = _phase + number % 2827 * MetresPerSecond / CircleMetres / PosesPerSecond;
        _place = _middle + CircleMetres * new Vector3(MathF.Cos(angle), 0, MathF.Sin(angle));
        PackedPose.TryPack(new(_place, Quaternion.Identity, Vector3.One), out var pose);
        SendPose(pose with { Rotation = (uint)number << 16 | Now });
        SendLook(pitch: 5 * MathF.Sin(3 * angle), yaw: -float.RadiansToDegrees(angle) % 360);
        if (number % PosesPerSpeed == 0) SendSpeed(MetresPerSecond);
    }

    /// <summary>One of the people that come with the program: nothing is downloaded.</summary>
    protected override void Dress() => ChooseAvatar(1 + _number % ShippedPeople);

    protected override void Enter()
    {
        Say(new NetworkPlatformMessage { platform = CustomRuntimePlatform.WindowsPlayer });
        base.Enter();
    }

    protected override void NoticePose(int person, ReadOnlySpan<byte> bytes)
    {
        var pose = PackedPose.Read(bytes);
        var isNear = Vector3.Distance(pose.Unpack(Vector3.One).Position, _place) <= Near;
        Notice(false, person, (ushort)(pose.Rotation >> 16), isNear ? (ushort)(Now - (ushort)pose.Rotation) / 10.0 : double.NaN);
    }

    // Tenths of a millisecond, the same in every process of a machine.
    private static ushort Now => (ushort)(Stopwatch.GetTimestamp() * 10_000L / Stopwatch.Frequency);
}

using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Lets a ferris wheel stand alike for everybody after a script has changed its speed. Each client's script does so at a moment of its
/// own, a latecomer's long after the others. Where the wheel stands at a new speed is said by whoever first tells the server of it.
/// </summary>
[Requires(typeof(FerrisWheelRotator)), OnlyOne, OpenToPacks]
public sealed partial class SharedWheelTurn : NetworkComponent
{
    /// <summary>Between two words to the server. A script may also change the speed little by little.</summary>
    private const double SecondsToSettle = 0.3;

    private FerrisWheelRotator _wheel = null!;
    private double _agreedSpeed;
    private double _nextWord;

    [Synced] private partial double _speed { get; set; }
    [Synced] private partial double _origin { get; set; }

    [Command(FromAnyone = true)] public partial void CmdTellTurn(double speed, double origin);

    protected override void OnCreated() => _wheel = Find<FerrisWheelRotator>()!;

    protected override void OnStartServer() => Publish(_wheel.Turn);

    protected override void OnStartClient()
    {
        _agreedSpeed = _wheel.Turn.Speed;
        if (_speed == _agreedSpeed) _wheel.Turn.Origin = _origin;
    }

    protected override void Tick()
    {
        var turn = _wheel.Turn;
        if (turn.Speed == _agreedSpeed) return;
        if (IsServer) Publish(turn);
        else if (turn.Speed == _speed) (_agreedSpeed, _wheel.Turn.Origin) = (_speed, _origin);
        else Tell(turn);
    }

    private void Publish(ClockedMotion turn) => (_agreedSpeed, _speed, _origin) = (turn.Speed, turn.Speed, turn.Origin);

    private void Tell(ClockedMotion turn)
    {
        if (Time.Now < _nextWord || !this.CanCommand()) return;
        _nextWord = Time.Now + SecondsToSettle;
        CmdTellTurn(turn.Speed, turn.Origin);
    }

    private void RunCmdTellTurn(double speed, double origin)
    {
        if (speed == _speed || !HandGrip.MayTell(this)) return;
        // Where the server's own wheel turns at this speed, nobody else says how it stands.
        (_speed, _origin) = (speed, speed == _wheel.Turn.Speed ? _wheel.Turn.Origin : origin);
    }
}

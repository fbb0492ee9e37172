using Kovra.Engine;

/// <summary>For what belongs at the height of a player's head, such as eyes and name tag: it sinks when the player sits.</summary>
[Order(1001)]
public sealed class LoweredWhileSeated : Behaviour, IPoolable
{
    private const float SinkSeconds = 0.1f;

    private FirstPersonPlayer? _player;
    private float _standingHeight;
    private float _drop;

    public void OnReturnedToPool() => _drop = 0;

    protected override void OnStarted()
    {
        _player = SceneObject.FindInParents<FirstPersonPlayer>();
        _standingHeight = Transform.LocalPosition.Y;
    }

    // After the name tag, which puts itself back in every frame.
    protected override void LateTick()
    {
        if (_player == null) return;
        var wanted = NetworkSit.Of(_player) != null ? _player.cameraHeight - SittingPose.EyeHeight : 0;
        _drop = Math.Abs(wanted - _drop) < 0.001f ? wanted : Scalars.Lerp(_drop, wanted, Scalars.SmoothingShare(Time.Delta, SinkSeconds));
        var place = Transform.LocalPosition with { Y = _standingHeight - _drop };
        if (place != Transform.LocalPosition) Transform.LocalPosition = place;
    }
}

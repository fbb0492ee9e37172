using System.Numerics;
using Kovra.Engine;

/// <summary>Where a thing stood at first, for the reset of the room. Ask the server's: a latecomer never saw that place.</summary>
[OnlyOne]
public sealed class GrabbableSpawnSnapshot : Behaviour
{
    private Vector3 _spawnPosition;
    private Quaternion _spawnRotation;
    private bool _hasSnapshot;

    public void RecordSnapshot()
    {
        _spawnPosition = Transform.Position;
        _spawnRotation = Transform.WorldRotation;
        _hasSnapshot = true;
    }

    public bool TryGetSpawnTransform(out Vector3 position, out Quaternion rotation)
    {
        position = _spawnPosition;
        rotation = _spawnRotation;
        return _hasSnapshot;
    }

    protected override void OnStarted() => RecordSnapshot();
}

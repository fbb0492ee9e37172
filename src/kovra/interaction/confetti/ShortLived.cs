using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The server takes the object out of the room again, a while after it has spawned it.</summary>
public sealed class ShortLived : NetworkComponent
{
    public float seconds = 5;

    protected override void OnStartServer() => StartRoutine(Expire());

    private IEnumerator<Wait> Expire()
    {
        yield return Wait.Seconds(seconds);
        NetworkServer.Destroy(NetworkObject!);
    }
}

using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Shows the room from its entrance for as long as the user has no player whose eyes could.</summary>
public sealed class ArrivalView : Behaviour
{
    /// <summary>Seconds after which somebody who cannot move yet wants to know why. On a good line the player is there sooner.</summary>
    private const float Patience = 1;

    public Camera? camera;
    public float eyeHeight = 1.6f;

    /// <summary>Says that the room's server is still being asked.</summary>
    public SceneObject? waitingSign;

    private float _waited;

    public static Transform? FindEntrance() => Search.All<StartPosition>().MinBy(start => start.InstanceId)?.Transform;

    protected override void OnStarted()
    {
        if (FindEntrance() is not { } entrance) return;
        Transform.Position = entrance.Position + Vector3.UnitY * eyeHeight;
        Transform.WorldRotation = entrance.WorldRotation;
    }

    protected override void LateTick()
    {
        var isWaiting = NetworkClient.LocalPlayer == null;
        _waited = isWaiting ? _waited + Time.UnscaledDelta : 0;
        camera?.Enabled = isWaiting;
        // Whoever is not being let in is told so by the notice of a lost connection.
        waitingSign?.ActiveSelf = _waited > Patience && NetworkClient.Active;
    }
}

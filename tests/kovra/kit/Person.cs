using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests;

/// <summary>Somebody in a <see cref="TestRoom"/>. What only one subject needs is an extension method in that subject's tests.</summary>
public abstract class Person(TestRoom room, World world, TestLink link) : RoomPeer(room, world)
{
    public const int RightButton = 1;

    public TestLink Link { get; } = link;
    public InputState Input => World.Input;
    public bool IsIn => Do(() => NetworkClient.Connected && NetworkClient.LocalPlayer != null);
    public NetworkBasePlayer Player => SeenBy(this);
    public NetworkBasePlayer OnServer => SeenBy(Room.Server);
    public Vector3 Position => Player.Transform.Position;
    public bool HasCursor => Do(() => Screen.Current is { CursorLocked: false, CursorVisible: true });

    /// <summary>Of the last player that this person had.</summary>
    internal uint NetworkId { get; private set; }

    public NetworkBasePlayer SeenBy(RoomPeer other) =>
        other.Spawned(NetworkId)?.Find<NetworkBasePlayer>() ?? throw new InvalidOperationException("That peer does not see this player.");

    /// <summary>A component on or below the own player.</summary>
    public T Own<T>() where T : class =>
        Player.SceneObject.FindInChildren<T>(alsoInactive: true)
        ?? throw new InvalidOperationException($"This player has no {typeof(T).Name}.");

    /// <summary>Quits the program, and waits until the others know.</summary>
    public void Leave()
    {
        Room.Remove(this);
        Room.Until(() => !Room.Server.Sees(this));
        Room.Seconds(0.2f);
    }

    /// <summary>The process ends without a word. The server finds out by its timeout.</summary>
    public void Kill()
    {
        Link.Set(loss: 1);
        Room.Remove(this);
    }

    /// <summary>For some seconds. Returns when the client is back in the room.</summary>
    /// <param name="meanwhile">Begins at once, before anybody has noticed.</param>
    public void LoseLine(Action? meanwhile = null)
    {
        Link.Set(loss: 1);
        meanwhile?.Invoke();
        Room.Until(() => !IsIn);
        Link.Set();
        Room.Until(() => IsIn);
    }

    /// <summary>Holds the keys, and then waits until the player has come to rest and everybody knows.</summary>
    public void Hold(float seconds, params Key[] keys)
    {
        foreach (var key in keys) Input.FeedKey(key, true);
        Room.Seconds(seconds);
        Input.FeedKey(keys[0], false);
        Room.Seconds(0.6f);
        foreach (var key in keys) Input.FeedKey(key, false);
    }

    public void Tap(Key key) => Hold(0, key);

    /// <summary>On the middle of a widget, on the screen or in the room. On a phone the mouse is a finger.</summary>
    public void Click(Component widget)
    {
        Assert.True(widget.SceneObject.World == World, $"{widget} is somebody else's copy.");
        Click(Do(() => ((RectTransform)widget.Transform).ScreenPoint) ?? throw new InvalidOperationException($"{widget} is not in view."));
    }

    public void Click(Vector2 screenPoint)
    {
        Input.FeedMouse(screenPoint, default);
        foreach (var isDown in (bool[])[false, true, false])
        {
            Input.FeedMouseButton(0, isDown);
            Room.Frames();
        }
    }

    /// <summary>With the right mouse button held, by degrees: down and to the right.</summary>
    public void Turn(float pitch, float yaw)
    {
        Input.FeedMouseButton(RightButton, true);
        Input.FeedMouse(Input.MousePosition, new Vector2(yaw, -pitch) * 5);
        Room.Frames();
        Input.FeedMouseButton(RightButton, false);
        Room.Frames();
    }

    internal override void Step(float seconds)
    {
        base.Step(seconds);
        NetworkId = NetworkClient.LocalPlayer?.NetworkId ?? NetworkId;
    }
}

/// <summary>A person whose kind of player the test knows.</summary>
public sealed class Person<TPlayer>(TestRoom room, World world, TestLink link) : Person(room, world, link)
    where TPlayer : NetworkBasePlayer
{
    public new TPlayer Player => (TPlayer)base.Player;
    public new TPlayer OnServer => (TPlayer)base.OnServer;
    public new TPlayer SeenBy(RoomPeer other) => (TPlayer)base.SeenBy(other);
}

using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests;

/// <summary>
/// The server or one client of a <see cref="TestRoom"/>. Whatever gives a copy also enters this peer's world, so act on it at
/// once: <c>mina.Copy(lamp).CmdSwitch()</c>. A kept copy can always be read, but is acted on inside <see cref="Do(Action)"/>.
/// </summary>
public class RoomPeer(TestRoom room, World world)
{
    private long _allocatedBytes;

    public World World { get; } = world;
    public SimpleNetworkManager Manager => Do(() => SimpleNetworkManager.singleton!);

    protected internal TestRoom Room { get; } = room;

    public void Do(Action action)
    {
        Enter();
        action();
    }

    public T Do<T>(Func<T> question)
    {
        Enter();
        return question();
    }

    /// <summary>The first of its kind in this peer's scenes, or the one on the object of this name.</summary>
    public T Find<T>(string? name = null) where T : Component =>
        Do(() => Search.All<T>(alsoInactive: true)).Find(one => name == null || one.Name == name)
        ?? throw new InvalidOperationException($"This peer has no {typeof(T).Name} {name}.");

    /// <summary>All active ones of a kind in this peer's scenes.</summary>
    public List<T> All<T>() where T : Component => Do(() => Search.All<T>());

    /// <summary>This peer's copy of any component on or below a networked object of another peer.</summary>
    public T Copy<T>(T original) where T : Component
    {
        var source = NetworkObjectOf(original);
        var copy = Spawned(source.NetworkId) ?? throw new InvalidOperationException($"This peer does not see {original}.");
        if (original is NetworkComponent { Number: >= 0 } networked) return (T)(Component)copy.Components[networked.Number];
        return At(original.Transform).Find<T>() ?? throw new InvalidOperationException($"This peer's copy lacks {original}.");

        Transform At(Transform place) => place == source.Transform
            ? copy.Transform
            : At(place.Parent!).FindChild(place.Name) ?? throw new InvalidOperationException($"This peer's copy lacks {place}.");
    }

    public bool Sees(Component thing) => Spawned(NetworkObjectOf(thing).NetworkId) != null;

    /// <summary>Also answers for somebody who has left.</summary>
    public bool Sees(Person person) => Spawned(person.NetworkId) != null;

    /// <summary>Steps the whole room, and counts only what the frames of this peer allocate.</summary>
    public void AssertNoAllocations(int frames = 100) => Allocations.AssertNone(() => Room.Frames(frames), () => _allocatedBytes);

    internal NetworkObject? Spawned(uint networkId) => Do(() => NetworkObject.Find(networkId));

    internal virtual void Step(float seconds)
    {
        var before = GC.GetAllocatedBytesForCurrentThread();
        World.Step(seconds);
        _allocatedBytes += GC.GetAllocatedBytesForCurrentThread() - before;
    }

    private void Enter()
    {
        if (World.IsQuitting) throw new InvalidOperationException("This peer has left the room.");
        World.Enter();
    }

    private static NetworkObject NetworkObjectOf(Component part) =>
        part.SceneObject.FindInParents<NetworkObject>(alsoInactive: true)
        ?? throw new InvalidOperationException($"{part} belongs to no networked object. Use Find.");
}

using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Scripting;

/// <summary>
/// Which objects the scripts of a room may have, and how many more they may make. Theirs is what came with the room's scene
/// and what they made. Of what the server spawned they have the top object only: below a player hang tablet and voice.
/// What the program makes by itself or keeps from scene to scene does not exist for them.
/// </summary>
public sealed class RoomReach(Scene home)
{
    private const int MostMadeObjects = 2000;
    private const int MostDelayedDestructions = 10_000;

    /// <summary>Cameras and canvases: each can take a large picture and the time to draw it.</summary>
    private const int MostMadeViews = 32;

    /// <summary>The engine walks trees by recursion.</summary>
    private const int DeepestTree = 100;

    private readonly HashSet<SceneObject> _made = [];
    private readonly List<Component> _views = [];
    private readonly PriorityQueue<double, double> _destructionsDue = new();

    public World World => home.World;

    public bool Reaches(SceneObject? thing)
    {
        if (!thing.Exists() || !home.IsLoaded) return false;
        var belongs = false;
        for (var place = thing; place != null; place = place.Transform.Parent?.SceneObject)
        {
            if (IsHidden(place)) return false;
            var isOwn = place.CameWithScene && place.Scene == home || _made.Contains(place) || place.Find<KeptByScript>() != null;
            if (!isOwn && place.Find<NetworkObject>() != null) return belongs || place == thing;
            belongs |= isOwn;
        }
        return belongs;
    }

    public bool Reaches(Component? component) => component.Exists() && ScriptAccess.Of(component).IsOpen && Reaches(component.SceneObject);

    /// <summary>The object, or the first above it that scripts may have: a player stands for their hand.</summary>
    public SceneObject? Nearest(SceneObject? thing)
    {
        if (thing.Exists() && NetworkBasePlayer.OfOwnRig(thing) is { } own) return own.SceneObject;
        while (thing.Exists() && !Reaches(thing)) thing = thing.Transform.Parent?.SceneObject;
        return thing.OrNone();
    }

    public SceneObject Create(string name)
    {
        Reserve(1);
        var thing = new SceneObject(name);
        _made.Add(thing);
        return thing;
    }

    public void Add(SceneObject thing, Type kind)
    {
        if (IsView(kind)) ReserveViews(1);
        var component = thing.Add(kind);
        if (IsView(kind)) _views.Add(component);
    }

    /// <summary>The copy has only those components that a script could have added itself.</summary>
    public SceneObject Copy(SceneObject original, Vector3 position, Quaternion rotation)
    {
        RequireWhole(original, "copied");
        var parts = original.FindAllInChildren<Component>(alsoInactive: true);
        Reserve(parts.Count(part => part is Transform));
        ReserveViews(parts.Count(part => IsView(part.GetType())));
        SceneObject copy = null!;
        World.MakeTogether(() =>
        {
            copy = original.Copy(position, rotation);
            foreach (var component in copy.FindAllInChildren<Component>(alsoInactive: true))
            {
                _made.Add(component.SceneObject);
                if (!ScriptAccess.Of(component).CanBeAdded) component.DestroyNow();
                else if (IsView(component.GetType())) _views.Add(component);
            }
        });
        return copy;
    }

    public void Destroy(SceneObject thing, float delay)
    {
        RequireWhole(thing, "destroyed");
        var now = World.Clock.Now;
        while (_destructionsDue.TryPeek(out var due, out _) && due <= now) _destructionsDue.Dequeue();
        if (delay > 0)
        {
            if (_destructionsDue.Count == MostDelayedDestructions)
                throw new InvalidOperationException("too many objects wait to be destroyed");
            _destructionsDue.Enqueue(now + delay, now + delay);
        }
        thing.Destroy(delay);
    }

    /// <summary>Anything can be hidden but the own player: the user's eyes hang below it, and the tablet with the way out.</summary>
    public void SetActive(SceneObject thing, bool active)
    {
        if (!active && NetworkClient.LocalPlayer is { } own && own.Transform.IsBelow(thing.Transform))
            throw new InvalidOperationException("the own player cannot be hidden by a script");
        thing.ActiveSelf = active;
    }

    public void SetParent(SceneObject thing, SceneObject? parent, bool keepWorldPose)
    {
        RequireWhole(thing, "given another parent");
        if (DepthOf(parent?.Transform) + HeightOf(thing.Transform) > DeepestTree)
            throw new InvalidOperationException($"objects cannot be nested more than {DeepestTree} deep");
        thing.Transform.SetParent(parent?.Transform, keepWorldPose);
    }

    public void KeepAcrossScenes(SceneObject thing)
    {
        RequireWhole(thing, "kept");
        thing.KeepAcrossScenes();
        thing.FindOrAdd<KeptByScript>().Watch();
    }

    internal static bool IsPlayer(SceneObject thing) => thing.Find<NetworkBasePlayer>() != null;

    private static bool IsHidden(SceneObject thing)
    {
        for (var i = 0; i < thing.Components.Count; i++)
            if (ScriptAccess.Of(thing.Components[i]).HidesItsObject) return true;
        return false;
    }

    /// <summary>What befalls an object befalls all below it.</summary>
    private static void RequireWhole(SceneObject thing, string done)
    {
        if (IsPlayer(thing) || IsHidden(thing))
            throw new InvalidOperationException($"people and the parts of Kovra itself cannot be {done} by a script");
        for (var i = 0; i < thing.Transform.Children.Count; i++) RequireWhole(thing.Transform.Children[i].SceneObject, done);
    }

    private static int DepthOf(Transform? place) => place == null ? 0 : 1 + DepthOf(place.Parent);

    private static int HeightOf(Transform place) => 1 + place.Children.Select(HeightOf).DefaultIfEmpty().Max();

    private static bool IsView(Type kind) => kind == typeof(Camera) || kind == typeof(Canvas);

    private void ReserveViews(int count)
    {
        _views.RemoveAll(view => view.IsDestroyed);
        if (_views.Count + count > MostMadeViews)
            throw new InvalidOperationException($"scripts cannot make more than {MostMadeViews} cameras and canvases");
    }

    private void Reserve(int count)
    {
        if (!home.IsLoaded) throw new InvalidOperationException("the room is gone");
        if (_made.Count + count > MostMadeObjects) _made.RemoveWhere(thing => thing.IsDestroyed);
        if (_made.Count + count > MostMadeObjects)
            throw new InvalidOperationException($"scripts cannot make more than {MostMadeObjects} objects");
    }
}

using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>Networked objects as lines of text, which are alike on all copies of a room once everything in it rests.</summary>
static class Inventory
{
    /// <summary>
    /// Number, name, how many clients see it (on a client: 1), how many own it, place, then each component with its synced values.
    /// Tabs lie between them. Poses are left out: each copy rounds them.
    /// </summary>
    public static IEnumerable<string> Of(SortedList<uint, NetworkObject> spawned)
    {
        foreach (var (id, thing) in spawned)
        {
            var (seen, owned) = thing.IsServer
                ? (NetworkServer.Connections.Count(thing.IsObservedBy), thing.Owner != null)
                : (1, thing.IsOwned);
            var place = thing.Transform.Position;
            yield return string.Join('\t', (IEnumerable<string>)
            [
                $"{id}", thing.SceneObject.Name, $"{seen}", owned ? "1" : "0", $"{place.X:F2} {place.Y:F2} {place.Z:F2}",
                .. thing.Components.Where(component => component is not NetworkTransform).Select(Describe),
            ]);
        }
    }

    private static string Describe(NetworkComponent component)
    {
        var values = new MessageWriter();
        component.WriteState(values);
        return $"{component.GetType().Name} {Convert.ToHexString(values.Written)}";
    }
}

/*
 * Compares the server's inventory of a room with the inventory that each guest's client reports.
 * FindDifferences reads the server, then the guests, then the server again, and uses the second
 * server reading only to tell which things were moving meanwhile. Read turns a process's answer
 * into Things by id, and Compare checks one guest's copy against the server's. A call is a single
 * snapshot, so SoakBench.Meet repeats it until nothing differs or its patience ends.
 */
using System.Numerics;
using System.Text.Json.Nodes;
using Kovra.Launcher;

namespace Kovra.Bench;

/// <summary>Whether all in a room have the same things, with the same values and at the same places, as its server.</summary>
internal static class Agreement
{
    private const string Question =
        """{"do": "read", "object": "RoomSession", "component": "SimpleNetworkManager", "member": "Inventory"}""";

    /// <summary>
    /// Distance by which a resting thing may be off at a guest: 0.4 passes, 0.6 is reported.
    /// </summary>
    private const float NearEnough = 0.5f;

    /// <summary>What differs, in lines for a person; none if all agree.</summary>
    public static List<string> FindDifferences(Child server, IReadOnlyList<Guest> guests)
    {
        var truth = Read(server);
        var copies = guests.Select(guest => (guest.Name, Things: Read(guest.Process))).ToList();
        var moved = Read(server);
        var differences = new List<string>();
        foreach (var (name, things) in copies)
            foreach (var (id, thing) in things)
            {
                // Any change of place between the two server readings counts, and so does
                // vanishing, as null then differs from a place. Only the check of the place is
                // waived; the values are still compared.
                var isMoving = moved.GetValueOrDefault(id)?.Place != truth.GetValueOrDefault(id)?.Place;
                if (!truth.TryGetValue(id, out var real)) differences.Add($"{name} sees {thing}, which is gone");
                else differences.AddRange(Compare(name, thing, real, isMoving));
            }
        foreach (var (id, real) in truth)
        {
            // Looks from the server's side, which also finds things that a guest lacks altogether;
            // the loop above sees only what guests have.
            var viewers = copies.Where(copy => copy.Things.ContainsKey(id)).Select(copy => copy.Name).ToList();
            if (viewers.Count != real.Seen) differences.Add($"{real} is shown to {real.Seen}, but seen by {string.Join(", ", viewers)}");
            var owners = copies.Count(copy => copy.Things.TryGetValue(id, out var thing) && thing.IsOwned);
            // Nobody may claim a thing that the server calls unowned, and exactly one guest must
            // claim an owned one.
            var due = real.IsOwned ? 1 : 0;
            if (owners != due) differences.Add($"{real} has {due} owners, and {owners} think that they own it");
        }
        return differences;
    }

    /// <summary>
    /// Values are compared as text and by position, up to the end of the shorter list: if the
    /// server has three and the guest two, the third is not looked at.
    /// </summary>
    private static IEnumerable<string> Compare(string viewer, Thing copy, Thing real, bool isMoving)
    {
        if (!isMoving && Vector3.Distance(copy.Place, real.Place) > NearEnough)
            yield return $"{viewer} sees {copy} at {copy.Place}, and it is at {real.Place}";
        // What only one side has added comes last.
        foreach (var (seen, due) in copy.Values.Zip(real.Values))
            if (seen != due) yield return $"{viewer} has {copy} with {seen}, and it is {due}";
    }

    private static Dictionary<uint, Thing> Read(Child process)
    {
        var answer = JsonNode.Parse(process.Ask(Question))!;
        // An answer without a value becomes a failure of that process, with the error it gave.
        var lines = answer["value"]?.AsArray() ?? throw process.Failure($"tells no inventory: {answer["error"]}");
        return lines.Select(line => new Thing(((string)line!).Split('\t'))).ToDictionary(thing => thing.Id);
    }

    /// <summary>A line of the inventory.</summary>
    private sealed class Thing(string[] words)
    {
        /// <summary>
        /// A line is split at tabs into id, name, number of viewers, "1" if owned, place as numbers
        /// with spaces between, and then any number of values. With exactly five words there are no
        /// values; with fewer, parsing throws.
        /// </summary>
        public uint Id { get; } = uint.Parse(words[0]);
        public int Seen { get; } = int.Parse(words[2]);
        public bool IsOwned { get; } = words[3] == "1";
        public Vector3 Place { get; } = Vector3.Create([.. words[4].Split(' ').Select(float.Parse)]);
        public string[] Values { get; } = words[5..];
        public override string ToString() => $"{words[1]} ({Id})";
    }
}

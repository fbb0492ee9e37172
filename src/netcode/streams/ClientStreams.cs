/*
 * Reads stream packets and hands each component's values to Take, which applies them unless newer
 * ones are already in. Read handles rounded values of many components, ReadRest the exact ones of
 * a single component that has come to rest.
 */
namespace Kovra.Netcode;

/// <summary>Takes over the values that change all the time. One that was overtaken on its way is passed over.</summary>
internal sealed class ClientStreams(ClientObjects objects, SessionClock clock)
{
    public void Read(NetworkConnection? _, ref MessageReader reader)
    {
        var at = clock.FromWire(reader.ReadFixedUInt());
        for (var id = 0u; reader.Remaining > 0;)
        {
            // Ids travel as steps: 5, 5 and 9 arrive as 5, 0 and 4.
            id += reader.ReadUInt();
            var number = reader.ReadUInt();
            Take(id, number, at, reader.ReadBlock(), StateForm.Stream);
        }
    }

    public void ReadRest(NetworkConnection? _, ref MessageReader reader)
    {
        var at = clock.FromWire(reader.ReadFixedUInt());
        var (id, number) = (reader.ReadUInt(), reader.ReadUInt());
        Take(id, number, at, new MessageReader(reader.ReadRaw(reader.Remaining)), StateForm.Changes);
    }

    private void Take(uint id, uint number, double at, MessageReader values, StateForm form)
    {
        // The block has been read already, so skipping it leaves the reader at the next entry.
        if (!objects.Spawned.TryGetValue(id, out var thing) || thing.IsServer || number >= thing.Components.Count) return;
        var component = thing.Components[(int)number];
        // Equal times pass; only older values are dropped.
        if (at < component.StreamedAt) return;
        component.StreamedAt = at;
        ClientObjects.ReadState(component, values, form);
    }
}

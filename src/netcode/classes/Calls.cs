/*
 * Carries a call from the component that makes it to the same component on the other side. The
 * sender uses Begin, which checks the call and writes a header, then appends the arguments and
 * hands the writer to Send, which picks the receivers. On arrival RunOnServer or RunOnClient reads
 * the header after its message kind, looks up object, component and rule, and lets the component
 * run the call. The header's fields must be written and read in the same order and widths.
 */
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>The way of a command or call: who may send it, who gets it, and whether it may run where it arrives.</summary>
internal static class Calls
{
    /// <summary>
    /// Null means refused and logged, and there is nothing to send. Otherwise the caller owns the
    /// rented writer until it passes it to Send, with the same target, as the check for a receiver
    /// was made for that one.
    /// </summary>
    public static MessageWriter? Begin(NetworkComponent component, CallRule rule, NetworkConnection? target)
    {
        component.NetworkObject?.RequireOwnWorld();
        if (Refusal(component, rule, target) is { } refusal)
        {
            Log.Warning($"{component}: {rule.Name} was not sent, {refusal}.");
            return null;
        }
        var writer = MessageWriter.Rent();
        writer.WriteUShort(MessageKind.Call);
        writer.WriteUInt(component.NetworkObject!.NetworkId);
        // Refusal has ruled out a missing object and a Number of -1, so the cast cannot wrap.
        writer.WriteUInt((uint)component.Number);
        writer.WriteUShort(rule.Id);
        return writer;
    }

    public static void Send(NetworkComponent component, CallRule rule, MessageWriter writer, NetworkConnection? target)
    {
        // Gives the writer back on every way out, also after an exception; the caller must not
        // touch it again.
        using (writer)
        {
            var thing = component.NetworkObject!;
            var world = thing.SceneObject.World;
            if (rule.Kind == CallKind.Command)
            {
                var client = ClientSession.Of(world);
                if (rule.Channel == Channel.Reliable) client.Poses.SettleBeforeCommand(thing);
                client.Send(writer.Written, rule.Channel);
                return;
            }
            var server = ServerSession.Of(world);
            // Values and jumps wait for the next tick, calls do not; but a call has to find what was set before it.
            if (rule.Channel == Channel.Reliable)
            {
                // Other channels skip this step, so such a call may run before values that were
                // set ahead of it.
                server.Poses.TellJumps(thing);
                server.Objects.SendChanges(thing);
            }
            var outbox = server.Outbox;
            // A named target wins over the owner.
            if (rule.Kind == CallKind.TargetCall) outbox.Send((target ?? thing.Owner)!, writer.Written, rule.Channel);
            else outbox.Send(thing.Observers, writer.Written, rule.Channel, except: rule.ExceptOwner ? thing.Owner : null, rule.Skippable);
        }
    }

    public static void RunOnServer(ServerSession session, NetworkConnection from, ref MessageReader reader)
    {
        var (id, number, call) = (reader.ReadUInt(), reader.ReadUInt(), reader.ReadUShort());
        // After a failed read the three numbers mean nothing and must not be looked up.
        if (reader.Failed) return;
        // It may have been destroyed while the call was under way.
        if (!session.Objects.Spawned.TryGetValue(id, out var thing))
        {
            reader.ReadRaw(reader.Remaining);
            return;
        }
        var component = number < thing.Components.Count ? thing.Components[(int)number] : null;
        // Covers both a component number out of range and a call id that the component lacks.
        // Either one closes the connection, unlike a destroyed object above or a missing right
        // below.
        if (component?.RuleOf(call) is not { } rule) session.CloseForBadData(from, $"a call {call:X4} that {thing} does not know");
        else if (rule.Kind != CallKind.Command)
        {
            Log.Error($"{(rule.Kind == CallKind.ClientCall ? "RPC" : "TargetRPC")} {rule.Name} called on server.");
            session.Close(from, DisconnectReason.BadData);
        }
        else if (thing.Owner != from && (!rule.FromAnyone || !thing.IsObservedBy(from)))
        {
            // The owner always gets past this check; anyone else needs both FromAnyone and the
            // object in view. The arguments are skipped and the connection stays open.
            from.NoteRefusal($"{rule.Name} on an object that is not {(rule.FromAnyone ? "in its view" : "its own")}");
            reader.ReadRaw(reader.Remaining);
        }
        else if (!component.Run(call, ref reader, from)) reader.Fail();
    }

    public static void RunOnClient(ClientSession session, ref MessageReader reader)
    {
        var (id, number, call) = (reader.ReadUInt(), reader.ReadUInt(), reader.ReadUShort());
        // The client has no connection to close over an unknown object or component: it skips the
        // arguments without a word.
        if (!session.Objects.Spawned.TryGetValue(id, out var thing) || number >= thing.Components.Count)
        {
            reader.ReadRaw(reader.Remaining);
            return;
        }
        var component = thing.Components[(int)number];
        if (component.RuleOf(call) is not { } rule) Log.Warning($"The server made a call {call:X4} that {component} does not know.");
        else if (rule.Kind == CallKind.Command) Log.Error($"Command {rule.Name} called on client.");
        else if (!component.Run(call, ref reader, sender: null)) reader.Fail();
    }

    /// <summary>
    /// Null when the call may go, else the end of the sentence that Begin logs. The checks build on
    /// each other: the later ones need the object found by the first.
    /// </summary>
    private static string? Refusal(NetworkComponent component, CallRule rule, NetworkConnection? target)
    {
        if (component.NetworkObject is not { } thing) return "it belongs to no networked object";
        if (component.Number < 0) return "it was added after its object was spawned; put it into the template";
        if (rule.Kind == CallKind.Command)
        {
            if (!thing.IsClient || !ClientSession.Of(thing.SceneObject.World).IsConnected) return "no connected client runs here";
            // The server checks this again on arrival, and there also whether a stranger has the
            // object in view.
            return rule.FromAnyone || thing.IsOwned ? null : "only the owner may command it";
        }
        if (!thing.IsServer) return "no server runs here that has spawned it";
        return rule.Kind == CallKind.TargetCall && (target ?? thing.Owner) == null ? "it has no owner and no connection was named" : null;
    }
}

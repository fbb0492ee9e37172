/*
 * Plays one long session between three operating system processes: a room, which is a pure server
 * or a host, and two clients. Each request runs in one process, and Until then polls another until
 * the effect has arrived there. The steps build on one another, from joining through names,
 * ownership, hiding and a scene change to a lost link and a farewell.
 */
namespace Kovra.Tests.Netcode.Processes;

public sealed class RealProcessesTest
{
    [Theory]
    [InlineData("Serve")]
    [InlineData("Host")]
    public void Two_clients_live_a_whole_life_in_a_room_of_another_process(string role)
    {
        using var room = new PeerProcess();
        using var mina = new PeerProcess();
        using var jonas = new PeerProcess();
        // The room has to run first, because its answer is the port the clients need.
        var port = room.Ask(role);
        mina.Ask("Join", port);
        jonas.Ask("Join", port);
        mina.Until("True in Room", "IsIn");
        jonas.Until("True in Room", "IsIn");

        mina.Ask("Rename", "Mina");
        jonas.Ask("Rename", "Jonas");
        var both = role == "Host" ? " Jonas Mina" : "Jonas Mina"; // The host's own guest has no name.
        foreach (var peer in new[] { room, mina, jonas }) peer.Until(both, "People");
        mina.Ask("Switch");
        jonas.Until("True by Mina", "Light");
        room.Ask("WaveToAll");
        jonas.Until("1", "Waves");

        room.Ask("GiveLampTo", "Jonas");
        // Waits for ownership before the lamp is hidden, since it is the owner who goes on seeing
        // it.
        jonas.Until("True", "HasLamp");
        room.Ask("ShowLamp", "Hidden");
        mina.Until("none", "Light");
        Assert.Equal("True by Mina", jonas.Ask("Light")); // It is in his hands.
        room.Ask("ShowLamp", "Lamp");
        mina.Until("True by Mina", "Light");

        room.Ask("GoTo", "Garden");
        mina.Until("True in Garden", "IsIn");
        jonas.Until("True in Garden", "IsIn");
        // The new scene has a fresh lamp that nobody has switched, so it is off and the name after
        // "by" is empty.
        mina.Until("False by ", "Light");

        mina.Ask("Rename", "Mina");
        // The players are new too and have lost their names. As a host, the room adds a second
        // nameless guest beside Jonas, hence two spaces before Mina instead of one.
        jonas.Until(role == "Host" ? "  Mina" : " Mina", "People");

        // Neither end says farewell: each finds out by the other's silence.
        var withoutMina = role == "Host" ? " " : "";
        mina.Ask("CutLink");
        // Without Mina, two nameless guests at a host join to a single space, and one alone gives
        // an empty answer.
        jonas.Until(withoutMina, "People");
        mina.Until("False", "IsConnected");
        mina.Ask("Return");
        mina.Until("True in Garden", "IsIn");
        mina.Ask("Rename", "Mina");
        // Jonas is still nameless, so Mina's name comes after his empty one and a space.
        foreach (var peer in new[] { room, mina, jonas }) peer.Until(withoutMina + " Mina", "People");

        mina.Ask("Leave");
        jonas.Until(withoutMina, "People");
    }
}

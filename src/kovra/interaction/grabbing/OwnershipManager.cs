using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Gives its object to whoever asks and may grab, also out of another's hands. For a scene to bind to an event.</summary>
[Requires(typeof(HandGrip)), OpenToScripts, OpenToPacks]
public sealed partial class OwnershipManager : NetworkComponent
{
    [Command(FromAnyone = true)] public partial void CmdChangeOwnerx();

    private void RunCmdChangeOwnerx()
    {
        if (!ThingRequests.MayGrab(NetworkObject, Sender)) return;
        // The owner's own hand would open if it lost the object for a moment.
        if (Owner != Sender) NetworkObject!.TakeBack();
        NetworkObject!.GiveTo(Sender!);
        Log.Info($"Conn : {Sender == null}");
    }
}

using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Does what the first room of a run would wait for, in the background, while the user is still in the lobby.</summary>
public static class RoomWarmUp
{
    /// <summary>Every room has it, and it brings the players with their bodies and movements.</summary>
    private const string SessionTemplate = "RoomSession";

    /// <summary>Nobody has to wait for it: a room does by itself what is not done yet.</summary>
    public static Task Begin()
    {
        UsualSurfaces.Rehearse(Screen.Current);
        var shipped = Resources.Shipped;
        return Task.Factory.StartNew(() =>
        {
            shipped.Load<Template>(SessionTemplate)?.Prepare();
            CodeWarmUp.Translate(typeof(NetworkManager).Assembly, typeof(RoomWarmUp).Assembly);
            VoiceOpusCodec.WarmUp();
        }, TaskCreationOptions.LongRunning);
    }
}

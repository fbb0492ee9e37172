/// <summary>What seats and voice need of a player, whatever the device.</summary>
public interface INetworkPlayer
{
    /// <summary>Only the server and the person's own client set it. <see cref="NetworkSit.Of"/> also answers for other people.</summary>
    NetworkSit? networkSit { get; set; }

    NetworkVoiceChat? networkVoiceChat { get; set; }
}

/// <summary>What seats and voice need of a player, whatever the device.</summary>
public interface INetworkPlayer
{
    /// <summary>None while standing.</summary>
    NetworkSit? networkSit { get; set; }

    NetworkVoiceChat? networkVoiceChat { get; set; }
}

using Kovra.Netcode;

/// <summary>The confetti tool of a headset. So far only what the player knows of it: no template carries one yet.</summary>
public sealed partial class Headset_ConfettiHandler : NetworkComponent
{
    [Synced] public partial bool isToolActive { get; private set; }

    public void UpdateToolActiveState(bool active) => isToolActive = active;
}

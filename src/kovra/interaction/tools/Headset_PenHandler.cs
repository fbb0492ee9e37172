using Kovra.Netcode;

/// <summary>The pen of a headset. So far only what the player knows of it: no template carries one yet.</summary>
public sealed class Headset_PenHandler : NetworkComponent;

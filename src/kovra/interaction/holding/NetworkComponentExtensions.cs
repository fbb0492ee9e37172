using Kovra.Netcode;

internal static class NetworkComponentExtensions
{
    /// <summary>Hands also open when the connection ends or the thing is removed. There is nobody to tell then.</summary>
    public static bool CanCommand(this NetworkComponent component) => component.IsClient && NetworkClient.Connected;
}

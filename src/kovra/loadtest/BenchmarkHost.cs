using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Lets the program that opens a benchmark scene be its server and its client at once.</summary>
[Requires(typeof(NetworkManager))]
public sealed class BenchmarkHost : Behaviour
{
    protected override void OnStarted() => Find<NetworkManager>()!.StartHost();
}

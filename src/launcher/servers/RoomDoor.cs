using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Text.Json.Nodes;

namespace Kovra.Launcher;

/// <summary>
/// The port of one venue. The launcher holds it until a packet arrives, then hands it to a room server, and takes it back when
/// that ends. The packet itself is lost, which does no harm: a client repeats its hello until it is answered.
/// </summary>
public sealed class RoomDoor : IDisposable
{
    private const int KnockIntervalMs = 250;
    private const string CountGuests =
        """{"do": "read", "object": "RoomSession", "component": "SimpleNetworkManager", "member": "ConnectionCount"}""";

    private static readonly TimeSpan CountInterval = TimeSpan.FromSeconds(1);

    /// <summary>A server that cannot start would otherwise be started again with every hello.</summary>
    private static readonly TimeSpan PauseAfterFailure = TimeSpan.FromSeconds(3);

    private readonly string _folder;
    private readonly IReadOnlyDictionary<string, string> _settings;
    private readonly Func<TimeSpan> _idleTime;
    private readonly CancellationTokenSource _closing = new();
    private readonly Task _keeping;
    private volatile TaskCompletionSource<Child> _opened = NotOpened();
    private volatile Task? _awaited;
    private bool _hasLog;

    internal RoomDoor(Venue venue, Socket bell, string folder, IReadOnlyDictionary<string, string> settings, Func<TimeSpan> idleTime)
    {
        Venue = venue;
        Port = ((IPEndPoint)bell.LocalEndPoint!).Port;
        _folder = folder;
        _settings = settings;
        _idleTime = idleTime;
        _keeping = Task.Run(() => Keep(bell));
    }

    public Venue Venue { get; }
    public int Port { get; }
    public bool IsOpen => _opened.Task.IsCompletedSuccessfully;

    /// <summary>Of its log and its data folder. With the room in it, because a meeting can move to another.</summary>
    private string Name => $"{Venue.Name}-{Venue.Scene.Split('/')[^1]}";

    /// <summary>Its server, once that listens: knocks if none runs. Throws with the end of its log if it cannot start.</summary>
    public Child Open()
    {
        var opened = _opened.Task;
        _awaited = opened;
        using var knocker = new UdpClient();
        while (!opened.IsCompleted)
        {
            knocker.Send([0], new IPEndPoint(IPAddress.Loopback, Port));
            Task.WaitAny([opened], KnockIntervalMs, _closing.Token);
        }
        return opened.GetAwaiter().GetResult();
    }

    public void Dispose()
    {
        _closing.Cancel();
        _keeping.Wait();
    }

    private static TaskCompletionSource<Child> NotOpened() => new(TaskCreationOptions.RunContinuationsAsynchronously);

    private async Task Keep(Socket? bell)
    {
        while (!_closing.IsCancellationRequested || bell != null)
        {
            try
            {
                using (var held = bell ?? Ports.Hold(Port))
                {
                    bell = null;
                    await held.ReceiveAsync(new byte[ushort.MaxValue], _closing.Token);
                }
                // A thread of its own, since it waits for the server's answers.
                await Task.Factory.StartNew(Serve, TaskCreationOptions.LongRunning);
            }
            catch (OperationCanceledException) { /* The launcher ends. */ }
            // Of whatever kind: without this loop nobody would get into the room any more.
            catch (Exception failure)
            {
                // One that ran and has ended starts again when its guests knock, and whoever waits in Open is told there.
                if (!IsOpen && _awaited != _opened.Task)
                    Console.Error.WriteLine($"The server of {Venue.Name} does not start. {failure.Message}");
                Close().TrySetException(new LaunchException(failure.Message));
                await Task.Delay(PauseAfterFailure, _closing.Token).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            }
        }
    }

    private void Serve()
    {
        var settings = new Dictionary<string, string>(_settings)
        {
            ["KOVRA_ROOM"] = Venue.Scene,
            ["KOVRA_NET_ADDRESS"] = "127.0.0.1",
            ["KOVRA_DATA_FOLDER"] = Path.Combine(_folder, Name),
            ["KOVRA_PILOT"] = "1",
        };
        var command = Programs.Command(Programs.RoomServer, [$"{Port}", $"{Math.Min(Venue.Capacity, ushort.MaxValue)}"], settings);
        using var server = new Child(Name, _folder, command, continuesLog: _hasLog);
        _hasLog = true;
        // A room server listens from its first frame on, and the pilot's first answer comes after that.
        server.Ask("""{"do": "wait", "seconds": 0.05}""");
        _opened.SetResult(server);

        var empty = Stopwatch.StartNew();
        while (!_closing.Token.WaitHandle.WaitOne(CountInterval))
        {
            // A room whose guests cannot be counted stays open.
            if ((int?)JsonNode.Parse(server.Ask(CountGuests))!["value"] != 0) empty.Restart();
            else if (empty.Elapsed >= _idleTime()) break;
        }
        Close();
    }

    private TaskCompletionSource<Child> Close()
    {
        var last = _opened;
        _opened = NotOpened();
        return last;
    }
}

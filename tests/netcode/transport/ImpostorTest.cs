/*
 * Checks that a client gives its secret to nobody but the server it means to reach. The client
 * sends the secret from its Connected handler, so whoever completes the handshake gets it; the
 * list then holds either the server's receipt or the reason for the ending. The tests try a forged
 * cookie, servers with wrong or missing keys, and a relay that swaps the key in the welcome. They
 * work out the client's port from the order in which ports are opened, so that order must stay.
 */
using System.Net;
using System.Security.Cryptography;
using Kovra.Netcode;

namespace Kovra.Tests.Transport;

/// <summary>A client says its secret as soon as it is connected. Who gets it?</summary>
public sealed class ImpostorTest : IDisposable
{
    private readonly TestNetwork _network = new();
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-keys-");
    private readonly ECDsa _key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
    private readonly List<string> _seen = [];

    /// <summary>
    /// The form in which a client is given the key to trust: the public half alone, as Base64.
    /// </summary>
    private string PublicKey => Convert.ToBase64String(_key.ExportSubjectPublicKeyInfo());

    public void Dispose()
    {
        _network.Dispose();
        _key.Dispose();
        _folder.Delete(recursive: true);
    }

    [Theory]
    [InlineData(17)]
    [InlineData(33)]
    public void A_forged_cookie_from_elsewhere_does_not_lure_the_client_away(int length)
    {
        // The server is there but does not receive yet, so the client's hello stays unanswered and
        // the forged cookie comes first.
        _network.Busy = Server();
        var impostor = _network.Open(IPAddress.Parse("127.0.0.9"), 7778);
        Connect();
        _network.Step();
        var forged = new byte[length];
        forged[0] = (byte)PacketKind.Cookie;
        // The network numbers a port from 50,000 plus those opened before it. The server and the
        // impostor came first, so the client has 50,002.
        impostor.Send(new IPEndPoint(IPAddress.Loopback, 50_002).Serialize(), forged);
        _network.Step(0.5);
        _network.Busy = null;
        _network.Step(1);
        Assert.False(impostor.TryReceive(out _));
        Assert.Equal(["the server got the secret"], _seen);
    }

    [Theory]
    [InlineData("right", "right", "the server got the secret")]
    [InlineData("right", "none", "the server got the secret")]
    [InlineData("other", "right", "NotTrusted")]
    [InlineData("none", "right", "NotTrusted")]
    [InlineData("right", "broken", "NotTrusted")]
    public void A_client_with_the_public_key_speaks_only_to_who_has_the_private_one(string serversKey, string clientsKey, string outcome)
    {
        using var other = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        Server(serversKey == "none" ? "" : Write((serversKey == "right" ? _key : other).ExportPkcs8PrivateKeyPem()));
        // An empty key means that the client checks nothing. The broken one has 115 of its 124
        // characters, which is no multiple of four and so no Base64; it must lead to a refusal,
        // not to a client that skips the check.
        Connect(clientsKey switch { "right" => PublicKey, "broken" => PublicKey[..^9], _ => "" });
        _network.Step(1);
        Assert.Equal([outcome], _seen);
    }

    [Fact]
    public void Who_stands_in_the_middle_cannot_put_a_key_of_their_own_under_the_servers_signature()
    {
        // The real server sits one port further on, and the middle takes the port that the client
        // calls.
        _network.Server(keyFile: Write(_key.ExportPkcs8PrivateKeyPem()), port: 7778);
        var middle = _network.Open(null, 7777);
        var server = new IPEndPoint(IPAddress.Loopback, 7778).Serialize();
        var client = new IPEndPoint(IPAddress.Loopback, 50_002).Serialize();
        using var own = new KeyExchange();
        Connect(PublicKey);
        for (var frame = 0; frame < 50; frame++)
        {
            _network.Step();
            while (middle.TryReceive(out var packet))
            {
                // Anything but a hello would mean that the client went on after the changed
                // welcome.
                if (middle.From.Equals(client)) Assert.Equal(PacketKind.Hello, (PacketKind)packet[0]);
                // The server's key follows the kind, the cookie and the four bytes of the id. It
                // is overwritten in place, and the rest of the welcome, signature included, passes
                // on unchanged.
                if (packet[0] == (byte)PacketKind.Welcome) own.Public.CopyTo(packet[(1 + Cookies.Size + 4)..]);
                middle.Send(middle.From.Equals(server) ? client : server, packet);
            }
        }
        Assert.Equal(["NotTrusted"], _seen);
    }

    [Fact]
    public void A_server_does_not_start_without_the_key_that_it_was_told_to_use()
    {
        using var large = ECDsa.Create(ECCurve.NamedCurves.nistP384);
        // An empty file, text that is no key, a public key where a private one is needed, and a
        // private key on another curve.
        foreach (var text in (string[])["", "no key", _key.ExportSubjectPublicKeyInfoPem(), large.ExportPkcs8PrivateKeyPem()])
            Assert.Throws<IOException>(() => _network.Server(keyFile: Write(text)));
        Assert.Throws<IOException>(() => _network.Server(keyFile: Path.Combine(_folder.FullName, "missing.pem")));
    }

    private string Write(string pem)
    {
        // Each call replaces the same file.
        var path = Path.Combine(_folder.FullName, "key.pem");
        File.WriteAllText(path, pem);
        return path;
    }

    private ServerTransport Server(string keyFile = "")
    {
        var server = _network.Server(keyFile: keyFile);
        server.MessageReceived += (_, _, _) => _seen.Add("the server got the secret");
        return server;
    }

    /// <summary>
    /// The handlers are attached before the call to Connect, so that neither event can be missed.
    /// </summary>
    private void Connect(string serverPublicKey = "")
    {
        var client = _network.Client(serverPublicKey);
        client.Connected += () => client.Send("secret"u8, Channel.Reliable);
        client.Disconnected += reason => _seen.Add($"{reason}");
        client.Connect("127.0.0.1", 7777);
    }
}

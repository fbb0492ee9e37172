/*
 * Checks that login, picture download and upload are all refused at a backend address that is not
 * protected, be it for its certificate or for plain http. Both tests hand the address and the
 * expected reason to AssertRefused, which tries the three kinds of request in one world.
 */
using Kovra.API;
using Kovra.Engine;

namespace Kovra.Tests.Api;

/// <summary>That a good certificate is accepted needs a process with its own authority: see SignInTest among the programs.</summary>
public sealed class UnsafeAddressTest
{
    [Fact]
    public void Nothing_is_sent_to_a_backend_whose_certificate_nobody_vouches_for()
    {
        using var authority = new TestAuthority();
        using var certificate = authority.Certify("127.0.0.1");
        using var impostor = new LocalServer((_, reply) => reply.Send(200, """{"token":"forged"}"""), certificate);

        AssertRefused($"https://127.0.0.1:{impostor.Port}", "certificate");
        Assert.Empty(impostor.Requests);
    }

    /// <summary>
    /// The second address merely begins like the loopback address, and in the third localhost is
    /// the user name while the host is example.com.
    /// </summary>
    [Theory]
    [InlineData("http://192.0.2.1:8000")]
    [InlineData("http://127.0.0.1.example.com:8000")]
    [InlineData("http://localhost@example.com")]
    public void Plain_http_is_for_this_machine_alone(string address) => AssertRefused(address, "is not encrypted");

    private static void AssertRefused(string backend, string reason)
    {
        using var world = new TestWorld(usual => usual with { Backend = backend });
        using var heard = new HeardLog();
        world.ExpectError(reason);
        var login = KovraApiManager.Instance.LoginAsync("09123456789", "a password");
        var image = ApiEngineRunner.Instance.LoadSpriteAsync("/media/a.png");
        bool? uploaded = null;
        ApiEngineRunner.Instance.UploadFile("a", [1], "a.png", "image/png", (ok, _) => uploaded = ok);
        world.Until(() => login.IsCompleted && image.IsCompleted && uploaded != null);

        // The login tells its caller only "NoInternet"; the actual reason is looked for in the
        // log.
        Assert.Equal(("NoInternet", (Picture?)null, false), (login.Result.Message, image.Result, uploaded));
        Assert.False(ClientSessionManager.UserExist());
        Assert.Matches($"Image download failed .*{reason}", heard.Text);
    }
}

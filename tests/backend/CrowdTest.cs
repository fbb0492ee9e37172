/*
 * Checks that limits on guessing, signing up and sending codes hit whoever uses them up and leave
 * other people alone. Each test starts its own backend, so tries counted in one test do not
 * shorten the allowance of the next. Two clients bound to different loopback addresses let this
 * one process appear as two callers, while Caller serves where a token matters. A test typically
 * drives a limit until the backend answers 429 and then shows who still gets 200.
 */
using System.Net;
using System.Net.Sockets;

namespace Kovra.Tests;

/// <summary>What others feel of somebody who asks too much.</summary>
public sealed class CrowdTest
{
    /// <summary>
    /// Both clients are shared by the tests and carry no token; what tells them apart for the
    /// backend is the source address of their connections.
    /// </summary>
    private static readonly HttpClient Here = At("127.0.0.1"), Elsewhere = At("127.0.0.2");

    [Theory]
    [InlineData("getMeetingByCode/000000")]
    [InlineData("login")]
    [InlineData("submitSmsVerification")]
    public void Whoever_guesses_has_to_wait_but_being_right_costs_nothing(string secret)
    {
        using var backend = new LocalBackend();
        var mina = SignIn(backend);
        // These 30 right codes are more than the 25 wrong tries allowed at most below, so they
        // would meet the limit themselves if being right were counted.
        for (var i = 0; i < 30; i++) Assert.Equal(200, mina.Get("getMeetingByCode/123456").Status);

        // Get and Post block, so the tries go out one after another and the last entry is the
        // latest answer.
        var answers = Enumerable.Range(0, 30).Select(_ => secret switch
        {
            "login" => mina.Post(secret, ("mobileNumber", "09123456789"), ("password", "a guess")),
            "submitSmsVerification" => mina.Post(secret, ("verificationSmsCode", "a guess")),
            _ => mina.Get(secret),
        }).Select(static answer => answer.Status).ToList();
        Assert.Equal((int)HttpStatusCode.TooManyRequests, answers[^1]);
        // At least 20 of the 30 tries must be judged before the waiting starts, and at least 5
        // must be turned away.
        Assert.InRange(answers.Count(status => status != (int)HttpStatusCode.TooManyRequests), 20, 25);
        Assert.Equal(200, mina.Get("getInfo").Status);
    }

    [Fact]
    public void Wrong_tries_keep_out_neither_the_others_in_the_house_nor_the_owner_who_is_elsewhere()
    {
        using var backend = new LocalBackend();
        // The first 429 ends the loop. After it, another account from the same address and the
        // same account from another address both get in, so the refusal depends on address and
        // account together.
        while (LogIn(backend, Here, "09123456789", "a guess") != HttpStatusCode.TooManyRequests) { }
        Assert.Equal(HttpStatusCode.OK, LogIn(backend, Here, "09120000002", "kovra-demo"));
        Assert.Equal(HttpStatusCode.OK, LogIn(backend, Elsewhere, "09123456789", "kovra-demo"));
    }

    [Fact]
    public void Nobody_signs_up_without_end()
    {
        using var backend = new LocalBackend();
        // Waiting for Result inside Select sends the requests in turn. Every number is different,
        // so the limit has to count by something other than the number, and the missing fields
        // make each request that is let through a 400.
        var answers = Enumerable.Range(0, 150)
            .Select(i => Post(backend, Here, "signup", ("mobileNumber", $"{i}")).Result.StatusCode).ToList();
        Assert.Equal(HttpStatusCode.TooManyRequests, answers[^1]);
        Assert.InRange(answers.Count(status => status == HttpStatusCode.BadRequest), 100, 120);
        Assert.Equal(HttpStatusCode.OK, LogIn(backend, Elsewhere, "09123456789", "kovra-demo"));
    }

    [Fact]
    public void Nobody_has_codes_sent_without_end_also_not_with_several_accounts_for_one_number()
    {
        using var backend = new LocalBackend();
        // Two accounts with the same number but different passwords. The requests alternate
        // between them by i % 2, and the 5 to 7 codes allowed are counted for both together, so a
        // second account gains nothing.
        var both = Array.ConvertAll(["long enough", "long enough, too"], password => SignUp("09310000001", password));
        var answers = Enumerable.Range(0, 100).Select(i => both[i % 2].Get("sendSmsVerification").Status).ToList();
        Assert.Equal((int)HttpStatusCode.TooManyRequests, answers[^1]);
        Assert.InRange(answers.Count(static status => status == (int)HttpStatusCode.OK), 5, 7);
        // Reaching the limit for sending leaves the code that was sent before it usable.
        Assert.Equal(200, both[0].Post("submitSmsVerification", ("verificationSmsCode", "12345")).Status);
        Assert.Equal(200, SignUp("09310000002", "long enough").Get("sendSmsVerification").Status);

        Caller SignUp(string number, string password) => new(backend.Address, (string)new Caller(backend.Address).Post("signup",
            ("mobileNumber", number), ("password", password), ("username", number))["data"]!["token"]!);
    }

    [Fact]
    public void A_crowd_that_signs_up_keeps_nobody_from_signing_in()
    {
        using var backend = new LocalBackend();
        // Nothing waits for the tasks here, so ToList starts all 90 requests at once and leaves
        // them competing inside the backend.
        var crowd = Enumerable.Range(0, 90).Select(i => Post(backend, Here, "signup",
            ("mobileNumber", $"0931{i:0000000}"), ("password", "long enough"), ("username", "crowd"))).ToList();

        // One finished request shows that the backend has begun to work through the crowd; signing
        // in before that could prove nothing.
        Assert.True(SpinWait.SpinUntil(() => crowd.Exists(one => one.IsCompleted), 60_000));
        Assert.Equal(HttpStatusCode.OK, LogIn(backend, Here, "09123456789", "kovra-demo"));
        // At least 45 of the 90 must still be open now. Otherwise the crowd would have been served
        // already and the sign-in would not have had to get past it.
        Assert.InRange(crowd.Count(one => !one.IsCompleted), crowd.Count / 2, crowd.Count);
    }

    [Fact]
    public void A_crowd_at_one_address_keeps_nobody_elsewhere_waiting_and_nobody_at_all_once_it_has_hung_up()
    {
        using var backend = new LocalBackend();
        // One source for the whole crowd, so that a single Cancel hangs up on all its requests.
        using var line = new CancellationTokenSource();
        var crowd = Enumerable.Range(0, 90).Select(i => Here.PostAsync($"{backend.Address}/api/v1/login",
            new FormUrlEncodedContent([new("mobileNumber", $"0931{i:0000000}"), new("password", "a guess")]), line.Token)).ToList();
        Assert.True(SpinWait.SpinUntil(() => crowd.Exists(static one => one.IsCompleted), 60_000));
        Assert.Equal(HttpStatusCode.OK, LogIn(backend, Elsewhere, "09123456789", "kovra-demo"));
        Assert.InRange(crowd.Count(static one => !one.IsCompleted), crowd.Count / 2, crowd.Count);

        line.Cancel();
        var last = Post(backend, Here, "login", ("mobileNumber", "09120000002"), ("password", "kovra-demo"));
        // Counts sign-ins from the other address, made one after another, as a clock that runs at
        // the backend's own speed. At most 90 / 4 = 22 of them may finish before the last caller
        // is served; working through the abandoned requests first would take longer than that.
        var servedBefore = 0;
        for (; !last.IsCompleted; servedBefore++) LogIn(backend, Elsewhere, "09123456789", "kovra-demo");
        Assert.Equal(HttpStatusCode.OK, last.Result.StatusCode);
        Assert.InRange(servedBefore, 0, crowd.Count / 4);
    }

    private static HttpStatusCode LogIn(LocalBackend backend, HttpClient from, string number, string password) =>
        Post(backend, from, "login", ("mobileNumber", number), ("password", password)).Result.StatusCode;

    private static Task<HttpResponseMessage> Post(
        LocalBackend backend, HttpClient from, string endpoint, params (string Name, string Value)[] form) => from.PostAsync(
            $"{backend.Address}/api/v1/{endpoint}",
            new FormUrlEncodedContent(form.Select(field => KeyValuePair.Create(field.Name, field.Value))));

    private static Caller SignIn(LocalBackend backend) => new(backend.Address, (string)new Caller(backend.Address)
        .Post("login", ("mobileNumber", "09123456789"), ("password", "kovra-demo"))["data"]!["token"]!);

    /// <summary>
    /// The callback replaces the handler's own way of connecting because the socket must be bound
    /// to the wanted source address before it connects. Port 0 lets the system choose a free one,
    /// and ownsSocket closes the socket together with the stream.
    /// </summary>
    private static HttpClient At(string address) => new(new SocketsHttpHandler
    {
        ConnectCallback = async (context, ct) =>
        {
            var socket = new Socket(SocketType.Stream, ProtocolType.Tcp);
            socket.Bind(new IPEndPoint(IPAddress.Parse(address), 0));
            await socket.ConnectAsync(context.DnsEndPoint, ct);
            return new NetworkStream(socket, ownsSocket: true);
        },
    });
}

/*
 * Gives the tests a running backend to share, people to act as, and a small blocking HTTP client.
 * SharedBackend signs people up or in through the ordinary endpoints and hands them out as
 * Callers, which hold an address and perhaps a token. Every request of a Caller ends in Send,
 * which reads the whole answer into a Reply. An error status therefore comes back as a value to
 * compare, while a broken connection throws.
 */
using System.Net.Http.Headers;
using System.Net.Http.Json;
using System.Text;
using System.Text.Json.Nodes;

namespace Kovra.Tests;

/// <summary>One backend for all tests that leave each other's people alone.</summary>
public sealed class SharedBackend : IDisposable
{
    private int _guests;

    public LocalBackend Backend { get; } = new();

    /// <summary>
    /// Each read of these properties makes a new Caller, and Mina and Jonas sign in again each
    /// time. Keep one in a variable where the same token should be used throughout.
    /// </summary>
    public Caller Stranger => new(Backend.Address);
    public Caller Mina => SignedIn("09123456789");
    public Caller Jonas => SignedIn("09120000002");

    /// <summary>Somebody new, whose spaces and files no other test sees.</summary>
    public Caller Guest()
    {
        var guest = Newcomer();
        // Both steps are asserted, so a guest whose number is not confirmed fails here and not in
        // some later, unrelated check.
        Assert.Equal(200, guest.Get("sendSmsVerification").Status);
        Assert.Equal(200, guest.Post("submitSmsVerification", ("verificationSmsCode", "12345")).Status);
        return guest;
    }

    /// <summary>The same, before the code is entered.</summary>
    public Caller Newcomer()
    {
        // Seven digits after 0930, so the first guest is 09300000001. Interlocked keeps numbers
        // distinct even if several threads ask at once.
        var number = $"0930{Interlocked.Increment(ref _guests):0000000}";
        var answer = Stranger.Post("signup", ("mobileNumber", number), ("password", "long enough"),
            ("username", number), ("firstName", "Guest"), ("lastName", ""));
        return new Caller(Backend.Address, (string)answer["data"]!["token"]!);
    }

    public void Dispose() => Backend.Dispose();

    private Caller SignedIn(string number) =>
        new(Backend.Address, (string)Stranger.Post("login", ("mobileNumber", number), ("password", "kovra-demo"))["data"]!["token"]!);
}

/// <summary>Somebody who asks the backend, with or without a token.</summary>
public sealed class Caller(string address, string? token = null)
{
    public string? Token => token;

    public Reply Get(string path) => Send(HttpMethod.Get, path);
    public Reply Delete(string path) => Send(HttpMethod.Delete, path);
    public Reply Post(string path, params (string Name, string Value)[] form) =>
        Send(HttpMethod.Post, path, new FormUrlEncodedContent(form.Select(field => KeyValuePair.Create(field.Name, field.Value))));
    public Reply PostJson(string path, object body) => Send(HttpMethod.Post, path, JsonContent.Create(body));
    public Reply PostText(string path, string json) =>
        Send(HttpMethod.Post, path, new StringContent(json, Encoding.UTF8, "application/json"));

    public Reply Upload(string name, byte[] bytes, string fileName, string mimeType)
    {
        var file = new ByteArrayContent(bytes);
        file.Headers.ContentType = new MediaTypeHeaderValue(mimeType);
        return Send(HttpMethod.Post, "uploadUserFile",
            new MultipartFormDataContent { { new StringContent(name), "name" }, { file, "file", fileName } });
    }

    /// <summary>A path without a slash before it is one of the endpoints.</summary>
    private Reply Send(HttpMethod method, string path, HttpContent? content = null)
    {
        // Redirects are not followed, so that tests can see the status and the Location itself.
        using var client = new HttpClient(new HttpClientHandler { AllowAutoRedirect = false });
        // Links from answers are used as they are, "/x" is put after the address, and "getInfo"
        // becomes /api/v1/getInfo.
        var target = path.StartsWith("http") ? path : path.StartsWith('/') ? address + path : $"{address}/api/v1/{path}";
        var request = new HttpRequestMessage(method, target) { Content = content };
        // Lets the backend refuse a request by its head, before the body is sent.
        request.Headers.ExpectContinue = content != null;
        if (token != null) request.Headers.Add("Authorization", $"Token {token}");
        using var answer = client.Send(request);
        return new Reply((int)answer.StatusCode, answer.Content.ReadAsByteArrayAsync().Result, answer.Headers.Location?.ToString());
    }
}

public sealed record Reply(int Status, byte[] Body, string? Location)
{
    /// <summary>
    /// Parses the body anew at each use and throws if it is not JSON; a key that is missing from an
    /// object gives null.
    /// </summary>
    public JsonNode? this[string key] => JsonNode.Parse(Body)![key];
    public string Text => Encoding.UTF8.GetString(Body);
}

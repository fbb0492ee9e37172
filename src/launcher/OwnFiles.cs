using System.Net;
using System.Text.Json.Nodes;

namespace Kovra.Launcher;

/// <summary>
/// Brings files from this machine to everybody who has an account here. By itself, a client adds nothing to anybody's files but photos.
/// </summary>
public static class OwnFiles
{
    public static int Add(string backendAddress, params string[] files)
    {
        using var backend = new HttpClient { BaseAddress = new Uri(backendAddress) };
        var signIn = new FormUrlEncodedContent([new("mobileNumber", DemoPerson.Mina.Number), new("password", DemoPerson.Password)]);
        var token = (string)Post(backend, "login", signIn)["data"]!["token"]!;
        // "run" notes where it was called, and goes to its own folder.
        var folder = Environment.GetEnvironmentVariable("CALLED_FROM") ?? Environment.CurrentDirectory;
        foreach (var file in files.Select(name => Path.GetFullPath(name, folder)))
        {
            if (!File.Exists(file)) throw new LaunchException($"There is no file {file}.");
            Add(backend, token, file);
            Console.WriteLine($"Everybody has {Path.GetFileName(file)} now. On the tablet, open Files and press the round arrow.");
        }
        return 0;
    }

    private static void Add(HttpClient backend, string token, string file)
    {
        using var bytes = File.OpenRead(file);
        var form = new MultipartFormDataContent
        {
            { new StringContent(Path.GetFileName(file)), "name" },
            { new StringContent("true"), "forAll" },
            { new StreamContent(bytes), "file", Path.GetFileName(file) },
        };
        Post(backend, "uploadUserFile", form, token);
    }

    private static JsonNode Post(HttpClient backend, string what, HttpContent form, string? token = null)
    {
        var request = new HttpRequestMessage(HttpMethod.Post, $"/api/v1/{what}") { Content = form };
        // Or the backend closes the line on a film that is too large for it, and nobody reads why.
        request.Headers.ExpectContinue = true;
        if (token != null) request.Headers.Add("Authorization", $"Token {token}");
        using var answer = backend.Send(request);
        if (answer.StatusCode == HttpStatusCode.RequestEntityTooLarge)
            throw new LaunchException("This file is too large. The most is 64 MB.");
        using var text = new StreamReader(answer.Content.ReadAsStream());
        var told = JsonNode.Parse(text.ReadToEnd())!;
        return answer.IsSuccessStatusCode ? told : throw new LaunchException(ReasonIn(told));
    }

    private static string ReasonIn(JsonNode answer)
    {
        var errors = answer["data"]?["errors"]?.AsObject().SelectMany(static field => field.Value!.AsArray()) ?? [];
        return string.Join(' ', errors.Prepend(answer["message"] ?? answer["detail"]));
    }
}

using System.Net.Http.Json;

namespace Kovra.Launcher;

/// <summary>Something for a simulated microphone to say.</summary>
public static class SpokenQuestion
{
    /// <summary>As a WAV file, spoken by the stand-ins in another voice than the characters have.</summary>
    public static void Save(string standIns, string question, string file)
    {
        using var http = new HttpClient { DefaultRequestHeaders = { { "Authorization", "Bearer any" } } };
        var request = new { model = "any", input = question, voice = "echo", response_format = "wav" };
        using var answer = http.PostAsJsonAsync($"{standIns}/v1/audio/speech", request).Result;
        using var wav = File.Create(file);
        answer.EnsureSuccessStatusCode().Content.ReadAsStream().CopyTo(wav);
    }
}

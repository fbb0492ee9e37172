using System.Net.Http.Json;
using System.Net.NetworkInformation;
using System.Text.Json.Nodes;

namespace Kovra.Tests;

/// <summary>The stand-ins for outside services: gateway, realtime speech service and vector database.</summary>
public class LocalStandIns : LocalService
{
    /// <summary>They really hear and speak.</summary>
    public LocalStandIns() : this([]) { }

    // So that every open connection is one of the program's.
    protected LocalStandIns(string[] arguments) : base("Kovra.StandIns", arguments) => Control.DefaultRequestHeaders.ConnectionClose = true;

    /// <summary>Paths of requests and types of events, in the order of their arrival.</summary>
    public List<(string What, JsonNode? Body)> Requests =>
        [.. Control.GetFromJsonAsync<JsonArray>("requests").Result!.Select(entry => ((string)entry!["what"]!, entry["body"]))];

    public int OpenConnections => IPGlobalProperties.GetIPGlobalProperties().GetActiveTcpConnections()
        .Count(open => open.RemoteEndPoint.Port == new Uri(Address).Port && open.State == TcpState.Established);

    public List<JsonNode> Bodies(string what) => [.. Requests.Where(request => request.What == what).Select(request => request.Body!)];

    /// <summary>Forgets troubles and requests.</summary>
    public void Reset()
    {
        Control.DeleteAsync("trouble").Result.EnsureSuccessStatusCode();
        Control.DeleteAsync("requests").Result.EnsureSuccessStatusCode();
    }

    /// <summary>In another voice than the characters have: 16 bits at 24 kHz, as "pcm" or "wav".</summary>
    public byte[] Speak(string input, string format)
    {
        using var request = new HttpRequestMessage(HttpMethod.Post, "/v1/audio/speech");
        request.Headers.Add("Authorization", "Bearer any");
        request.Content = JsonContent.Create(new { model = "any", input, voice = "echo", response_format = format });
        return Control.SendAsync(request).Result.EnsureSuccessStatusCode().Content.ReadAsByteArrayAsync().Result;
    }
}

/// <summary>They hear a script and speak in tones, which is quick and always the same.</summary>
public sealed class ScriptedStandIns() : LocalStandIns(["--scripted"]);

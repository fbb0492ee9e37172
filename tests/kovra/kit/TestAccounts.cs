using System.Collections.Concurrent;
using System.Text.Json;

namespace Kovra.Tests;

/// <summary>Answers the two questions that a room server asks the backend about a token, so that no backend has to start.</summary>
internal sealed class TestAccounts : IDisposable
{
    private readonly ConcurrentDictionary<string, object> _users = [];
    private readonly LocalServer _server;

    public TestAccounts() => _server = new LocalServer(Answer);

    public string Address => _server.Address;

    public static List<string> RolesOf(bool admin) => admin ? ["Enterprise Admin"] : [];

    /// <summary>Gives the token of a new account.</summary>
    public string Add(string name, List<string> roles)
    {
        var token = $"test-token-{_users.Count}";
        _users[$"Token {token}"] = new { id = _users.Count + 1, firstName = name, roles };
        return token;
    }

    public void Dispose() => _server.Dispose();

    private Task Answer(LocalServer.Request request, LocalServer.Reply reply)
    {
        if (!_users.TryGetValue(request.Headers.GetValueOrDefault("Authorization", ""), out var user)) return reply.Send(401, "");
        return request.Path switch
        {
            "/api/v1/validateToken" => reply.Send(200, """{"status":200,"valid":true}"""),
            "/api/v1/getInfo" => reply.Send(200, JsonSerializer.Serialize(new { status = 200, data = new { user } })),
            _ => reply.Send(404, ""),
        };
    }
}

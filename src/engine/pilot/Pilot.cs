using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.Json.Serialization;

namespace Kovra.Engine;

/// <summary>
/// Lets another program use this one as a person would: it reads commands as JSON lines, one after the other, and
/// answers each with a line when it is done. docs/pilot.md lists them. It exists only where KOVRA_PILOT asks for it.
/// </summary>
/// <remarks>
/// A command is a function on the main loop that may wait for frames. To add one, call <see cref="Add{T}"/> with a
/// record of its arguments; a thrown <see cref="PilotException"/> is the answer when it cannot be done.
/// </remarks>
public sealed class Pilot
{
    internal static readonly JsonSerializerOptions Json = new(StoredJson.Options)
    {
        PropertyNameCaseInsensitive = true,
        PropertyNamingPolicy = JsonNamingPolicy.CamelCase,
        DefaultIgnoreCondition = JsonIgnoreCondition.WhenWritingNull,
        Converters = { new JsonStringEnumConverter() },
    };

    private readonly Dictionary<string, Command> _commands = new(StringComparer.OrdinalIgnoreCase);
    private readonly TextReader _input;
    private readonly TextWriter _output;

    private sealed record Command(Type Arguments, Func<object, Task<object?>> Run);

    private sealed record Answer(JsonNode? Id, bool Ok, object? Value, string? Error);

    public Pilot(World world, TextReader input, TextWriter output)
    {
        World = world;
        _input = input;
        _output = output;
        Add("quit", (Nothing _) =>
        {
            world.MainLoop.Quit();
            return Task.FromResult<object?>(null);
        });
        PilotHands.AddTo(this);
        PilotHeadset.AddTo(this);
        PilotEyes.AddTo(this);
    }

    public World World { get; }
    public IEnumerable<string> Commands => _commands.Keys;

    /// <summary>The arguments of a command that needs none.</summary>
    public sealed record Nothing;

    public void Add<T>(string name, Func<T, Task<object?>> run) where T : notnull =>
        _commands.Add(name, new Command(typeof(T), arguments => run((T)arguments)));

    /// <summary>Comes back in a later frame. What was fed to the input is seen by ticks after one frame, and done after two.</summary>
    public static async Task Frames(int count)
    {
        for (var i = 0; i < count; i++) await Task.Yield();
    }

    /// <summary>Lets game time pass, or real time while the game stands still.</summary>
    public async Task Seconds(float seconds)
    {
        var clock = World.Clock;
        for (var passed = 0f; passed < seconds; passed += clock.Scale == 0 ? clock.UnscaledDelta : clock.Delta) await Frames(1);
    }

    /// <summary>Works until the input ends; then the program does too, so that nobody leaves one behind.</summary>
    public async Task Serve()
    {
        while (await Task.Run(_input.ReadLine) is { } line)
        {
            if (string.IsNullOrWhiteSpace(line)) continue;
            var answer = await Obey(line);
            await _output.WriteLineAsync(JsonSerializer.Serialize(answer, Json));
            await _output.FlushAsync();
        }
        World.MainLoop.Quit();
    }

    private async Task<Answer> Obey(string line)
    {
        JsonNode? id = null;
        try
        {
            var words = JsonNode.Parse(line) as JsonObject
                ?? throw new PilotException("""A command is a JSON object such as {"do": "quit"}.""");
            words.Remove("id", out id);
            words.Remove("do", out var name);
            return new Answer(id, true, await Obey(name?.ToString() ?? "", words), null);
        }
        catch (Exception failure) when (failure is PilotException or JsonException)
        {
            return new Answer(id, false, null, failure.Message);
        }
        catch (Exception failure)
        {
            Log.Error($"The pilot failed at {line}. {failure}");
            return new Answer(id, false, null, failure.Message);
        }
    }

    private Task<object?> Obey(string name, JsonObject words)
    {
        if (!_commands.TryGetValue(name, out var command))
            throw new PilotException($"There is no command \"{name}\".{NearestName.Hint(name, Commands)}");
        var known = command.Arguments.GetProperties().Select(argument => JsonNamingPolicy.CamelCase.ConvertName(argument.Name)).ToArray();
        foreach (var (word, _) in words)
            if (!known.Contains(word, StringComparer.OrdinalIgnoreCase))
                throw new PilotException($"{name} knows no \"{word}\".{NearestName.Hint(word, known)}");
        return command.Run(words.Deserialize(command.Arguments, Json)!);
    }
}

/// <summary>Why a command could not be done, in words for whoever sent it.</summary>
public sealed class PilotException(string message) : Exception(message);

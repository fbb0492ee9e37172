/*
 * Turns the command line into an immutable record. TryRead starts from the defaults of the
 * properties and replaces the record with a changed copy for each option, so a later option wins
 * over an earlier one of the same name. It stops at the first argument that it cannot use, and
 * checks the rule that ties two options together only at the end, so their order does not matter.
 */
using System.Collections.Immutable;
using System.Diagnostics.CodeAnalysis;
using Kovra.Services;

namespace Kovra.Backend;

/// <summary>How this backend was asked to run, from its arguments.</summary>
public sealed record Settings
{
    /// <summary>
    /// Kept by hand beside TryRead, which appends it to the message about a bad argument. An option
    /// added there needs its lines here.
    /// </summary>
    public const string Usage = """
        Usage: Kovra.Backend [--port NUMBER] [--data FOLDER] [--content ADDRESS] [--room NAME=PORT]... [--try NAME]
                             [--certificate FILE] [--host NAME] [--demo] [--offer VERSION] [--signer NAME]
                             [--end-with-input] [--ask-for-ports]
          --port            where it listens on this machine; 0 takes a free port. Without it, 8000.
          --data            where it keeps its database and what people upload. Without it, a folder of the user's own.
          --content         the service that people, rooms and sample files are loaded from. Without it, http://127.0.0.1:8100.
          --room            sends all spaces and meetings of a room to one port, as in Atrium=7000: for a server started by hand.
          --try             a room that is being made; it takes the place of the Atrium.
          --certificate     a PKCS#12 file without a password; speaks https with it in place of http.
          --host            the name or address by which other machines reach this one, room servers included; without it, they cannot.
          --demo            keeps the demo people also with --host: whoever knows their password gets in.
          --offer           the version that phones and headsets are told to update to. Without it, the one that they have.
          --signer          who has signed that package. With any other than kovra-demo they refuse it.
          --end-with-input  ends when its standard input does, so that it never outlives whoever started it.
          --ask-for-ports   asks on standard output for the port of each space and meeting, and reads it from standard input.
        """;

    public int Port { get; init; } = 8000;
    /// <summary>
    /// DoNotVerify gives the path even if the user's folder does not exist yet; the service creates
    /// what is missing when it starts.
    /// </summary>
    public string DataFolder { get; init; } = Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData, Environment.SpecialFolderOption.DoNotVerify),
        "Kovra", "backend");
    /// <summary>
    /// TryRead cuts slashes off the end of a given address, so a path that begins with one can be
    /// appended.
    /// </summary>
    public string ContentAddress { get; init; } = "http://127.0.0.1:8100";
    public Package Package { get; init; } = Package.Usual;
    public string? CertificateFile { get; init; }
    /// <summary>
    /// Null means that only this machine reaches the backend. The demo people and the control
    /// endpoints depend on that as well, and a name here demands a certificate.
    /// </summary>
    public string? Host { get; init; }

    /// <summary>Everybody knows their password, so they are not for a machine that others reach.</summary>
    public bool HasDemoPeople => Host == null || KeepsDemoPeople;

    /// <summary>
    /// Makes a difference only together with Host, since without one the demo people are there
    /// anyway.
    /// </summary>
    public bool KeepsDemoPeople { get; init; }
    public bool EndWithInput { get; init; }
    public bool AsksForPorts { get; init; }
    /// <summary>
    /// The keys are room names as the catalogue spells them, not as they were typed, so look them
    /// up by the name of the template.
    /// </summary>
    public ImmutableDictionary<string, ushort> RoomPorts { get; init; } = [];
    public string? RoomOnTrial { get; init; }

    /// <summary>
    /// Only the first template of the catalogue gives way to the room on trial. With --try Garden
    /// its scene becomes rooms/garden, while the other templates keep theirs.
    /// </summary>
    public string SceneOf(Template room) =>
        RoomOnTrial != null && room == Catalogue.Templates[0] ? $"rooms/{RoomOnTrial.ToLowerInvariant()}" : room.Scene;

    /// <summary>
    /// When it returns false, trouble says why, and settings holds only what was read up to then,
    /// so it is not to be used.
    /// </summary>
    public static bool TryRead(string[] arguments, out Settings settings, [NotNullWhen(false)] out string? trouble)
    {
        settings = new Settings();
        var rest = new Queue<string>(arguments);
        while (rest.TryDequeue(out var name))
        {
            // Options without a value are tried first, so that they do not swallow the argument
            // after them.
            var marked = name switch
            {
                "--end-with-input" => settings with { EndWithInput = true },
                "--ask-for-ports" => settings with { AsksForPorts = true },
                "--demo" => settings with { KeepsDemoPeople = true },
                _ => null,
            };
            if (marked != null)
            {
                settings = marked;
                continue;
            }
            // For the last argument value becomes null. The patterns below refuse that, so an
            // option whose value is missing is reported like an unknown one.
            rest.TryDequeue(out var value);
            // For example, --room atrium=7000 splits into two parts, finds the Atrium in any
            // letter case and stores 7000 under its catalogue name. An unknown room, a second
            // equals sign or a number above 65535 matches no case and gives null. Naming a room
            // again replaces its port.
            var next = (name, value) switch
            {
                ("--port", _) when ushort.TryParse(value, out var port) => settings with { Port = port },
                ("--data", not null) => settings with { DataFolder = Path.GetFullPath(value) },
                ("--content", not null) => settings with { ContentAddress = value.TrimEnd('/') },
                ("--room", _) when value?.Split('=') is [var room, var number] && ushort.TryParse(number, out var port)
                    && Array.Find(Catalogue.Templates, one => one.Name.Equals(room, StringComparison.OrdinalIgnoreCase)) is { } known =>
                    settings with { RoomPorts = settings.RoomPorts.SetItem(known.Name, port) },
                ("--try", not null) => settings with { RoomOnTrial = value },
                ("--certificate", not null) => settings with { CertificateFile = value },
                ("--host", not null) when Uri.CheckHostName(value) != UriHostNameType.Unknown => settings with { Host = value },
                ("--offer", not null) => settings with { Package = settings.Package with { Version = value } },
                ("--signer", not null) => settings with { Package = settings.Package with { Signer = value } },
                _ => null,
            };
            if (next == null)
            {
                trouble = $"\"{name} {value}\" makes no sense here.\n{Usage}";
                return false;
            }
            settings = next;
        }
        // Checked after the loop, because --certificate may follow --host.
        trouble = settings is { Host: not null, CertificateFile: null } ? LocalHost.NeedsCertificate : null;
        return trouble == null;
    }
}

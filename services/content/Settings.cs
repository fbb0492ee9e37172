/*
 * Turns the arguments into an immutable record and stops at the first that makes no sense. TryRead
 * takes them from a queue, and each option puts a changed copy in place of the record, so the last
 * of a repeated option counts. What depends on several options, or on the disk, is checked after
 * the loop.
 */
using System.Diagnostics.CodeAnalysis;
using Kovra.Services;

namespace Kovra.ContentService;

/// <summary>How this service was asked to run, from its arguments.</summary>
public sealed record Settings
{
    public const string Usage = """
        Usage: Kovra.ContentService [--port NUMBER] [--folder FOLDER] [--certificate FILE | --untrusted] [--host NAME]
                                    [--end-with-input]
          --port            where it listens on this machine; 0 takes a free port. Without it, 8100.
          --folder          what it offers. Without it, what "./run content" made.
          --certificate     a PKCS#12 file without a password; speaks https with it in place of http.
          --untrusted       speaks https with a certificate that nobody trusts.
          --host            the name or address by which other machines reach it; without it, they cannot.
          --end-with-input  ends when its standard input does, so that it never outlives whoever started it.
        """;

    public int Port { get; init; } = 8100;
    public string Folder { get; init; } = "";
    /// <summary>
    /// Null leaves the service with http, unless Untrusted is set.
    /// </summary>
    public string? CertificateFile { get; init; }
    public bool Untrusted { get; init; }
    public string? Host { get; init; }
    public bool EndWithInput { get; init; }

    public static bool TryRead(string[] arguments, out Settings settings, [NotNullWhen(false)] out string? trouble)
    {
        settings = new Settings();
        var rest = new Queue<string>(arguments);
        while (rest.TryDequeue(out var name))
        {
            // These take no value. They are handled before the next argument is taken, or
            // "--untrusted --port 0" would lose its "--port".
            if (name is "--end-with-input" or "--untrusted")
            {
                settings = name == "--untrusted" ? settings with { Untrusted = true } : settings with { EndWithInput = true };
                continue;
            }
            rest.TryDequeue(out var value);
            // A missing value is null here and fits no case, just like an unknown name. Parsing as
            // ushort keeps a port within 0 to 65535, so "70000" is refused too. The folder is made
            // absolute because the file provider takes no relative one.
            var next = (name, value) switch
            {
                ("--port", _) when ushort.TryParse(value, out var port) => settings with { Port = port },
                ("--folder", not null) => settings with { Folder = Path.GetFullPath(value) },
                ("--certificate", not null) => settings with { CertificateFile = value },
                ("--host", not null) when Uri.CheckHostName(value) != UriHostNameType.Unknown => settings with { Host = value },
                _ => null,
            };
            if (next == null)
            {
                trouble = $"\"{name} {value}\" makes no sense here.\n{Usage}";
                return false;
            }
            settings = next;
        }
        // Checked after the loop, so that --host and --certificate may come in either order.
        // --untrusted does not count as a certificate here.
        if (settings is { Host: not null, CertificateFile: null })
        {
            trouble = LocalHost.NeedsCertificate;
            return false;
        }
        if (settings.Folder == "") settings = settings with { Folder = FindBuiltContent() };
        trouble = Directory.Exists(settings.Folder) ? null : $"There is no folder \"{settings.Folder}\". \"./run content\" makes it.";
        return trouble == null;
    }

    /// <summary>
    /// Climbs from the program's own folder to the root, so the result does not depend on where the
    /// command was typed: for a program in /a/b it tries /a/b, /a and /. If none has the content,
    /// the bare relative path comes back, for TryRead to check and to name in its message.
    /// </summary>
    private static string FindBuiltContent()
    {
        var path = Path.Combine(".build", "content", "served");
        for (var folder = AppContext.BaseDirectory; folder != null; folder = Path.GetDirectoryName(folder))
            if (Directory.Exists(Path.Combine(folder, path))) return Path.Combine(folder, path);
        return path;
    }
}

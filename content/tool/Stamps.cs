using System.Security.Cryptography;
using System.Text;

namespace Kovra.ContentTool;

/// <summary>Remembers what each result was made from, so that nothing is made twice.</summary>
internal sealed class Stamps(string file)
{
    private readonly Dictionary<string, string> _known = File.Exists(file)
        ? File.ReadLines(file).Select(line => line.Split('\t')).Where(parts => parts.Length == 2)
            .ToDictionary(parts => parts[0], parts => parts[1])
        : [];

    public string[] Results => [.. _known.Keys];

    public bool IsCurrent(string result, string stamp)
    {
        lock (_known) return _known.TryGetValue(result, out var known) && known == stamp;
    }

    /// <summary>Before a result is touched: work that is broken off must not pass for the one before it.</summary>
    public void Forget(string result) => Change(() => _known.Remove(result));

    /// <summary>Kept at once: what was made stays made, also when a later step fails.</summary>
    public void Keep(string result, string stamp) => Change(() => _known[result] = stamp);

    /// <summary>Changes with any name, size or time of the files in these folders.</summary>
    public static string Of(params IEnumerable<string> folders)
    {
        var list = new StringBuilder();
        foreach (var folder in folders)
        {
            if (!Directory.Exists(folder)) continue;
            foreach (var entry in new DirectoryInfo(folder).EnumerateFiles("*", SearchOption.AllDirectories)
                .OrderBy(entry => entry.FullName, StringComparer.Ordinal))
                list.Append($"{entry.FullName}|{entry.Length}|{entry.LastWriteTimeUtc.Ticks}\n");
        }
        return Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(list.ToString())));
    }

    private void Change(Action change)
    {
        lock (_known)
        {
            change();
            File.WriteAllLines(file, _known.Select(pair => $"{pair.Key}\t{pair.Value}"));
        }
    }
}

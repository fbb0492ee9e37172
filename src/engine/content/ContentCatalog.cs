using System.Text.Json;
using System.Text.RegularExpressions;

namespace Kovra.Engine;

/// <summary>
/// What a content service offers, from its "catalog.json": addresses such as "rooms/atrium", and the bundles that hold
/// what they name. The text comes from outside: one that does not fit together is refused as a whole.
/// </summary>
public sealed partial class ContentCatalog
{
    private const int KnownFormat = 1;
    private static readonly JsonSerializerOptions Strict = new(JsonSerializerDefaults.Web)
    {
        RespectNullableAnnotations = true,
        RespectRequiredConstructorParameters = true,
    };

    private readonly Dictionary<string, List<Entry>> _entriesByKey = [];
    private readonly Dictionary<string, Bundle> _bundles;

    internal sealed record Bundle(string Name, string File, long Bytes, string Checksum)
    {
        public Uri? Address { get; init; }

        /// <summary>It lies on this machine, beside the catalog of a room server, and is opened there.</summary>
        public bool IsHere => Address!.IsFile;
    }

    /// <param name="File">Its name among the files of the bundles, as resources are called.</param>
    internal sealed record Entry(string Address, string Kind, string File, string[] Labels, string[] Bundles);

    private sealed record Document(int Format, Bundle[] Bundles, Entry[] Entries);

    private ContentCatalog(Uri address, string text, Document document)
    {
        (Address, Id, Text) = (address, address.ToString(), text);
        _bundles = document.Bundles.ToDictionary(
            bundle => bundle.Name, bundle => bundle with { Address = new Uri(address, Uri.EscapeDataString(bundle.File)) });
        foreach (var entry in document.Entries)
            foreach (var key in entry.Labels.Prepend(entry.Address))
            {
                if (!_entriesByKey.TryGetValue(key, out var entries)) _entriesByKey[key] = entries = [];
                entries.Add(entry);
            }
    }

    /// <summary>The address that it came from: on the web, or a file of this machine.</summary>
    public string Id { get; }

    internal Uri Address { get; }

    /// <summary>All addresses and labels.</summary>
    public IReadOnlyCollection<string> Keys => _entriesByKey.Keys;

    /// <summary>What an address or label names, and after it the bundles that this needs; empty when the key is unknown here.</summary>
    public IReadOnlyList<ContentLocation> Locate(string key)
    {
        var entries = EntriesOf(key);
        var bundles = entries.SelectMany(entry => entry.Bundles).Distinct().Select(name => _bundles[name]);
        var files = entries.Select(entry => new ContentLocation(entry.File, entry.Kind));
        return [.. files, .. bundles.Select(bundle => new ContentLocation(bundle))];
    }

    internal string Text { get; }

    internal bool Has(string key) => _entriesByKey.ContainsKey(key);

    internal IReadOnlyList<Entry> EntriesOf(string key) => _entriesByKey.TryGetValue(key, out var entries) ? entries : [];

    /// <summary>Fails with a sentence on what is wrong.</summary>
    internal static ContentCatalog Read(Uri address, string text)
    {
        Document document;
        try { document = JsonSerializer.Deserialize<Document>(text, Strict) ?? throw new JsonException("It is empty."); }
        catch (JsonException failure) { throw new InvalidDataException($"This is no catalog: {failure.Message}", failure); }
        Check(document);
        return new ContentCatalog(address, text, document);
    }

    private static void Check(Document document)
    {
        Demand(document.Format == KnownFormat, $"The catalog has the format {document.Format}, and this program knows {KnownFormat}.");
        Demand(!document.Bundles.Contains(null) && !document.Entries.Contains(null), "There is a gap in one of its lists.");
        foreach (var bundle in document.Bundles)
        {
            // The name becomes part of an address, the checksum that of a file: neither may lead anywhere else.
            foreach (var name in new[] { bundle.Name, bundle.File })
                Demand(FileName().IsMatch(name), $"\"{name}\" is no name for a bundle. It has to be a plain file name, without a folder.");
            Demand(Sha256().IsMatch(bundle.Checksum) && bundle.Bytes > 0, $"The size or checksum of {bundle.File} makes no sense.");
        }
        var names = document.Bundles.Select(bundle => bundle.Name).ToHashSet();
        Demand(names.Count == document.Bundles.Length, "Two bundles have the same name.");
        foreach (var entry in document.Entries)
        {
            Demand(entry.Address != "" && entry.File != "", "There is an entry without an address or a file.");
            Demand(!entry.Labels.Contains(null), $"There is a gap in the labels of \"{entry.Address}\".");
            Demand(entry.Bundles.Length > 0 && entry.Bundles.All(names.Contains), $"\"{entry.Address}\" needs a bundle that is missing.");
        }
    }

    private static void Demand(bool holds, string otherwise)
    {
        if (!holds) throw new InvalidDataException(otherwise);
    }

    [GeneratedRegex(@"^(?!\.)[^/\\:\p{Cc}]{1,150}\z")]
    private static partial Regex FileName();

    [GeneratedRegex(@"^[0-9a-f]{64}\z")]
    private static partial Regex Sha256();
}

/// <summary>Where something is that a catalog offers: a file within the bundles, or a bundle at its web address.</summary>
public sealed class ContentLocation
{
    internal ContentLocation(string file, string kind) => (InternalId, ResourceType) = (file, kind);
    internal ContentLocation(ContentCatalog.Bundle bundle) : this(bundle.Address!.AbsoluteUri, "Bundle") => Bundle = bundle;

    public string InternalId { get; }

    /// <summary>"Scene", "Template", "Picture" and so on; "Bundle" for those.</summary>
    public string ResourceType { get; }

    internal ContentCatalog.Bundle? Bundle { get; }

    public override string ToString() => InternalId;
}

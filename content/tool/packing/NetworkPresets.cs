/*
 * Rewrites the YAML of a document so that its room settings hold the rates of a preset. Packing
 * sends every .yaml file through Apply, which parses only those that need a change. SetRates and
 * MapIn then alter the parsed tree in place, and the tree is saved as the new text.
 */
using YamlDotNet.Core;
using YamlDotNet.RepresentationModel;

namespace Kovra.ContentTool;

/// <summary>Writes the four rates that a room's network preset stands for into its rules. In the running room only they decide.</summary>
internal static class NetworkPresets
{
    private const string Rules = nameof(KovraRoomSettings);

    public static string Apply(string document, RoomNetworkPreset preset)
    {
        // Such a document comes back letter for letter, without a trip through the parser.
        if (preset == RoomNetworkPreset.Custom || !document.Contains(Rules, StringComparison.Ordinal)) return document;
        // Any preset but Custom and Competitive gets 30.
        var rate = preset == RoomNetworkPreset.Competitive ? "60" : "30";
        var yaml = new YamlStream();
        yaml.Load(new StringReader(document));
        // Listed first, because SetRates may add nodes to the tree that is being walked.
        foreach (var component in yaml.Documents[0].AllNodes.OfType<YamlMappingNode>().ToList())
            if (component.Children.ContainsKey(Rules)) SetRates(MapIn(component, Rules), rate);
        // Left empty, a value would be saved as a text without letters.
        foreach (var value in yaml.Documents[0].AllNodes.OfType<YamlScalarNode>())
            if (value is { Value: "", Style: ScalarStyle.Plain }) value.Value = "null";
        using var packed = new StringWriter();
        yaml.Save(packed, assignAnchors: false);
        return packed.ToString();
    }

    /// <summary>
    /// One rate for the server and one for each of three devices make the four.
    /// </summary>
    private static void SetRates(YamlMappingNode rules, string rate)
    {
        rules.Children[nameof(KovraRoomSettings.serverSendRate)] = rate;
        foreach (var device in (string[])["windows", "android", "headset"])
            MapIn(rules, device).Children[nameof(RoomPlatformGameplaySettings.playerSendRate)] = rate;
    }

    /// <summary>
    /// A map that exists is kept with its other settings. A missing or empty value gives way to a
    /// new map.
    /// </summary>
    private static YamlMappingNode MapIn(YamlMappingNode outer, string name)
    {
        if (outer.Children.TryGetValue(name, out var value) && value is YamlMappingNode map) return map;
        map = [];
        outer.Children[name] = map;
        return map;
    }
}

/*
 * Checks the text tables: how LocalizationManager looks up a key and survives a bad table, and
 * that the shipped languages match. The first test loads its table from a temporary folder, which
 * has to be registered as the Resources service before Load is called.
 */
using System.Text.Json;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class LocalizationTest
{
    [Theory]
    [InlineData("""{"NoInternet":"Offline."}""", "Offline.", null)]
    [InlineData("""{"NoInternet":"Offl""", "nointernet", "xx.json is damaged")]
    [InlineData("""{"NoInternet":["Offline."]}""", "nointernet", "xx.json is damaged")]
    [InlineData(null, "nointernet", "File not found: xx.json")]
    public void A_key_is_found_in_any_letter_case_and_shown_itself_when_the_table_is_bad(string? table, string text, string? error)
    {
        var folder = Directory.CreateTempSubdirectory("kovra-texts-");
        try
        {
            if (table != null) File.WriteAllText(Path.Combine(folder.FullName, "xx.json"), table);
            using var world = new TestWorld();
            world.World.Service(_ => new Resources(new FolderSource(folder.FullName)));
            if (error != null) world.ExpectError(error);
            LocalizationManager.Load("xx");
            Assert.Equal(text, LocalizationManager.Get("nointernet"));
        }
        finally { folder.Delete(recursive: true); }
    }

    [Fact]
    public void What_has_an_English_text_has_a_Persian_one()
    {
        using var world = new TestWorld();
        // Except works in one direction: an English key without a Persian one fails the test, a
        // Persian key without an English one does not.
        Assert.Empty(KeysOf("en.json").Except(KeysOf("fa.json")));

        static IEnumerable<string> KeysOf(string file) =>
            JsonSerializer.Deserialize<Dictionary<string, string>>(Resources.Shipped.Load<string>(file)!)!.Keys;
    }
}

/*
 * Checks the language tables: how keys are looked up, how the files of several subjects are
 * merged, and that the shipped Persian table covers the English one. The tests with made-up tables
 * write them through Ship, which puts a new Resources service into the test world, and only then
 * load the language. The others read what the program ships.
 */
using System.Text.Json;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class LocalizationTest
{
    /// <summary>
    /// A key that is not found comes back exactly as it was asked for, in lower case here. A list
    /// in place of a text counts as damage, just like JSON that breaks off.
    /// </summary>
    [Theory]
    [InlineData("""{"NoInternet":"Offline."}""", "Offline.", null)]
    [InlineData("""{"NoInternet":"Offl""", "nointernet", "xx.json is damaged")]
    [InlineData("""{"NoInternet":["Offline."]}""", "nointernet", "xx.json is damaged")]
    [InlineData(null, "nointernet", "File not found: xx.json")]
    public void A_key_is_found_in_any_letter_case_and_shown_itself_when_the_table_is_bad(string? table, string text, string? error)
    {
        using var world = new TestWorld();
        // A null table writes no file but still replaces the resources, so the language is really
        // absent.
        Ship(world, table == null ? [] : [("xx.json", table)]);
        if (error != null) world.ExpectError(error);
        LocalizationManager.Load("xx");
        Assert.Equal(text, LocalizationManager.Get("nointernet"));
    }

    [Theory]
    [InlineData("""{"Mute":"Stumm"}""", "Stumm", null)]
    [InlineData("""{"Mute":"Stumm","Back":"Zurück"}""", "Stumm", null)]
    [InlineData("""{"Mute":"Stumm","Back":"Rücken"}""", "Stumm", "\"Back\" has one text in lobby/xx.json and another in voice/xx.json")]
    [InlineData("""{"Mute":"Stumm","Mute":"Still"}""", "Stumm", "\"Mute\" has one text in voice/xx.json and another in voice/xx.json")]
    [InlineData("""{"Mute":"Stu""", "Mute", "voice/xx.json is damaged")]
    public void A_language_is_the_files_of_all_subjects_which_have_to_agree(string voice, string mute, string? error)
    {
        using var world = new TestWorld();
        Ship(world, [("lobby/xx.json", """{"Back":"Zurück"}"""), ("voice/xx.json", voice)]);
        if (error != null) world.ExpectError(error);
        LocalizationManager.Load("xx");
        // On a conflict the text read first stays: "Back" keeps the one from lobby. A damaged
        // voice file costs only its own keys, so "Mute" falls back to the key while "Back" is
        // still translated.
        Assert.Equal(("Zurück", mute), (Texts.Of("Back"), Texts.Of("Mute")));
    }

    [Fact]
    public void The_keyboard_of_a_headset_changes_its_words_with_the_language()
    {
        using var world = new TestWorld();
        new SceneObject("Keyboard").Add<HeadsetKeyboard>();
        world.World.Input.TextEntry = new TextEntry(default, TextEntryKind.Text, WantsOnScreenKeyboard: true);
        world.Frames(2);
        Assert.Equal(["Space", "Delete", "Return"], Words());
        // The keyboard is already open here, so its keys have to change while they are shown.
        LocalizationManager.Load("fa");
        world.Frames(2);
        Assert.Equal(["فاصله", "حذف", "ادامه"], Words());

        // The objects keep their English names in any language; only the text on the button is
        // compared.
        static IEnumerable<string> Words() =>
            new[] { "Space", "Delete", "Return" }.Select(key => Search.ByName($"Key {key}")!.Find<Button>()!.Text);
    }

    [Fact]
    public void What_has_an_English_text_has_a_Persian_one()
    {
        using var world = new TestWorld();
        // Only the presence of a key is compared, not its text.
        Assert.Empty(KeysOf("en.json").Where(IsEnglish).Except(KeysOf("fa.json")));

        static IEnumerable<string> KeysOf(string file) =>
            Resources.Shipped.LoadAll<string>(file)
                .SelectMany(table => JsonSerializer.Deserialize<Dictionary<string, string>>(table.Resource!)!.Keys);

        // A few texts of the program are Persian, and have only an English one beside them.
        static bool IsEnglish(string text) => text.Any(char.IsAsciiLetter);
    }

    /// <summary>
    /// Has to run before LocalizationManager.Load, which otherwise would not find these files.
    /// </summary>
    private static void Ship(TestWorld world, (string Path, string Text)[] files)
    {
        var folder = Path.Combine(world.World.Settings.DataFolder, "resources");
        foreach (var (path, text) in files)
        {
            var file = new FileInfo(Path.Combine(folder, path));
            file.Directory!.Create();
            File.WriteAllText(file.FullName, text);
        }
        world.World.Service(_ => new Resources(new FolderSource(folder)));
    }
}

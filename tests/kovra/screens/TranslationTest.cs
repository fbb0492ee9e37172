/*
 * Checks that the texts a user can meet have a Persian form. One test instantiates the shipped
 * templates and scenes below an inactive object and collects the English texts from their
 * components; the other takes the error constants by reflection and shows them on a real media
 * card. Both prepare the world as the program does before they load a language.
 */
using Kovra.Engine;
using Kovra.Network;

namespace Kovra.Tests;

public sealed class TranslationTest
{
    [Theory]
    [InlineData("resources", "Rejoin")]
    [InlineData("packs", "Private circle")]
    public void Every_text_of_every_shipped_document_has_its_Persian_one(string folder, string example)
    {
        using var world = new TestWorld();
        ProgramStart.Prepare(world.World);
        LocalizationManager.Load("fa");
        var files = new FolderSource(ShippedContent.Folders(folder));
        using var resources = new Resources(files, folder == "packs" ? Resources.Shipped : null);

        // Sorting the files keeps the list in a failure message in the same order from run to run.
        var texts = files.Files.Order().SelectMany(file => TextsOf(Read(resources, file)).Select(text => (file, text))).ToArray();

        // Proves that texts were collected at all; with none, the check for missing ones would
        // pass without testing anything.
        Assert.Contains(example, texts.Select(found => found.text));
        // A text that comes back unchanged counts as untranslated, so a Persian entry equal to the
        // English one is reported too.
        var missing = texts.Where(found => IsWording(found.text) && Texts.Of(found.text) == found.text).Distinct().ToArray();
        Assert.True(missing.Length == 0, $"Add these to the fa.json of their subject:\n{string.Join('\n', missing)}");
    }

    [Theory]
    [InlineData(typeof(MediaErrors)), InlineData(typeof(ModelErrors)), InlineData(typeof(VideoErrors))]
    public void Every_reason_for_a_file_that_is_not_shown_has_its_Persian_one_and_fits_onto_a_card(Type reasons)
    {
        using var world = new TestWorld();
        ProgramStart.Prepare(world.World);
        var card = Resources.Shipped.Load<Template>("MediaCard")!.Instantiate().Find<MediaStatus>()!;
        foreach (var language in new[] { "en", "fa" })
        {
            LocalizationManager.Load(language);
            // GetRawConstantValue works on constants only, so a public field of another sort in
            // these classes would make the test throw.
            foreach (var reason in reasons.GetFields().Select(field => (string)field.GetRawConstantValue()!))
            {
                card.ShowTrouble(this, reason);
                // The card needs a frame to shape the new text before IsCut can tell whether it
                // fits.
                world.Frames();
                // In English the line is the reason itself; in Persian it has to differ from it.
                Assert.Equal(language == "en", card.troubleLine!.Text == reason);
                Assert.False(card.troubleLine.Shaped.IsCut, $"It does not fit: {card.troubleLine.Text}");
            }
        }
    }

    /// <summary>
    /// Files of other kinds give null, which TextsOf turns into no texts.
    /// </summary>
    private static Document? Read(Resources resources, string file) =>
        file.EndsWith(".template.yaml") ? resources.Load<Template>(file)
        : file.EndsWith(".scene.yaml") ? resources.Load<SceneDocument>(file)
        : null;

    private static IEnumerable<string> TextsOf(Document? document)
    {
        if (document == null) return [];
        // Below an inactive object no component runs, so the texts are those that the document wrote.
        var shelf = new SceneObject("Shelf") { ActiveSelf = false };
        // Wrapping the plan in a new Template lets scenes be instantiated in the same way as
        // templates.
        new Template(document.Plan).Instantiate(shelf.Transform);
        return shelf.FindAllInChildren<Translated>(alsoInactive: true).Select(text => text.English)
            .Concat(shelf.FindAllInChildren<TooltipTrigger>(alsoInactive: true).Select(tooltip => tooltip.description))
            .Concat(shelf.FindAllInChildren<TellsWhyLocked>(alsoInactive: true).Select(button => button.reason));
    }

    /// <summary>Numbers, signs and single letters, such as "W A S D" on a key cap, are the same in every language.</summary>
    private static bool IsWording(string text) => text.Any(char.IsAsciiLetterLower);
}

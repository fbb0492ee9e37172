using Kovra.Engine;

/// <summary>
/// Shows the English text of the label, button or switch on its object, or the placeholder of its field, in the user's
/// language. Code may write another text there at any time; that one stays.
/// </summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class Translated : FollowsLanguage
{
    private string? _english, _shown;

    /// <summary>What the scene wrote.</summary>
    [NotInScenes] public string English => _english ??= Text;

    private string Text
    {
        get => Find<Label>()?.Text ?? Find<Button>()?.Text ?? Find<Toggle>()?.Text ?? Find<TextField>()?.Placeholder ?? "";
        set
        {
            Find<Label>()?.Text = value;
            Find<Button>()?.Text = value;
            Find<Toggle>()?.Text = value;
            Find<TextField>()?.Placeholder = value;
        }
    }

    protected override void Apply()
    {
        if (Text == (_shown ?? English)) Text = _shown = Texts.Of(English);
    }
}

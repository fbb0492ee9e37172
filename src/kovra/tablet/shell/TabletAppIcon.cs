/*
 * Fills a home page icon from its app and keeps the English title, so that Apply can translate it
 * again.
 */
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Opens one app from the home page.</summary>
[Requires(typeof(Button))]
public sealed class TabletAppIcon : FollowsLanguage
{
    public Image? ground, sign;
    public Label? words;

    private string _english = "";

    public void Show(TabletApp app)
    {
        _english = app.title?.English ?? app.Name;
        ground?.Color = app.color;
        sign?.Picture = app.icon;
        // Adds a listener on each call, so call Show once per icon.
        Find<Button>()!.Clicked.AddListener(app.Open);
        Apply();
    }

    protected override void Apply() => words?.Text = Texts.Of(_english);
}

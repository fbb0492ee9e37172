using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Makes its page an app: the home page gives it an icon, and its back button leads out of it.</summary>
public sealed class TabletApp : Behaviour
{
    /// <summary>The heading of the page, which also stands below the icon.</summary>
    public Translated? title;
    public Picture? icon;
    public Color color = Theme.Accent;

    /// <summary>Whoever has keys writes here at once; the first letters would be keys of the room, and T puts the tablet away.</summary>
    public TextField? firstField;

    /// <summary>A component of the page that has nothing to offer in some rooms. The app then gets no icon.</summary>
    public interface IOptional
    {
        bool IsOffered { get; }
    }

    private TabletNavigationManager? Navigation => SceneObject.FindInParents<TabletNavigationManager>(alsoInactive: true);

    public void Open()
    {
        Navigation?.OpenPage(SceneObject);
        if (KeyboardForm.HasKeys) firstField?.Activate();
    }

    public void Close() => Navigation?.ClosePage(SceneObject);
}

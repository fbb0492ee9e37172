using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Makes the tablet's apps known to its navigation, and gives each an icon, in the order of their pages.</summary>
public sealed class TabletHome : Behaviour
{
    public TabletNavigationManager? navigation;
    public Transform? apps, icons;
    public Template? iconTemplate;

    protected override void OnStarted()
    {
        foreach (var app in apps!.SceneObject.FindAllInChildren<TabletApp>(alsoInactive: true))
        {
            navigation!.RegisterPage(app.SceneObject);
            if (app.Find<TabletApp.IOptional>() is { IsOffered: false }) continue;
            Rows.Add<TabletAppIcon>(iconTemplate!, icons!, $"App_{app.Name}", nameof(TabletHome))?.Show(app);
        }
    }
}

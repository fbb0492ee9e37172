/*
 * Gathers the stations at the start, makes a tab for each, and then keeps one of them visited.
 * Tabs, page keys and the start all go through Visit, which changes stations, tabs, texts, camera
 * goal and sky together. ShowSky can also be called alone; its choice lasts until the next visit.
 * The properties must be set before OnStarted runs.
 */
using Kovra.Engine;

/// <summary>Leads through the stations below its object, with a tab for each, and changes the sky.</summary>
public sealed class GalleryGuide : Behaviour
{
    public OrbitCamera Camera { get; set; } = null!;
    public Label Title { get; set; } = null!;
    public Label Caption { get; set; } = null!;
    public Transform Tabs { get; set; } = null!;
    public Dropdown SkyChoice { get; set; } = null!;

    /// <summary>Each with its own sun below it.</summary>
    public Atmosphere[] Skies { get; set; } = [];

    private readonly List<(GalleryStation Station, Button Tab)> _stops = [];
    private int _visited;

    public void Visit(int number)
    {
        // Wraps at both ends: with 5 stops, 5 becomes 0 and -1 becomes 4. At least one stop is
        // needed, as the remainder by zero throws.
        _visited = (number + _stops.Count) % _stops.Count;
        var visited = _stops[_visited].Station;
        foreach (var (station, tab) in _stops)
        {
            station.SetVisited(station == visited);
            tab.Look = station == visited ? ButtonLook.Primary : ButtonLook.Quiet;
        }
        Title.Text = visited.Name;
        Caption.Text = visited.Caption;
        Camera.Goal = visited.View;
        // IndexOf gives -1 for a station without a sky of its own, which Max turns into the first.
        ShowSky(Math.Max(0, Array.IndexOf(Skies, visited.Sky)));
    }

    public void ShowSky(int number)
    {
        for (var i = 0; i < Skies.Length; i++) Skies[i].SceneObject.ActiveSelf = i == number;
        SkyChoice.SetQuietly(number);
    }

    protected override void OnStarted()
    {
        // Whatever the user has chosen for crowded rooms, here the engine shows its best.
        Screen.Current.Quality.Level = (int)MobileQualityManager.Tier.Best;
        SkyChoice.Options = Array.ConvertAll(Skies, sky => sky.Name);
        foreach (var station in SceneObject.FindAllInChildren<GalleryStation>())
        {
            // The count is read before the stop is added, so it is this stop's index, and each
            // click handler captures its own copy.
            var (tab, number) = (new SceneObject(station.Name, Tabs).Add<Button>(), _stops.Count);
            tab.Text = station.Name;
            tab.Clicked.AddListener(() => Visit(number));
            _stops.Add((station, tab));
        }
        // Comes last because it needs the filled list and the sky options.
        Visit(0);
    }

    protected override void Tick()
    {
        if (Input.WentDown(Key.PageDown)) Visit(_visited + 1);
        if (Input.WentDown(Key.PageUp)) Visit(_visited - 1);
    }
}

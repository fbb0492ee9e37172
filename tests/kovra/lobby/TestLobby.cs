using System.Numerics;
using System.Runtime.CompilerServices;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>
/// The shipped lobby in a world that is stepped by hand, with somebody in front of it whose mouse and keys take the way
/// that real ones take. Objects are named by the end of their path: "Settings", "Login/Password/Input".
/// </summary>
public sealed class TestLobby : IDisposable
{
    public const string Mina = "09123456789", Password = "kovra-demo";

    /// <summary>Where no service answers, whatever else runs on this machine.</summary>
    private const string Nowhere = "http://127.0.0.1:1";

    /// <param name="before">Runs in the new world before the lobby opens, to store settings or a user.</param>
    public TestLobby(LocalBackend? backend = null, Action? before = null, Func<LaunchSettings, LaunchSettings>? settings = null)
    {
        World = new TestWorld(usual =>
        {
            var local = usual with { Backend = backend?.Address ?? Nowhere, Content = Nowhere };
            return settings?.Invoke(local) ?? local;
        });
        ProgramStart.Prepare(World.World);
        if (World.World.Settings.Content == Nowhere) AddLoaderWithoutCatalog();
        before?.Invoke();
        ProgramStart.Open(World.World, "Lobby_Windows");
        Frames(2);
    }

    public TestWorld World { get; }
    public InputState Input => World.World.Input;
    public UiManager Screens => UiManager.Instance!;
    public NavigationManager Navigation => NavigationManager.Instance!;

    /// <summary>The one panel that is shown; none when all are hidden.</summary>
    public string? Panel => Screens.panels.SingleOrDefault(panel => panel!.Active)?.Name;

    public string Notice => NotificationManager.Instance!.notificationText!.Text;

    /// <summary>Of several with this name the first that is shown, else the first.</summary>
    public SceneObject this[string path] =>
        Named(path).MinBy(thing => !thing.Active) ?? throw new InvalidOperationException($"The lobby has no \"{path}\".");

    /// <summary>Also for a row that has not been made yet.</summary>
    public bool Shows(string path) => Named(path).Any(thing => thing.Active);

    public T Find<T>(string path) where T : class =>
        this[path].FindInChildren<T>(alsoInactive: true) ?? throw new InvalidOperationException($"\"{path}\" has no {typeof(T).Name}.");

    public void Frames(int count = 1) => World.Frames(count);

    public void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "") => World.Until(condition, what);

    /// <summary>Through the form, and waits until it has led on to a panel.</summary>
    public void SignIn(string identifier = Mina, string endsOn = "Dashboard_Panel")
    {
        Fill("Login_Identifier", identifier);
        Fill("Login_Password", Password);
        Click("Login_Button");
        Until(() => Panel == endsOn && Screens.authCanvasGroup!.Interactable);
        Frames();
    }

    /// <summary>Scrolls to it first where it stands in a list: what lies beyond the edge cannot be clicked.</summary>
    public void PointAt(string path)
    {
        var place = (RectTransform)this[path].Transform;
        place.LayOutNow();
        place.SceneObject.FindInParents<ScrollView>()?.ScrollTo(place);
        PointAt(place.ScreenPoint ?? throw new InvalidOperationException($"\"{path}\" is not shown."));
    }

    public void PointAt(Vector2 pixel)
    {
        Input.FeedMouse(pixel, pixel - Input.MousePosition);
        Frames();
    }

    public void Click(string path)
    {
        PointAt(path);
        Input.FeedMouseButton(0, true);
        Frames();
        Input.FeedMouseButton(0, false);
        Frames();
    }

    /// <summary>Writes over what a field holds.</summary>
    public void Fill(string path, string text)
    {
        Click(path);
        Keys(Key.LeftControl, Key.A);
        Keys(Key.Backspace);
        Type(text);
    }

    /// <summary>One letter in each frame.</summary>
    public void Type(string text)
    {
        foreach (var letter in text)
        {
            Input.FeedText(letter.ToString());
            Frames();
        }
    }

    public void Paste(string text)
    {
        Input.Clipboard.Text = text;
        Keys(Key.LeftControl, Key.V);
    }

    /// <summary>Presses the last key while the ones before it are held.</summary>
    public void Keys(params Key[] keys)
    {
        foreach (var isDown in (bool[])[true, false])
        {
            foreach (var key in keys) Input.FeedKey(key, isDown);
            Frames();
        }
    }

    public void Dispose() => World.Dispose();

    private IEnumerable<SceneObject> Named(string path) =>
        World.World.Scenes.Active.Roots.SelectMany(root => root.FindAllInChildren<Transform>(alsoInactive: true))
            .Select(place => place.SceneObject)
            .Where(thing => $"/{thing.Path}".EndsWith($"/{path}", StringComparison.Ordinal));

    /// <summary>Comes before the lobby's loader and is ready at once, or a short test would end while it makes its folder.</summary>
    private void AddLoaderWithoutCatalog()
    {
        var loader = new SceneObject("RoomLoader").Add<AddressableSceneLoader>();
        loader.Initialize();
        Until(() => loader.IsCatalogLoaded);
    }
}

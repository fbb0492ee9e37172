using System.Diagnostics;
using System.Numerics;

namespace Kovra.Engine;

public enum CanvasMode
{
    /// <summary>Lies over the window; its place and size follow it.</summary>
    Overlay,
    /// <summary>Stands in the scene like any other thing.</summary>
    World,
}

/// <summary>
/// The sheet that widgets below it are drawn on. A canvas within another one is drawn into the same picture; there it
/// only lifts what is below it over the rest. The picture is made again only where something changed.
/// </summary>
[OnlyOne, Requires(typeof(RectTransform)), OpenToPacks]
public sealed class Canvas : Behaviour
{
    // Rooms are downloaded. Without these, a wall of huge sheets would stop the pictures of whoever enters.
    private const int MostPixelsInWorld = 2048 * 2048;
    private static readonly TimeSpan MostTimeInWorld = TimeSpan.FromMilliseconds(50);

    private readonly DisplayList _list = new();
    private CanvasSurface? _surface;
    private CanvasInWorld? _inWorld;
    private Vector2 _window;
    private (Vector3 Position, Vector3 Scale) _fitted;
    private bool _layoutChanged = true, _warnedOfPile;

    public CanvasMode Mode { get; set { field = value; FitToWindow(); MarkLayoutChanged(); } }

    /// <summary>Higher ones lie above lower ones.</summary>
    public int Order { get; set { field = value; MarkLayoutChanged(); } }

    /// <summary>In the world: how finely the picture is drawn.</summary>
    public float PixelsPerUnit { get; set { field = Math.Clamp(value, 0.01f, 8); MarkLayoutChanged(); } } = 1;

    /// <summary>
    /// In the world: counts as nearer to the eyes than it is, by this share of the way. It looks the same, but its ends do not vanish
    /// in a wall behind it.
    /// </summary>
    public float Nearer { get; set => field = Math.Clamp(value, 0, 0.9f); }

    /// <summary>In the world: the eye that mouse and fingers point from. Without one it is the main camera.</summary>
    public Camera? Camera { get; set; }

    /// <summary>Lays everything out for readers of Persian: what was anchored left is right, rows run the other way.</summary>
    public bool RightToLeft { get; set { field = value; Rect?.MarkMoved(); } }

    /// <summary>False lets pointers pass through the whole canvas.</summary>
    public bool TakesPointers { get; set; } = true;

    /// <summary>Pixels for one unit of the layout.</summary>
    [NotInScenes] public float ScaleFactor { get; private set; } = 1;

    /// <summary>The topmost canvas above this one, or itself.</summary>
    [NotInScenes] public Canvas Root => Rect.RootCanvas ?? this;

    /// <summary>What was drawn last; null until somebody asked for a picture, and again once it is switched off.</summary>
    [NotInScenes] public Picture? Picture => _surface?.Picture;

    /// <summary>The part of the picture that holds anything at all; the rest need not be shown.</summary>
    [NotInScenes] public PixelArea DrawnArea => _surface?.DrawnArea ?? default;

    [NotInScenes] public bool IsShown => IsActive && Root == this;

    /// <summary>Nothing that lies behind its picture can be seen.</summary>
    internal bool IsOpaque => _surface is { IsOpaque: true };

    internal RectTransform Rect => (RectTransform)Transform;

    /// <summary>
    /// For the drawing side, once a frame: brings the pictures of all shown canvases up to date. In the world, some keep their
    /// former picture for a while when there is too much to draw. Adds the overlays to the list, the lowest first.
    /// </summary>
    public static void DrawAll(World world, List<Canvas> overlays)
    {
        world.Service<DebugPanels>().Show(world);
        AddOverlays(world, overlays);
        for (var i = 0; i < overlays.Count; i++) overlays[i].Draw();

        var loop = InterfaceLoop.Of(world);
        var start = Stopwatch.GetTimestamp();
        for (var i = 0; i < loop.Canvases.Count && Stopwatch.GetElapsedTime(start) < MostTimeInWorld; i++)
        {
            // The first in turn is always drawn, so that none waits for ever.
            loop.LastDrawn = (loop.LastDrawn + 1) % loop.Canvases.Count;
            if (loop.Canvases[loop.LastDrawn] is { IsShown: true, Mode: CanvasMode.World } canvas) canvas.Draw();
        }
    }

    internal static void AddOverlays(World world, List<Canvas> overlays)
    {
        foreach (var canvas in InterfaceLoop.Of(world).Canvases)
        {
            if (!canvas.IsShown || canvas.Mode != CanvasMode.Overlay) continue;
            var place = overlays.Count;
            while (place > 0 && overlays[place - 1].Order > canvas.Order) place--;
            overlays.Insert(place, canvas);
        }
    }

    /// <summary>Draws what changed since the last time and gives back the whole picture.</summary>
    public Picture Draw()
    {
        Refresh();
        var size = Rect.Rect.Size * PixelScale;
        _surface = CanvasSurface.Fitting(_surface, size);
        if (!_surface.Draw(_list) && !_warnedOfPile)
        {
            _warnedOfPile = true;
            Log.Warning($"{this}: Too much lies upon each other here. Some of it is left out.");
        }
        if (Mode == CanvasMode.World) (_inWorld ??= new CanvasInWorld(this)).Show(_surface.Picture, _list);
        else _inWorld?.Hide();
        return _surface.Picture;
    }

    /// <summary>Lays out what waits and fits an overlay to the window, so that sizes can be read.</summary>
    public void LayOutNow()
    {
        FitToWindow();
        InterfaceLoop.Of(SceneObject.World).LayOut();
    }

    protected override void OnCreated()
    {
        Rect.ForgetRootCanvas();
        FitToWindow();
    }

    protected override void OnEnabled()
    {
        InterfaceLoop.Of(SceneObject.World).Canvases.Add(this);
        MarkLayoutChanged();
    }

    protected override void OnStarted() => EventSystem.Ensure(SceneObject.World);

    protected override void OnDisabled()
    {
        InterfaceLoop.Of(SceneObject.World).Canvases.Remove(this);
        _inWorld?.Hide();
        FreePixels();
        MarkLayoutChanged();
    }

    protected override void OnDestroyed()
    {
        Rect.ForgetRootCanvas();
        FreePixels();
    }

    private void FreePixels()
    {
        _surface?.Dispose();
        _surface = null;
    }

    internal void MarkLayoutChanged()
    {
        if (SceneObject is null) return;
        InterfaceLoop.Of(SceneObject.World).IsStale = true;
        _layoutChanged = true;
        if (Root is var root && root != this) root._layoutChanged = true;
    }

    internal void MarkDrawingChanged(Graphic graphic) => _list.MarkDrawingChanged(graphic);

    internal void FitToWindow()
    {
        if (SceneObject is null) return;
        Transform.IgnoresParentPose = Mode == CanvasMode.Overlay && Root == this;
        if (!Transform.IgnoresParentPose) return;
        var window = SceneObject.World.Input.WindowSize;
        var scale = SceneObject.Find<CanvasScaler>() is { Enabled: true } scaler ? scaler.ScaleFor(window) : 1;
        // Whoever moves or scales an overlay is overruled.
        var fits = window == _window && scale == ScaleFactor && (Rect.LocalPosition, Rect.LocalScale) == _fitted;
        if (fits || window.X < 1 || window.Y < 1) return;
        (_window, ScaleFactor) = (window, scale);
        // A unit of the world is a pixel here, so that points of the screen are points of the world.
        Rect.LocalScale = new Vector3(scale, scale, scale);
        Rect.SizeDelta = window / scale;
        Rect.LocalPosition = new Vector3(window * Rect.Pivot, 0);
        _fitted = (Rect.LocalPosition, Rect.LocalScale);
    }

    // ---- pointers ----

    /// <summary>Whether a hand's ray leads to one of its graphics, whatever stands between. For a canvas in the world.</summary>
    public bool IsPointedAt(Ray hand) => IsShown && GraphicUnder(default, hand, out _) != null;

    /// <summary>The uppermost graphic of an overlay at a point of the screen that does not let pointers through.</summary>
    internal Graphic? GraphicUnder(Vector2 screenPoint) => Locate(Rect, screenPoint) is { } point ? GraphicAt(point) : null;

    /// <summary>The same for a canvas in the world, seen from its camera or pointed at by a hand.</summary>
    internal Graphic? GraphicUnder(Vector2 screenPoint, Ray? handRay, out float distance)
    {
        distance = 0;
        if ((handRay ?? Eye?.ScreenRay(screenPoint)) is not { } ray) return null;
        if (Locate(Rect, ray) is not { } point) return null;
        distance = Vector3.Distance(ray.Origin, Rect.ToWorldPoint(new Vector3(point, 0)));
        return GraphicAt(point);
    }

    /// <summary>The same among all canvases in the world that are within reach.</summary>
    internal static Graphic? NearestInWorld(World world, Vector2 screenPoint, Ray? handRay, float reach, out float least)
    {
        Graphic? nearest = null;
        least = reach;
        foreach (var canvas in InterfaceLoop.Of(world).Canvases)
        {
            if (!canvas.IsShown || canvas.Mode != CanvasMode.World) continue;
            if (canvas.GraphicUnder(screenPoint, handRay, out var distance) is { } found && distance < least)
                (nearest, least) = (found, distance);
        }
        return nearest;
    }

    /// <summary>Whether something that takes pointers lies over the middle of a graphic.</summary>
    internal bool IsCovered(Graphic graphic)
    {
        Refresh();
        return _list.IsCovered(graphic);
    }

    /// <summary>A point of the screen in the space of a rectangle on this canvas; null when the canvas cannot be seen there.</summary>
    internal Vector2? Locate(Transform rect, Vector2 screenPoint)
    {
        if (Mode == CanvasMode.World) return Eye is { } eye ? Locate(rect, eye.ScreenRay(screenPoint)) : null;
        var point = rect.ToLocalPoint(new Vector3(screenPoint, 0));
        return new Vector2(point.X, point.Y);
    }

    /// <summary>The same for a ray in the world.</summary>
    internal static Vector2? Locate(Transform rect, Ray ray)
    {
        var facing = Vector3.Dot(rect.Forward, ray.Direction);
        if (MathF.Abs(facing) < 1e-6f) return null;
        var distance = Vector3.Dot(rect.Forward, rect.Position - ray.Origin) / facing;
        if (distance < 0) return null;
        var point = rect.ToLocalPoint(ray.At(distance));
        return new Vector2(point.X, point.Y);
    }

    /// <summary>The pixel of the window where a point of the world is seen; null when it lies behind the viewer.</summary>
    internal Vector2? ToScreen(Vector3 worldPoint)
    {
        var seen = Mode == CanvasMode.Overlay ? worldPoint with { Z = 1 } : Eye?.ToScreen(worldPoint) ?? default;
        return seen.Z > 0 ? new Vector2(seen.X, seen.Y) : null;
    }

    private Camera? Eye => Camera.OrNone() ?? Engine.Camera.Main;

    private Graphic? GraphicAt(Vector2 point)
    {
        if (!TakesPointers) return null;
        Refresh();
        var sheet = Rect.Rect;
        return sheet.Contains(point) ? _list.GraphicAt(new Vector2(point.X - sheet.X, sheet.YMax - point.Y) * PixelScale) : null;
    }

    private float PixelScale
    {
        get
        {
            if (Mode == CanvasMode.Overlay) return ScaleFactor;
            var area = Rect.Rect;
            var longerSide = Math.Max(1, Math.Max(area.Width, area.Height));
            var mostInAll = MathF.Sqrt(MostPixelsInWorld / longerSide / Math.Max(1, Math.Min(area.Width, area.Height)));
            return Math.Min(PixelsPerUnit, Math.Min(mostInAll, Picture.LongestSide / longerSide));
        }
    }

    private void Refresh()
    {
        FitToWindow();
        InterfaceLoop.Of(SceneObject.World).LayOut();
        if (!_layoutChanged) return;
        _layoutChanged = false;
        _list.Rebuild(this, PixelScale);
    }
}

using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Shows a canvas in the scene: its page on a flat mesh, and just behind it the live textures that are seen through holes.
/// </summary>
internal sealed class CanvasInWorld(Canvas canvas)
{
    /// <summary>In units of the canvas: enough to keep a video behind its page, too little to be seen from the side.</summary>
    private const float FilmDepth = 0.5f;

    /// <summary>In the same units: so far the edge of a video lies under its page, or what is behind both would show in between.</summary>
    private const float FilmMargin = 2;

    private const string Nearer = "_Nearer";

    private readonly Dictionary<TextureImage, Sheet> _films = [];
    private readonly List<TextureImage> _gone = [];
    private Sheet? _page;

    public void Show(Picture picture, DisplayList list)
    {
        _page ??= new Sheet(canvas.SceneObject, Shaders.Canvas);
        _page.Show(picture, canvas.Rect.Rect, 0);
        _page.BringNearer(canvas.Nearer);

        foreach (var film in _films.Keys)
            if (!film.IsActive || !film.ShowsBehind) _gone.Add(film);
        foreach (var film in _gone)
        {
            _films[film].Remove();
            _films.Remove(film);
        }
        _gone.Clear();
        foreach (var item in list.Items)
        {
            if (item.Graphic is not TextureImage { ShowsBehind: true } film) continue;
            if (!_films.TryGetValue(film, out var sheet)) _films[film] = sheet = new Sheet(film.SceneObject, Shaders.Unlit);
            var hole = film.ShownArea;
            var area = new Rect(hole.X - FilmMargin, hole.Y - FilmMargin, hole.Width + 2 * FilmMargin, hole.Height + 2 * FilmMargin);
            sheet.Show(film.Texture!, area, FilmDepth);
            sheet.Tint(film.Color.WithAlpha(1));
        }
    }

    public void Hide()
    {
        _page?.Remove();
        _page = null;
        foreach (var film in _films.Values) film.Remove();
        _films.Clear();
    }

    /// <summary>A copy of its object has a canvas that makes its own; what was copied along would show the page of another.</summary>
    private sealed class SheetRenderer : MeshRenderer
    {
        [NotInScenes] public bool IsWanted { get; set; }

        protected override void OnCreated()
        {
            if (!IsWanted) DestroyNow();
        }
    }

    /// <summary>A texture stretched over a rectangle of an object's own space.</summary>
    private sealed class Sheet
    {
        private readonly MeshRenderer _renderer;
        private readonly Mesh _mesh = new()
        {
            Triangles = [[0, 1, 2, 0, 2, 3]],
            TextureCoordinates = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)],
            Normals = [.. Enumerable.Repeat(-Vector3.UnitZ, 4)],
        };
        private Rect _area;

        public Sheet(SceneObject on, string shader)
        {
            _renderer = on.Add<SheetRenderer>(renderer => renderer.IsWanted = true);
            (_renderer.CastsShadows, _renderer.ReceivesShadows) = (false, false);
            (_renderer.Mesh, _renderer.SharedMaterial) = (_mesh, new Material(shader));
        }

        public void Show(Texture texture, Rect area, float depth)
        {
            var material = _renderer.SharedMaterial!;
            if (material.GetTexture(Material.MainTexture) != texture) material.SetTexture(Material.MainTexture, texture);
            if (_area == area) return;
            _area = area;
            _mesh.Positions =
            [
                new(area.X, area.Y, depth), new(area.X, area.YMax, depth),
                new(area.XMax, area.YMax, depth), new(area.XMax, area.Y, depth),
            ];
            _mesh.RecalculateBounds();
            _mesh.MarkChanged();
        }

        public void Tint(Color color)
        {
            var material = _renderer.SharedMaterial!;
            if (material.GetColor(Material.MainColor) != color) material.SetColor(Material.MainColor, color);
        }

        public void BringNearer(float share)
        {
            var material = _renderer.SharedMaterial!;
            if (material.GetFloat(Nearer) != share) material.SetFloat(Nearer, share);
        }

        public void Remove()
        {
            if (_renderer.Exists()) _renderer.Destroy();
            _mesh.Destroy();
        }
    }
}

using System.Numerics;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// Keeps the grid of light for the scene around the viewer. It is measured in the background, and again once something
/// has changed that stays: a wall, the sun, a lamp. People and what else is on the move do not count.
/// </summary>
internal sealed class RoomLight(GL gl) : IDisposable
{
    private const double SecondsBetweenLooks = 1;

    /// <summary>Metres around the viewer.</summary>
    private static readonly Vector3 Reach = new(30, 10, 30);

    private readonly uint _light = gl.GenTexture(), _side = gl.GenTexture();
    private readonly List<LitShape> _shapes = [];
    private readonly List<(Vector3 Place, float Range, Vector3 Color)> _lamps = [];
    private double _lastLook = double.NegativeInfinity;
    private int _seen, _measured;
    private Task<LightGrid>? _measuring;
    private LightGrid? _grid;
    private Scene? _scene;
    private bool _hasTextures;
    private Vector3 _eyes = Vector3.One;

    /// <summary>
    /// How much the viewer's eyes make of red, green and blue: more in dim places, and less of the colour that everything
    /// there is lit by.
    /// </summary>
    public Vector3 Eyes => _grid == null ? Vector3.One : _eyes;

    public bool IsMeasuring => _measuring != null;

    public void Forget() => (_grid, _measured) = (null, 0);

    /// <summary>Takes over what is ready, and looks once a second whether the scene has changed.</summary>
    public void Update(World world, Camera viewer, LightTable lights, SkyLight sky, (int Version, float Strength) skyState)
    {
        if (_scene != world.Scenes.Active)
        {
            // The light of the room before would lie over this one until its own is measured.
            Forget();
            _scene = world.Scenes.Active;
            _measuring = null;
            _lastLook = double.NegativeInfinity;
        }
        if (_measuring is { IsCompleted: true } done)
        {
            _measuring = null;
            if (done.IsCompletedSuccessfully) Upload(_grid = done.Result);
            else Log.Error($"The light of the room could not be measured. {done.Exception!.InnerException}");
        }
        if (_grid != null) Adapt(_grid.At(viewer.Transform.Position), world.Clock.UnscaledDelta);
        var now = world.Clock.UnscaledNow;
        if (_measuring != null || now - _lastLook < SecondsBetweenLooks) return;
        _lastLook = now;

        var area = AreaFor(viewer);
        var state = new HashCode();
        var fill = Atmosphere.Find()?.FillLight.Linear.ToVector().AsVector3() ?? default;
        state.Add((area, skyState, fill));
        var bounds = Collect(world, area, ref state);
        var (toSun, sunColor) = lights.ForRoom(world, area, _lamps, ref state);
        var seen = state.ToHashCode();
        // What has just changed may go on changing. The first time there is nothing to wait for.
        var hasSettled = seen == _seen || _grid == null;
        _seen = seen;
        if (!hasSettled || seen == _measured || bounds is not { } filled) return;
        _measured = seen;
        _measuring = BeginMeasuring(filled, new LitScene([.. _shapes], sky.Look(skyState.Strength), toSun, sunColor, [.. _lamps], fill));
    }

    public void Write(ref SceneBlock scene)
    {
        if (_grid == null)
        {
            scene.RoomOffset = default;
            // A software driver compiles every shader anew when a texture that was missing appears. These are never read.
            if (!_hasTextures) Upload((3, 3, 3), new Vector4[27], new Vector4[27]);
            return;
        }
        var scale = Vector3.One / (new Vector3(_grid.Width, _grid.Height, _grid.Depth) * _grid.Spacing);
        scene.RoomScale = new Vector4(scale, _grid.Spacing);
        scene.RoomOffset = new Vector4((new Vector3(_grid.Spacing / 2) - _grid.Corner) * scale, 1);
        Bind(GpuPrograms.RoomLightUnit, _light);
        Bind(GpuPrograms.RoomSideUnit, _side);
    }

    public void Dispose()
    {
        gl.DeleteTexture(_light);
        gl.DeleteTexture(_side);
    }

    private static Task<LightGrid> BeginMeasuring(Bounds area, LitScene scene) => Task.Run(() => LightGrid.Measure(area, scene));

    private static Bounds AreaFor(Camera viewer)
    {
        if (Atmosphere.Find() is { } room && room.RoomSize != default) return new Bounds(room.Transform.Position, room.RoomSize / 2);
        // In steps, so that walking about does not count as a change.
        return new Bounds(Vector3.Round(viewer.Transform.Position / (Reach / 2)) * (Reach / 2), Reach);
    }

    private void Adapt(Vector3 light, float seconds)
    {
        const float daylight = 0.6f, mostGain = 2, timeConstant = 0.8f;
        var brightness = MathF.Max(Vector3.Dot(light, new Vector3(0.3f, 0.6f, 0.1f)), 1e-3f);
        var gain = Math.Clamp(MathF.Sqrt(daylight / brightness), 1, mostGain);
        // Half way towards white: warm light is to stay warm.
        var wanted = Vector3.SquareRoot(new Vector3(brightness) / Vector3.Max(light, new Vector3(brightness / 4))) * gain;
        _eyes = Vector3.Lerp(_eyes, wanted, Scalars.SmoothingShare(seconds, timeConstant));
    }

    /// <summary>The solid things that stand still by nature, and the box around them; null when there are none.</summary>
    private Bounds? Collect(World world, Bounds area, ref HashCode state)
    {
        _shapes.Clear();
        Bounds? all = null;
        foreach (var list in world.Index.Of(typeof(MeshRenderer)))
            foreach (var component in list)
            {
                var renderer = (MeshRenderer)component;
                if (!renderer.IsActive || !renderer.CastsShadows || renderer.DrawnMesh is not { } mesh) continue;
                var bounds = renderer.Bounds;
                if (!bounds.Overlaps(area)) continue;
                state.Add((renderer.InstanceId, mesh.Version, renderer.DrawnAt.Translation));
                var inside = Bounds.Between(Vector3.Max(bounds.Min, area.Min), Vector3.Min(bounds.Max, area.Max));
                all = all?.Including(inside) ?? inside;
                for (var part = 0; part < mesh.Triangles.Length; part++)
                {
                    var material = part < renderer.SharedMaterials.Length ? renderer.SharedMaterials[part].OrNone() : null;
                    state.Add(material?.Version ?? 0);
                    if (material?.HasKeyword(Shader.BlendKeyword) != true)
                        _shapes.Add(new LitShape(mesh, part, renderer.DrawnAt, material));
                }
            }
        return all;
    }

    private void Upload(LightGrid grid)
    {
        var (light, side) = (new Vector4[grid.Points.Length], new Vector4[grid.Points.Length]);
        for (var i = 0; i < light.Length; i++)
        {
            light[i] = new Vector4(grid.Points[i].Light, grid.Points[i].Open);
            side[i] = new Vector4((grid.Points[i].Side + Vector3.One) / 2, 0);
        }
        Upload(((uint)grid.Width, (uint)grid.Height, (uint)grid.Depth), light, side);
    }

    private void Upload((uint, uint, uint) size, Vector4[] light, Vector4[] side)
    {
        _hasTextures = true;
        Fill(GpuPrograms.RoomLightUnit, _light, size, InternalFormat.Rgba16f, light);
        Fill(GpuPrograms.RoomSideUnit, _side, size, InternalFormat.Rgba8, side);
    }

    private void Fill(int unit, uint texture, (uint X, uint Y, uint Z) size, InternalFormat format, Vector4[] points)
    {
        Bind(unit, texture);
        gl.TexImage3D<Vector4>(TextureTarget.Texture3D, 0, format, size.X, size.Y, size.Z, 0, PixelFormat.Rgba, PixelType.Float, points);
        gl.TexParameter(TextureTarget.Texture3D, TextureParameterName.TextureMinFilter, (int)GLEnum.Linear);
        gl.TexParameter(TextureTarget.Texture3D, TextureParameterName.TextureMagFilter, (int)GLEnum.Linear);
        foreach (var direction in new[] { TextureParameterName.TextureWrapS, TextureParameterName.TextureWrapT,
            TextureParameterName.TextureWrapR })
            gl.TexParameter(TextureTarget.Texture3D, direction, (int)GLEnum.ClampToEdge);
    }

    private void Bind(int unit, uint texture)
    {
        gl.ActiveTexture(TextureUnit.Texture0 + unit);
        gl.BindTexture(TextureTarget.Texture3D, texture);
    }
}

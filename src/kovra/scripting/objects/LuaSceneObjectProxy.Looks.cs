/*
 * Lets scripts read and change the materials, lights, cameras, lines, trails and particles of an
 * object. Material reads go through MaterialAt to the shared material, while writes ask the
 * renderer for its own material; SetSharedColor alone writes to the shared one. Float and texture
 * properties are touched only after HasProperty has confirmed that the shader has a property of
 * that name and kind. Where the component is missing, reading gives a default and writing does
 * nothing.
 */
using System.Numerics;
using Kovra.Engine;

// Materials, lights, cameras and effects. Without a live object, the members of the renderer act as without a renderer.
public sealed partial class LuaSceneObjectProxy
{
    /// <summary>
    /// Limits how many points a script can ask a line to hold.
    /// </summary>
    private const int MostLinePoints = 1024;

    public int matCount => Shown?.SharedMaterials.Length ?? 0;
    /// <summary>
    /// The four colour properties describe the first material; for others a script calls GetMatR
    /// and its siblings with an index.
    /// </summary>
    public float colorR => GetMatR(0);
    public float colorG => GetMatG(0);
    public float colorB => GetMatB(0);
    public float colorA => GetMatA(0);
    public bool rendererEnabled { get => Shown?.Enabled ?? false; set => Shown?.Enabled = value; }
    public bool castShadows { get => Shown?.CastsShadows ?? true; set => Shown?.CastsShadows = value; }
    public bool receiveShadows { get => Shown?.ReceivesShadows ?? false; set => Shown?.ReceivesShadows = value; }

    public float brightness { get => Lamp?.Intensity ?? 0; set => Lamp?.Intensity = value; }
    public float lightRange { get => Lamp?.Range ?? 0; set => Lamp?.Range = value; }
    public bool lightOn { get => Lamp?.Enabled ?? false; set => Lamp?.Enabled = value; }

    public float fov { get => Lens?.FieldOfView ?? 60; set => Lens?.FieldOfView = value; }
    public float nearClip { get => Lens?.Near ?? 0.3f; set => Lens?.Near = value; }
    public float farClip { get => Lens?.ViewDistance ?? 1000; set => Lens?.Far = value; }
    public bool ortho { get => Lens?.Orthographic ?? false; set => Lens?.Orthographic = value; }
    public float orthoSize { get => Lens?.OrthographicHalfHeight ?? 5; set => Lens?.OrthographicHalfHeight = value; }

    /// <summary>
    /// A request for 5000 points is cut to 1024 without a message, so a script that needs the real
    /// number has to read it back.
    /// </summary>
    public int linePoints { get => Line?.PointCount ?? 0; set => Line?.PointCount = Math.Min(value, MostLinePoints); }
    public float trailTime { get => Trail?.Seconds ?? 0; set => Trail?.Seconds = value; }
    public bool fxPlaying => Particles?.IsPlaying ?? false;
    public int fxCount => Particles?.Count ?? 0;

    private Renderer? Shown => LiveObject?.Find<Renderer>();
    private Light? Lamp => Live.Find<Light>();
    private Camera? Lens => Live.Find<Camera>();
    private LineRenderer? Line => Live.Find<LineRenderer>();
    private TrailRenderer? Trail => Live.Find<TrailRenderer>();
    private ParticleSystem? Particles => Live.Find<ParticleSystem>();

    public void SetColor(float r, float g, float b, float a = 1) =>
        Shown?.OwnMaterial(0)?.SetColor(Material.MainColor, new Color(r, g, b, a));

    public void SetMatColor(int index, float r, float g, float b, float a = 1)
    {
        // Tested first so that a missing renderer gets its own warning; matCount would be 0 and
        // every index would seem out of range. With two materials, 0 and 1 are valid.
        if (Shown is not { } renderer) Script.Log.Warning($"[Lua] '{name}' has no Renderer.");
        else if (index >= 0 && index < matCount) renderer.OwnMaterial(index)?.SetColor(Material.MainColor, new Color(r, g, b, a));
        else Script.Log.Warning($"[Lua] '{name}' material index {index} out of range (count={matCount}).");
    }

    public float GetMatR(int index) => ColorOf(index).R;
    public float GetMatG(int index) => ColorOf(index).G;
    public float GetMatB(int index) => ColorOf(index).B;
    public float GetMatA(int index) => ColorOf(index).A;

    public void SetMatFloat(int index, string prop, float value)
    {
        // HasProperty is true only if the renderer exists and has a material at this index, which
        // is what the null-forgiving marks rely on.
        if (HasProperty(index, prop, ShaderPropertyKind.Float)) Shown!.OwnMaterial(index)!.SetFloat(prop, value);
    }

    /// <summary>
    /// Gives 0 for a missing property too, so a script cannot tell that from a stored 0.
    /// </summary>
    public float GetMatFloat(int index, string prop) =>
        HasProperty(index, prop, ShaderPropertyKind.Float) ? MaterialAt(index)!.GetFloat(prop) : 0;

    /// <summary>Our shaders keep whole numbers as floats.</summary>
    public void SetMatInt(int index, string prop, int value) => SetMatFloat(index, prop, value);

    public void SetMatTexOffset(int index, string prop, float x, float y) => SetTiling(index, prop, null, new Vector2(x, y));
    public void SetMatTexScale(int index, string prop, float x, float y) => SetTiling(index, prop, new Vector2(x, y), null);

    /// <summary>
    /// The keyword is switched on along with the colour, in one chain on the same material.
    /// Intensity multiplies the colour: (1, 0.5, 0) at 2 is stored as (2, 1, 0).
    /// </summary>
    public void SetEmission(int index, float r, float g, float b, float intensity = 1) =>
        Shown?.OwnMaterial(index)?.SetKeyword("_EMISSION", on: true).SetColor("_EmissionColor", new Color(r, g, b) * intensity);

    /// <summary>Changes everything that has the same material.</summary>
    public void SetSharedColor(float r, float g, float b, float a = 1)
    {
        if (Shown?.SharedMaterial is not { } material) return;
        // Has to run before the change, while the material still has the colour that is to be
        // remembered.
        Script.SharedColors.Remember(material);
        material.SetColor(Material.MainColor, new Color(r, g, b, a));
    }

    public void SetLightColor(float r, float g, float b, float a = 1) => Lamp?.Color = new Color(r, g, b, a);
    public void SetCamBG(float r, float g, float b, float a = 1) => Lens?.BackgroundColor = new Color(r, g, b, a);

    public void SetLinePoint(int i, float x, float y, float z) => Line?.SetPoint(i, new Vector3(x, y, z));
    public void SetLineWidth(float start, float end) => Line?.SetWidth(start, end);

    public void SetLineColors(float sr, float sg, float sb, float sa, float er, float eg, float eb, float ea) =>
        Line?.SetColors(new Color(sr, sg, sb, sa), new Color(er, eg, eb, ea));

    public void SetTrailWidth(float start, float end)
    {
        Trail?.StartWidth = start;
        Trail?.EndWidth = end;
    }

    public void ClearTrail() => Trail?.Clear();

    public void PlayFX() => Particles?.Play();
    public void StopFX() => Particles?.Stop();
    public void PauseFX() => Particles?.Pause();

    /// <summary>For reading, which needs no copy of the material.</summary>
    private Material? MaterialAt(int index) => Shown?.SharedMaterials.ElementAtOrDefault(index);

    /// <summary>
    /// An index outside the list, negative ones included, finds no material and gives the default
    /// colour, whose four parts are 0. GetMatA therefore answers 0 there, not 1.
    /// </summary>
    private Color ColorOf(int index) => MaterialAt(index)?.GetColor(Material.MainColor) ?? default;

    /// <summary>
    /// The kind must match as well as the name: a texture property asked for as a float is refused.
    /// An unknown shader or property yields null, which equals no kind.
    /// </summary>
    private bool HasProperty(int index, string prop, ShaderPropertyKind kind) =>
        MaterialAt(index) is { } material && Shaders.Find(material.Shader)?.Find(prop)?.Kind == kind;

    /// <summary>
    /// Null for scale or offset means "keep what is there", since the material takes both together.
    /// </summary>
    private void SetTiling(int index, string prop, Vector2? scale, Vector2? offset)
    {
        if (!HasProperty(index, prop, ShaderPropertyKind.Texture)) return;
        var material = Shown!.OwnMaterial(index)!;
        // X and Y hold the scale, Z and W the offset; a material without an entry counts as scale
        // 1 and offset 0. From a stored (2, 2, 0, 0), an offset of (0.5, 0) gives scale (2, 2) and
        // offset (0.5, 0).
        var tiling = material.Values.GetValueOrDefault(Material.TilingOf(prop), new Vector4(1, 1, 0, 0));
        material.SetTiling(prop, scale ?? new Vector2(tiling.X, tiling.Y), offset ?? new Vector2(tiling.Z, tiling.W));
    }
}

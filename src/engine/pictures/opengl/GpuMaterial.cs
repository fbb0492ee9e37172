using System.Numerics;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// A material as the GPU needs it, together with what one renderer may put in place of its values: the program for
/// each variant, a block of numbers, and textures in the order of the shader's properties.
/// </summary>
internal sealed class GpuMaterial : GpuCopy
{
    private static readonly Material PlainShadow = new(Shaders.Standard);

    private readonly GpuPrograms _programs;
    private readonly Material _material;
    private readonly MaterialValues? _overrides;
    private readonly uint[] _variants = new uint[(int)ShaderFlags.Capture * 2];
    private readonly ValueBlock _block;
    private Shader _shader = null!;
    private string _keywords = "";
    private Texture?[] _textures = [];
    private ShaderProperty[] _textureProperties = [];
    private Lighting _lighting;
    private bool _hasPlainShadow;
    private readonly Func<string, Vector4?> _valueOf;
    private (int, int, int, bool) _look = (-1, -1, -1, false);
    private float[] _numbers = [];

    private GpuMaterial(Gpu gpu, GpuPrograms programs, Material material, MaterialValues? overrides)
    {
        _programs = programs;
        _material = material;
        _overrides = overrides;
        _block = new ValueBlock(gpu, GpuPrograms.MaterialBlock, GpuPrograms.MaterialValuesUnit);
        _valueOf = ValueOf;
    }

    /// <summary>For sorting; what is drawn with one program should stand together.</summary>
    public int Number => _material.InstanceId;

    /// <summary>Of the shaders, the material and the overrides.</summary>
    public (int, int, int) Versions { get; private set; } = (-1, -1, -1);

    public int Queue { get; private set; }
    public Blending Blending { get; private set; }
    public Culling Culling { get; private set; }
    public bool TestsDepth { get; private set; }
    public bool CastsShadows { get; private set; }
    public bool MovesVertices { get; private set; }
    public bool ReadsDepth { get; private set; }

    public static GpuMaterial Of(Gpu gpu, GpuPrograms programs, Material material, MaterialValues? overrides, int slot)
    {
        var known = overrides == null ? material.DeviceCopy : slot < overrides.DeviceCopies.Length ? overrides.DeviceCopies[slot] : null;
        var copy = known as GpuMaterial;
        if (copy == null || copy.Gpu != gpu || copy._material != material)
        {
            copy = new GpuMaterial(gpu, programs, material, overrides) { Gpu = gpu };
            if (overrides == null) material.DeviceCopy = copy;
            else
            {
                if (slot >= overrides.DeviceCopies.Length) Array.Resize(ref overrides.DeviceCopies, slot + 1);
                overrides.DeviceCopies[slot] = copy;
            }
            gpu.Keep((object?)overrides ?? material, copy);
        }
        copy.LastUsed = gpu.Frame;
        var versions = (programs.Version, material.Version, overrides?.Version ?? 0);
        if (copy.Versions != versions) copy.Refresh(versions);
        return copy;
    }

    /// <summary>Where the shape alone makes the shadow, one material stands in for all, so that they can be drawn together.</summary>
    public GpuMaterial ForShadow() => _hasPlainShadow ? Of(Gpu, _programs, PlainShadow, null, 0) : this;

    public uint Program(ShaderFlags flags)
    {
        if (_lighting != _programs.Lighting) Array.Clear(_variants);
        _lighting = _programs.Lighting;
        ref var program = ref _variants[(int)flags];
        return program != 0 ? program : program = _programs.Find(_shader, _keywords, flags);
    }

    /// <summary>Hands the numbers and textures to the program in use.</summary>
    public void Bind()
    {
        var gl = Gpu.GL;
        _block.Bind();
        for (var i = 0; i < _textures.Length; i++)
        {
            var texture = GpuTexture.Of(Gpu, _textures[i].OrNone() ?? GpuTexture.PlainTexture(_textureProperties[i]),
                readsMipmaps: _shader.Name != Shaders.PanoramicSky);
            gl.ActiveTexture(TextureUnit.Texture0 + GpuPrograms.FirstMaterialUnit + i);
            gl.BindTexture(texture.Target, texture.Id);
        }
    }

    public override void Free() => _block.Dispose();

    private void Refresh((int, int, int) versions)
    {
        Versions = versions;
        // A lamp may flicker in every frame, and only its numbers change.
        var look = (_programs.Version, _material.LookVersion, _overrides?.TextureVersion ?? 0, IsMatt());
        if (look != _look) RefreshLook();
        _look = look;
        MaterialLayout.Fill(_shader, _valueOf, ref _numbers);
        _block.Write<float>(_numbers, BufferUsageARB.DynamicDraw);
    }

    private void RefreshLook()
    {
        if (Shaders.Find(_material.Shader) is { } found) _shader = found;
        else
        {
            Log.Error($"{_material} wants the shader {_material.Shader}, which does not exist.");
            _shader = Shaders.Find(Shaders.Error)
                ?? throw new InvalidOperationException($"The shader {Shaders.Error} is missing from content/shaders.");
        }
        Array.Clear(_variants);
        _keywords = string.Join(' ', _shader.Keywords.Where(_material.HasKeyword).Concat(_shader.IsLit ? Shortcuts() : []));

        var blended = _material.HasKeyword(Shader.BlendKeyword);
        var cutOut = _material.HasKeyword(Shader.CutOutKeyword);
        Blending = blended && _shader.Blending == Blending.None ? Blending.Alpha : _shader.Blending;
        var earliest = blended ? Shader.BlendedQueue : cutOut ? Shader.CutOutQueue : 0;
        Queue = _material.RenderQueue >= 0 ? _material.RenderQueue : Math.Max(_shader.Queue, earliest);
        Culling = _material.HasKeyword(Shader.DoubleSidedKeyword) ? Culling.None : _shader.Culling;
        TestsDepth = _shader.TestsDepth;
        CastsShadows = _shader.CastsShadows && Blending == Blending.None;
        MovesVertices = _shader.MovesVertices;
        ReadsDepth = _shader.ReadsDepth;
        _hasPlainShadow = !cutOut && !MovesVertices;

        _textureProperties = [.. _shader.Properties.Where(property => property.IsTexture)];
        _textures = [.. _textureProperties.Select(TextureFor)];
    }

    /// <summary>What lets a lit shader leave out work. "HAS_MainTex" and its like tell which textures are worth reading.</summary>
    private IEnumerable<string> Shortcuts()
    {
        if (IsMatt()) yield return "MATT";
        foreach (var property in _shader.Properties)
            if (property.IsTexture && TextureFor(property) != null) yield return "HAS" + property.Name;
    }

    /// <summary>So rough that nobody sees what it mirrors, which is the dearest part of its light.</summary>
    private bool IsMatt() => ValueOf("roughnessFactor")?.X >= 0.8f && !(ValueOf("metallicFactor")?.X > 0)
        && !_material.HasKeyword("_METALLICGLOSSMAP");

    private Vector4? ValueOf(string property) =>
        _overrides != null && _overrides.Numbers.TryGetValue(property, out var own) ? own
        : _material.Values.TryGetValue(property, out var value) ? value : null;

    /// <summary>A flat picture where a cube is wanted, or the other way round, cannot be bound.</summary>
    private Texture? TextureFor(ShaderProperty property)
    {
        var texture = _overrides?.Textures.GetValueOrDefault(property.Name).OrNone() ?? _material.Textures.GetValueOrDefault(property.Name);
        return texture is CubeTexture == (property.Kind == ShaderPropertyKind.Cube) ? texture : null;
    }
}

/*
 * Assembles GLSL from the shared library and a shader's own text, compiles it, and keeps the
 * program for each combination asked for. Find looks in the cache first, and on a miss goes
 * through Build, which has Assemble write both stages and then ties textures and blocks to the
 * fixed places below. Refresh empties the cache when the texts have changed; the new Version tells
 * materials to ask for their programs again.
 */
using System.Text;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>Turns shader texts into programs of the GPU: one for each combination of keywords and flags that is used.</summary>
internal sealed class GpuPrograms(Gpu gpu) : IDisposable
{
    // Places that every program and everyone who draws agree on.
    public const int SceneBlock = 0, MaterialBlock = 1;
    /// <summary>
    /// Texture units. FirstMaterialUnit has to stay above the others, because a material's textures
    /// take the units from there upwards.
    /// </summary>
    public const int ObjectsUnit = 0, ShapesUnit = 1, ShadowUnit = 2, SkyUnit = 3, DepthUnit = 4;
    public const int RoomLightUnit = 5, RoomSideUnit = 6, SceneValuesUnit = 7, MaterialValuesUnit = 8, FirstMaterialUnit = 9;

    private static readonly (string Name, int Unit)[] SceneTextures =
        [("objects", ObjectsUnit), ("shapes", ShapesUnit), ("sunShadow", ShadowUnit), ("skyPicture", SkyUnit), ("solidDepth", DepthUnit),
         ("roomLight", RoomLightUnit), ("roomSide", RoomSideUnit), ("SceneValues", SceneValuesUnit),
         ("MaterialValues", MaterialValuesUnit)];

    /// <summary>
    /// Several keys may hold the same program, since the error shader stands in for each that
    /// fails.
    /// </summary>
    private readonly Dictionary<(Shader, string Keywords, ShaderFlags, Lighting), uint> _programs = [];

    /// <summary>Of the texts that the programs were made from. A program from another version is gone.</summary>
    public int Version { get; private set; }

    /// <summary>Of the scene that is drawn now.</summary>
    public Lighting Lighting { get; set; }

    /// <summary>Compiles on first use. A text that does not compile is logged once, and the error shader stands in.</summary>
    public uint Find(Shader shader, string keywords, ShaderFlags flags)
    {
        // Programs without lighting share one entry, so a change of the scene's light does not
        // compile them again.
        var lighting = shader.IsLit && !flags.HasFlag(ShaderFlags.DepthOnly) ? Lighting : Lighting.None;
        var key = (shader, keywords, flags, lighting);
        if (_programs.TryGetValue(key, out var program)) return program;
        program = Build(shader, keywords, flags, lighting);
        // The test of the name ends the recursion when the error shader itself fails. The 0 is
        // then stored like any program, so the failure is not repeated on each call.
        if (program == 0 && shader.Name != Shaders.Error && Shaders.Find(Shaders.Error) is { } error) program = Find(error, "", flags);
        return _programs[key] = program;
    }

    /// <summary>Between frames: drops all programs when the texts have changed, and says whether they had.</summary>
    public bool Refresh()
    {
        var version = Shaders.CurrentVersion();
        if (version == Version) return false;
        Version = version;
        Dispose();
        return true;
    }

    public void Dispose()
    {
        // One program may stand under several keys and must be deleted once.
        foreach (var program in _programs.Values.Distinct()) gpu.GL.DeleteProgram(program);
        _programs.Clear();
    }

    private uint Build(Shader shader, string keywords, ShaderFlags flags, Lighting lighting)
    {
        var gl = gpu.GL;
        var (vertex, fragment) = Assemble(shader, keywords, flags, lighting);
        var program = gl.CreateProgram();
        // A single & compiles both stages even if the first fails, so that the errors of both are
        // logged.
        var complete = Add(program, ShaderType.VertexShader, vertex, shader) & Add(program, ShaderType.FragmentShader, fragment, shader);
        if (complete)
        {
            gl.LinkProgram(program);
            gl.GetProgram(program, ProgramPropertyARB.LinkStatus, out var linked);
            complete = linked != 0;
            if (!complete) Log.Error($"The shader {shader.File} does not fit together. {gl.GetProgramInfoLog(program).Trim()}");
        }
        if (!complete)
        {
            gl.DeleteProgram(program);
            return 0;
        }

        // Uniforms are set on the program in use. A name that the program does not have gives
        // location -1, which GL ignores.
        gl.UseProgram(program);
        foreach (var (name, unit) in SceneTextures) gl.Uniform1(gl.GetUniformLocation(program, name), unit);
        // Counts each texture property, even one that the compiler dropped, because
        // GpuMaterial.Bind goes by the place in the list: the third texture is on unit 11 either
        // way.
        var next = FirstMaterialUnit;
        foreach (var property in shader.Properties)
            if (property.IsTexture) gl.Uniform1(gl.GetUniformLocation(program, property.Name), next++);
        BindBlock(program, "Scene", SceneBlock);
        BindBlock(program, "Material", MaterialBlock);
        return program;
    }

    private void BindBlock(uint program, string name, int place)
    {
        var block = gpu.GL.GetUniformBlockIndex(program, name);
        // MaxValue is GL's answer for a block that the program does not have.
        if (block != uint.MaxValue) gpu.GL.UniformBlockBinding(program, block, (uint)place);
    }

    private bool Add(uint program, ShaderType stage, string text, Shader shader)
    {
        var gl = gpu.GL;
        var part = gl.CreateShader(stage);
        gl.ShaderSource(part, text);
        gl.CompileShader(part);
        gl.GetShader(part, ShaderParameterName.CompileStatus, out var done);
        if (done != 0) gl.AttachShader(program, part);
        // Messages count lines as "1:LINE" for the shader's own text, and "0:LINE" for the library.
        else Log.Error($"The shader {shader.File} does not compile. {gl.GetShaderInfoLog(part).Trim()}");
        // An attached shader is merely marked here and lives until its program is deleted.
        gl.DeleteShader(part);
        return done != 0;
    }

    private (string Vertex, string Fragment) Assemble(Shader shader, string keywords, ShaderFlags flags, Lighting lighting)
    {
        // GLSL wants the version before all else, and the defines have to precede the library
        // texts that test them.
        var head = new StringBuilder("#version 330 core\n");
        foreach (var keyword in keywords.Split(' ', StringSplitOptions.RemoveEmptyEntries)) head.Append($"#define {keyword}\n");
        foreach (var flag in Enum.GetValues<ShaderFlags>())
            if (flag != ShaderFlags.None && flags.HasFlag(flag)) head.Append($"#define {NameOf(flag)}\n");
        foreach (var need in Enum.GetValues<Lighting>())
            if (need != Lighting.None && lighting.HasFlag(need)) head.Append($"#define {need.ToString().ToUpperInvariant()}\n");
        var (scene, material) = (Shaders.Library("scene"), MaterialLayout.Declare(shader));
        head.Append(scene).Append(material);

        var ownVertex = shader.MovesVertices;
        var vertex = new StringBuilder().Append(head);
        // The shader's text goes into both stages, and these defines, which the fragment stage
        // does not get, tell it which one it is in.
        if (ownVertex) vertex.Append("#define VERTEX\n#define HAS_VERTEX\n");
        vertex.Append(Shaders.Library("vertex"));
        if (ownVertex) vertex.Append("#line 1 1\n").Append(shader.Text);

        var fragment = new StringBuilder().Append(head);
        if (gpu.ReadsUniformsSlowly)
            fragment.Append(ValueBlock.DeclareCopies("Scene", scene)).Append(ValueBlock.DeclareCopies("Material", material));
        fragment.Append(Shaders.Library("fragment"));
        // Solid things throw the same shadow whatever they are made of.
        if (flags.HasFlag(ShaderFlags.DepthOnly) && !keywords.Contains(Shader.CutOutKeyword)) fragment.Append("void main() { }\n");
        else
        {
            if (shader.IsLit) fragment.Append(Shaders.Library("lighting"));
            fragment.Append("#line 1 1\n").Append(shader.Text);
            // The copies have to be filled before fragment() reads them.
            fragment.Append("\nvoid main() { ").Append(gpu.ReadsUniformsSlowly ? "copyScene(); copyMaterial(); " : "");
            // For depth alone the returned colour is dropped, but a cut-out shader still has to
            // run to leave out its holes.
            fragment.Append(flags.HasFlag(ShaderFlags.DepthOnly) ? "fragment(); }\n" : "pixel = fragment(); }\n");
        }
        return (vertex.ToString(), fragment.ToString());
    }

    /// <summary>
    /// Plain upper case would give DEPTHONLY; the others need no underscore, so Bones becomes
    /// BONES.
    /// </summary>
    private static string NameOf(ShaderFlags flag) => flag == ShaderFlags.DepthOnly ? "DEPTH_ONLY" : flag.ToString().ToUpperInvariant();
}

/*
 * Checks how the reader treats things found in files from other tools: extensions, whole-number
 * vertices, lost pictures, instances, levels of detail and see-through materials. The glTF text is
 * written by hand through _file. A test first adds its own number lists there and places the
 * returned numbers in the text; Triangle then adds one simple mesh and writes the whole. The bytes
 * go through Read, ErrorOf or Resources, and the test looks at the materials, meshes or objects
 * that come out.
 */
using System.Globalization;
using System.Numerics;
using System.Text;
using Kovra.Engine;

namespace Kovra.Tests.Models;

public sealed class ModelsFromToolsTest : IDisposable
{
    private readonly TestWorld _test = new();
    /// <summary>
    /// Collects the lists of one test. xUnit makes a new object of this class for each case, so
    /// numbering starts afresh every time.
    /// </summary>
    private readonly HandMadeModel _file = new();

    public void Dispose() => _test.Dispose();

    [Fact]
    public void Pictures_are_found_by_escaped_names_and_keep_their_sampler_and_a_missing_one_is_a_checkerboard()
    {
        // Real files are needed here, because the model names its picture relative to its own
        // folder. The file has a space in its name where the model says %20.
        var folder = Directory.CreateDirectory(Path.Combine(_test.World.Data.Path, "duck")).FullName;
        File.WriteAllBytes(Path.Combine(folder, "Duck skin.png"), PictureFile.ToPng(new Picture(3, 3)));
        File.WriteAllBytes(Path.Combine(folder, "duck.gltf"), _file.Write("""
            "images": [{ "uri": "Duck%20skin.png" }, { "uri": "lost.png" }],
            "samplers": [{ "wrapS": 33648, "wrapT": 33071, "magFilter": 9728 }],
            "textures": [{ "source": 0, "sampler": 0 }, { "source": 1 }],
            "materials": [{ "pbrMetallicRoughness": { "baseColorTexture": { "index": 0 } }, "emissiveTexture": { "index": 1 } }]
            """));
        // Announced before reading. A lost picture is reported but does not stop the model from
        // loading.
        _test.ExpectError("duck.gltf: Its picture \"lost.png\" cannot be shown. It is missing.");
        var material = Model.ReadFile(Path.Combine(folder, "duck.gltf")).Result!.Materials[0];
        var skin = material.GetTexture(Material.MainTexture)!;
        // The numbers in the sampler come back as Mirror for 33648, Clamp for 33071 and Sharp for
        // 9728. Both directions differ on purpose, so that mixing them up is noticed.
        Assert.Equal((3, TextureWrap.Mirror, TextureWrap.Clamp, TextureFilter.Sharp),
            (skin.Width, skin.Wrap, skin.VerticalWrap, skin.Filter));
        Assert.Equal(PictureFile.Checkerboard().Pixels, ((Picture)material.GetTexture("_EmissionMap")!).Pixels);
    }

    [Fact]
    public void Specular_and_glossiness_keep_their_colour_and_a_picture_may_be_turned()
    {
        // TOOL_notes is used but not required, so the reader may pass over it. The glossiness
        // extension is required and must be understood.
        var model = Read(Triangle("""
            "nodes": [{ "mesh": 0 }], "textures": [{ }],
            "extensionsUsed": ["KHR_materials_pbrSpecularGlossiness", "KHR_texture_transform", "TOOL_notes"],
            "extensions": { "TOOL_notes": { } }, "extensionsRequired": ["KHR_materials_pbrSpecularGlossiness"],
            "materials": [{ "extensions": { "KHR_materials_pbrSpecularGlossiness": {
              "diffuseFactor": [1, 0, 0, 1], "glossinessFactor": 0.75,
              "diffuseTexture": { "index": 0, "extensions": { "KHR_texture_transform": { "rotation": 1.5707964 } } } } } }]
            """, more: """, "material": 0"""));
        // Roughness is the opposite of glossiness: 1 - 0.75 = 0.25. The second vertex shows the
        // turn together with the flip of rows: its v of -1 becomes 1 - (-1) = 2.
        var material = model.Materials[0];
        Assert.Equal((0, 0.25f), (material.GetColor(Material.MainColor).G, material.GetFloat("roughnessFactor")));
        // In the file a quarter turn takes (1, 0) to (0, -1), and rows count downwards.
        Assert.True(Vector2.Distance(new Vector2(0, 2), model.Meshes[0].TextureCoordinates[1]) < 0.001f);
    }

    [Fact]
    public void Vertices_may_be_whole_numbers()
    {
        // The numbers are taken as they are, not as fractions of 65535. The object's scale brings
        // them to size: 400 * 0.01 = 4 and 200 * 0.01 = 2.
        var places = _file.Whole("VEC3", 0, 0, 0, 400, 0, 0, 0, 200, 0);
        var sail = Read(_file.Write($$"""
            "extensionsUsed": ["KHR_mesh_quantization"], "extensionsRequired": ["KHR_mesh_quantization"],
            "nodes": [{ "mesh": 0, "scale": [0.01, 0.01, 0.01] }],
            "meshes": [{ "primitives": [{ "attributes": { "POSITION": {{places}} } }] }]
            """)).Template.Instantiate();
        Assert.Equal(new Vector3(4, 2, 0), sail.FindInChildren<MeshRenderer>()!.Bounds.Size);
    }

    [Fact]
    public void Each_instance_is_an_object()
    {
        // Two places for one mesh. Each is added to the object's own (0, 1, 0), so (0, 0, 2) ends
        // at (0, 1, 2).
        var places = _file.Floats("VEC3", 0, 0, 2, 0, 0, 4);
        var fence = Read(Triangle($$"""
            "extensionsUsed": ["EXT_mesh_gpu_instancing"], "nodes": [{ "mesh": 0, "translation": [0, 1, 0],
              "extensions": { "EXT_mesh_gpu_instancing": { "attributes": { "TRANSLATION": {{places}} } } } }]
            """)).Template.Instantiate();
        Assert.Equal([new(0, 1, 2), new(0, 1, 4)], fence.FindAllInChildren<MeshRenderer>().Select(post => post.Transform.Position));
    }

    [Fact]
    public void A_mesh_is_found_by_its_object_and_a_star_is_all_of_them_in_their_places()
    {
        // Both objects share one mesh with a different name, so looking for "Floor" among mesh
        // names would find nothing.
        var studio = Triangle(""" "nodes": [{ "name": "Floor", "mesh": 0 }, { "name": "Shelf", "mesh": 0, "translation": [0, 0, 5] }] """);
        var resources = new Resources(new TestFiles(("studio.gltf", Encoding.UTF8.GetString(studio))));
        Assert.Equal("Plane.001", resources.Load<Mesh>("studio#Floor")!.Name);
        var whole = resources.Load<Mesh>("studio#*")!;
        // The star joins both triangles into one mesh of six corners. Its depth of 5 proves that
        // the shelf's place was applied to the vertices.
        Assert.Equal((6, new Vector3(1, 1, 5)), (whole.Triangles[0].Length, whole.Bounds.Size));
    }

    [Fact]
    public void Glass_is_seen_through_and_a_missing_picture_is_chequered_only_where_it_is_a_colour()
    {
        // Full transmission is shown as blending with an opacity of 0.25. The lost picture serves
        // as both normal map and glow: as a normal map it is dropped, since a chequered pattern
        // there would be read as directions. Variants are required by the file, yet it must still
        // load.
        var glass = Read(Triangle("""
            "extensionsUsed": ["KHR_materials_transmission", "KHR_materials_variants"], "extensionsRequired": ["KHR_materials_variants"],
            "extensions": { "KHR_materials_variants": { "variants": [{ "name": "Red" }] } },
            "nodes": [{ "mesh": 0 }], "images": [{ "uri": "lost.png" }], "textures": [{ "source": 0 }],
            "materials": [{ "extensions": { "KHR_materials_transmission": { "transmissionFactor": 1 } },
              "normalTexture": { "index": 0 }, "emissiveTexture": { "index": 0 } }]
            """, more: """, "material": 0""")).Materials[0];
        Assert.Equal((true, 0.25f), (glass.HasKeyword(Shader.BlendKeyword), glass.GetColor(Material.MainColor).A));
        Assert.False(glass.HasKeyword("_NORMALMAP"));
        Assert.NotNull(glass.GetTexture("_EmissionMap"));
    }

    /// <summary>
    /// With MASK, whatever lies below the cutoff is not drawn; glTF sets it to 0.5 unless told
    /// otherwise, so 0.4 leaves nothing. BLEND at 0.01 is faint but still there, and OPAQUE ignores
    /// the opacity.
    /// </summary>
    [Theory]
    [InlineData(0, "BLEND", false)]
    [InlineData(0.4f, "MASK", false)]
    [InlineData(0.01f, "BLEND", true)]
    [InlineData(0, "OPAQUE", true)]
    public void A_model_is_refused_if_all_of_it_is_see_through(float opacity, string mode, bool isShown)
    {
        // The invariant culture keeps the decimal point. A comma would break the JSON on some
        // machines.
        var file = Triangle($$"""
            "nodes": [{ "mesh": 0 }], "materials": [{ "alphaMode": "{{mode}}", "pbrMetallicRoughness": {
              "baseColorFactor": [1, 1, 1, {{opacity.ToString(CultureInfo.InvariantCulture)}}] } }]
            """, more: """, "material": 0""");
        Assert.Equal(isShown ? "" : ModelErrors.NothingToSee, ErrorOf(file, "ghost.gltf"));
    }

    /// <summary>
    /// Opacity comes from three sources: the material's factor, the picture's pixels and the
    /// colours of the vertices. One of them below 1 is enough to keep blending.
    /// </summary>
    [Theory]
    [InlineData(1, 1, 1, true)]
    [InlineData(0.5f, 1, 1, false)]
    [InlineData(1, 0.5f, 1, false)]
    [InlineData(1, 1, 0.5f, false)] // The soft shadows of rooms.
    public void A_thing_that_is_said_to_be_see_through_is_solid_where_nothing_is(float factor, float pixel, float corner, bool isSolid)
    {
        // Only the second pixel varies: 0.5 becomes 127 of 255. One such pixel must count,
        // although the first one is solid.
        var picture = new Picture(2, 1, [255, 255, 255, 255, 255, 255, 255, (byte)(pixel * 255)]);
        var places = _file.Floats("VEC3", 0, 0, 0, 1, 0, 0, 0, 1, 0);
        var colors = _file.Floats("VEC4", 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, corner);
        var material = Read(_file.Write(FormattableString.Invariant($$"""
            "nodes": [{ "mesh": 0 }], "textures": [{ "source": 0 }],
            "images": [{ "uri": "data:image/png;base64,{{Convert.ToBase64String(PictureFile.ToPng(picture))}}" }],
            "materials": [{ "alphaMode": "BLEND", "pbrMetallicRoughness": {
              "baseColorFactor": [1, 1, 1, {{factor}}], "baseColorTexture": { "index": 0 } } }],
            "meshes": [{ "primitives": [{ "attributes": { "POSITION": {{places}}, "COLOR_0": {{colors}} }, "material": 0 }] }]
            """))).Materials[0];
        Assert.Equal(!isSolid, material.HasKeyword(Shader.BlendKeyword));
    }

    [Fact]
    public void An_animation_that_cannot_be_read_is_left_out()
    {
        // Index 1 says which key of the sparse list is filled in: (0, 0, 0, 0) is followed by the
        // first of the turns, (0, 0, 0, 1). These lists must exist before Sparse is called, since
        // it refers to them by number.
        var (times, turns, index) = (_file.Floats("SCALAR", 0, 1), _file.Floats("VEC4", 0, 0, 0, 1, 0, 1, 0, 0), _file.Whole("SCALAR", 1));
        var top = Read(Triangle($$"""
            "nodes": [{ "mesh": 0 }], "animations": [{{Move("Sparse", _file.Sparse("VEC4", 2, index, turns))}}, {{Move("Spin", turns)}}]
            """));
        // One clip that cannot be read costs neither the other clip nor the model.
        Assert.Equal("Spin", Assert.Single(top.Clips).Name);

        string Move(string name, int output) => $$"""
            { "name": "{{name}}", "samplers": [{ "input": {{times}}, "output": {{output}} }],
              "channels": [{ "sampler": 0, "target": { "node": 0, "path": "rotation" } }] }
            """;
    }

    [Fact]
    public void Of_several_levels_of_detail_the_finest_is_shown()
    {
        // Seat_LOD1 gives way to Seat_LOD0. Back.lod2 stays, as it has no finer version, and Clod1
        // and Clod2 stay because no mark separates "lod" from the rest of the name.
        var chair = Read(Triangle("""
            "nodes": [{ "name": "Chair", "children": [1, 2, 3, 4, 5] },
              { "name": "Seat_LOD1", "mesh": 0 }, { "name": "Seat_LOD0", "mesh": 0 }, { "name": "Back.lod2", "mesh": 0 },
              { "name": "Clod1", "mesh": 0 }, { "name": "Clod2", "mesh": 0 }]
            """)).Template.Instantiate();
        Assert.Equal(["Seat_LOD0", "Back.lod2", "Clod1", "Clod2"], chair.FindAllInChildren<MeshRenderer>().Select(part => part.Name));
    }

    [Fact]
    public void A_web_page_in_place_of_a_model_is_one_line()
    {
        // The ending promises a binary model, so the content has to be judged. Details may follow
        // the sentence, hence StartsWith.
        Assert.StartsWith(ModelErrors.NoModel, ErrorOf("<html>"u8.ToArray(), "sign.glb"));
    }

    /// <summary>Not awaited: it would resume on the main loop of this test's world, which nobody steps.</summary>
    private static string? ErrorOf(byte[] file, string name) => Model.TryRead(file, name).Result.Error;

    private static Model Read(byte[] file) => Model.Read(file, "thing.gltf").Result!;

    /// <summary>
    /// One triangle without an index list. The text in more goes inside the primitive after its
    /// attributes, so it must start with a comma. Lists the caller added earlier keep their
    /// numbers, because these two come after them.
    /// </summary>
    private byte[] Triangle(string content, string more = "")
    {
        var (positions, coordinates) = (_file.Floats("VEC3", 0, 0, 0, 1, 0, 0, 0, 1, 0), _file.Floats("VEC2", 0, 0, 1, 0, 0, 1));
        return _file.Write($$"""
            {{content}}, "meshes": [{ "name": "Plane.001",
              "primitives": [{ "attributes": { "POSITION": {{positions}}, "TEXCOORD_0": {{coordinates}} }{{more}} }] }]
            """);
    }
}

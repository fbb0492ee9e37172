/*
 * Gives Model.TryRead files that are broken, or that ask for far more work than their size
 * suggests, and checks the error it returns. Most inputs are glTF text put together by Write, with
 * Times and Each repeating entries and Claimed promising long lists without data. AssertReadWithin
 * also limits the processor time, because a refusal that comes late is no help. A few tests guard
 * the other side: heavy but honest files must still be read, with an empty error.
 */
using System.Text;
using Kovra.Engine;

namespace Kovra.Tests.Models;

public sealed class HarmfulModelsTest
{
    /// <summary>
    /// A scene with one object that shows mesh 0. The meshes have to be supplied by the text around
    /// it.
    /// </summary>
    private const string OneObject = """ "scenes": [{ "nodes": [0] }], "nodes": [{ "mesh": 0 }] """;

    /// <summary>
    /// Maps a file name, whose ending tells the format, to a maker of its bytes and a piece of the
    /// expected error. Makers are functions, so a large file is built only when its own case runs.
    /// Several cases stay below one limit to reach another: the short chain has 301 objects, far
    /// fewer than 5,000, but too many levels. The shapes case claims 60 times 999,999 vertices, and
    /// the shared mesh has 10,000 triangles shown 1000 times, which makes 10,000,000.
    /// </summary>
    private static readonly Dictionary<string, (Func<byte[]> Make, string Line)> Files = new()
    {
        ["empty.fbx"] = (() => [], "It is empty."),
        ["points.obj"] = (() => "v 0 0 0\nv 1 0 0\nv 0 1 0\np 1 2 3\n"u8.ToArray(), "only points or lines"),
        ["line.obj"] = (() => "v 0 0 0\nv 1 2 3\nv -1 -2 -3\nf 1 2 3\n"u8.ToArray(), ModelErrors.NothingToSee),
        ["cut.glb"] = (() => [.. "glTF"u8, 2, 0, 0, 0, 99, 0, 0, 0, 255, 255, 255, 255, .. "JSON{}"u8], "It is cut off."),
        ["long chain.gltf"] = (() => Chain(50_000), "more than 5,000 objects"),
        ["short chain.gltf"] = (() => Chain(300), "more than 128 levels"),
        ["circle.gltf"] = (() => Write(""" "nodes": [{ "children": [1] }, { "children": [0] }] """), "levels"),
        ["twins.gltf"] = (() => Write(""" "nodes": [{ "children": [1, 1] }, { }] """), "do not form a tree"),
        ["shapes.gltf"] = (() => Write($$"""
            {{OneObject}}, {{Claimed(999_999)}},
            "meshes": [{ "primitives": [{ "attributes": { "POSITION": 0 }, "targets": [{{Times(60, """{ "POSITION": 0 }""")}}] }] }]
            """), "more than 2,000,000 vertices in blend shapes"),
        ["one mesh everywhere.gltf"] = (() => Write($$"""
            "nodes": [{{Times(1000, """{ "mesh": 0 }""")}}], {{Claimed(30_000)}},
            "meshes": [{ "primitives": [{ "attributes": { "POSITION": 0 } }] }]
            """), "more than 1,000,000 triangles"),
        ["keys.gltf"] = (() => Write($$"""
            "nodes": [{ }], {{Claimed(2_000_000_000)}}, "animations": [{ "samplers": [{ "input": 0, "output": 0 }],
              "channels": [{ "sampler": 0, "target": { "node": 0, "path": "scale" } }] }]
            """), "animation keys"),
        ["far away.gltf"] = (() => Write(""" "nodes": [{ "translation": [3e38, 3e38, 0] }] """), "NaN or infinity"),
        ["ktx.gltf"] = (() => Write(""" "extensionsRequired": ["KHR_texture_basisu"] """), "Export it with PNG, JPEG or WebP"),
        ["avif.gltf"] = (() => Write(""" "extensionsRequired": ["EXT_texture_avif"] """), "Export it with PNG, JPEG or WebP"),
        ["forged log line.gltf"] = (() => Write(""" "extensionsRequired": ["a\nb"] """), "(a b)"),
    };

    /// <summary>
    /// Only names are handed to the test runner. The test looks up the rest, so a new entry in
    /// Files is tested without further changes.
    /// </summary>
    public static TheoryData<string> Names => [.. Files.Keys];

    [Theory, MemberData(nameof(Names))]
    public async Task It_is_refused_in_one_line(string name) =>
        Assert.Contains(Files[name].Line, (await Model.TryRead(Files[name].Make(), name)).Error);

    [Fact]
    public async Task A_small_file_whose_parts_all_unpack_the_same_megabyte_is_refused_at_once()
    {
        // Each part points at the same 1,048,576 bytes, so unpacking them once per part would mean
        // working through about 1.5 GB.
        const int parts = 1500, packed = 1 << 20;
        const string part = """
            { "attributes": { "POSITION": 0 }, "indices": 0,
              "extensions": { "KHR_draco_mesh_compression": { "bufferView": 0, "attributes": { "POSITION": 0 } } } }
            """;
        var file = Write($$"""
            {{OneObject}}, {{Claimed(60_000)}}, "extensionsRequired": ["KHR_draco_mesh_compression"],
            "buffers": [{ "byteLength": {{packed}}, "uri": "data:;base64,{{Convert.ToBase64String(new byte[packed])}}" }],
            "bufferViews": [{ "buffer": 0, "byteLength": {{packed}} }], "meshes": [{ "primitives": [{{Times(parts, part)}}] }]
            """);
        await AssertReadWithin(1, file, ModelErrors.Draco);
    }

    /// <summary>
    /// The first two cases hold the same 30,000 triangles: 15,000 sheets of two in one object, or
    /// 15 sheets in each of 1000 objects at the same place. That is far below the limit of
    /// 1,000,000 triangles, so the refusal must come from how they lie behind each other.
    /// </summary>
    [Theory]
    [InlineData(15_000, 1, 0)]
    [InlineData(15, 1000, 0)]
    [InlineData(15_000, 1, 1000)] // A speck far away makes the whole model large.
    public async Task A_pile_of_sheets_that_would_stop_the_picture_is_refused_at_once(int sheets, int objects, float speckAt) =>
        await AssertReadWithin(1, Pile(sheets, objects, speckAt), ModelErrors.TooComplex);

    /// <summary>
    /// The lower side of the same limit: 250 sheets must pass. Success is an empty error, not null.
    /// </summary>
    [Fact]
    public async Task Hair_and_trees_have_fewer_layers_than_that() =>
        Assert.Equal("", (await Model.TryRead(Pile(250, 1, 0), "hair.gltf")).Error);

    [Fact]
    public async Task A_file_that_is_all_names_is_read_in_no_time()
    {
        // Four letters of two bytes each, 25,000 times, make a name of 200,000 bytes. With 324
        // objects the file has about 65 million bytes of names, yet few enough objects to be
        // accepted.
        var name = string.Concat(Enumerable.Repeat("سلام", 25_000));
        var file = Write($$""" "nodes": [{{Times(324, $$"""{ "name": "{{name}}" }""")}}] """);
        await AssertReadWithin(2, file, "");
    }

    [Fact]
    public void Its_sender_is_told_the_first_sentence_alone()
    {
        // Reflection brings in new messages by itself. It needs the public fields of ModelErrors
        // to be string constants: GetRawConstantValue throws for any other field.
        foreach (var field in typeof(ModelErrors).GetFields())
        {
            var sentence = (string)field.GetRawConstantValue()!;
            Assert.Equal(sentence, ModelErrors.SentenceOf(sentence + " (More for the log.)"));
        }
    }

    [Fact]
    public async Task An_fbx_file_that_is_too_much_for_the_importer_ends_only_the_child()
    {
        // The blocks are opened 40,000 deep and never closed. Either ending is accepted, a crash
        // of the importer or its complaint, as long as this process lives on to report it.
        var nested = "; FBX 7.4.0 project file\n" + string.Concat(Enumerable.Repeat("A: {\n", 40_000));
        Assert.Matches("crashed|damaged", (await Model.TryRead(Encoding.ASCII.GetBytes(nested), "nested.fbx")).Error);
    }

    [Fact]
    public async Task A_curve_that_lasts_for_ages_has_few_keys()
    {
        var file = new HandMadeModel();
        // A cubic spline has three vectors for each key: incoming tangent, value and outgoing
        // tangent. Two times therefore need six vectors, with the values (1, 1, 1) and (2, 2, 2).
        // Keys set at a fixed rate over 1e30 seconds would never end.
        var (times, places) = (file.Floats("SCALAR", 0, 1e30f), file.Floats("VEC3", 0, 0, 0, 1, 1, 1, 0, 0, 0, 0, 0, 0, 2, 2, 2, 0, 0, 0));
        var read = await Model.TryRead(file.Write($$"""
            "nodes": [{ }], "animations": [{ "samplers": [{ "input": {{times}}, "output": {{places}}, "interpolation": "CUBICSPLINE" }],
              "channels": [{ "sampler": 0, "target": { "node": 0, "path": "translation" } }] }]
            """), "slow.gltf");
        Assert.Equal("", read.Error);
    }

    [Fact]
    public async Task Many_large_pictures_are_scaled_down_to_fit()
    {
        // At four bytes a pixel each picture takes 16 MB, 112 MB together. Halving both sides
        // brings that down to 28 MB. All seven must shrink, not only the last ones.
        const int count = 7;
        var image = $$"""{ "uri": "data:image/png;base64,{{Convert.ToBase64String(PictureFile.ToPng(new Picture(2048, 2048)))}}" }""";
        var model = (await Model.TryRead(Write($$"""
            "images": [{{Times(count, image)}}], "textures": [{{Each(count, i => $$"""{ "source": {{i}} }""")}}],
            "materials": [{{Each(count, i => $$"""{ "emissiveTexture": { "index": {{i}} } }""")}}]
            """), "wallpaper.gltf")).Value!;
        Assert.All(model.Materials, material => Assert.Equal(1024, material.GetTexture("_EmissionMap")!.Width));
    }

    /// <summary>Counts the time of the processor: on a busy machine the clock runs on while others work.</summary>
    private static async Task AssertReadWithin(double seconds, byte[] file, string error)
    {
        // This covers all threads of the process, so work that the reader hands to others counts
        // too.
        var before = Environment.CpuUsage.TotalTime;
        // Details in brackets are cut off, so callers pass only the first sentence. An empty error
        // stays empty.
        Assert.Equal(error, (await Model.TryRead(file, "thing.gltf")).Error?.Split(" (")[0]);
        Assert.InRange((Environment.CpuUsage.TotalTime - before).TotalSeconds, 0, seconds);
    }

    /// <summary>
    /// No lists are added to the new HandMadeModel, so it writes no buffers or accessors itself and
    /// the content may bring its own.
    /// </summary>
    private static byte[] Write(string content) => new HandMadeModel().Write(content);

    /// <summary>
    /// Object i has object i + 1 as its child, and the empty one at the end closes the chain, which
    /// makes length + 1 objects.
    /// </summary>
    private static byte[] Chain(int length) => Write($$""" "nodes": [{{Each(length, i => $$"""{ "children": [{{i + 1}}] }""")}}, { }] """);

    /// <summary>Squares of a metre, a hundredth of a millimetre apart.</summary>
    private static byte[] Pile(int sheets, int objects, float speckAt)
    {
        var file = new HandMadeModel();
        var places = Enumerable.Range(0, sheets).Select(i => i * 1e-5f)
            .SelectMany(z => (float[])[0, 0, z, 1, 0, z, 1, 1, z, 0, 0, z, 1, 1, z, 0, 1, z]);
        // One triangle at x = speckAt stretches the bounds, to 1000 metres in the test, while the
        // pile stays one metre wide.
        if (speckAt > 0) places = places.Concat([speckAt, 0, 0, speckAt, 1, 0, speckAt, 0, 1]);
        return file.Write($$"""
            "nodes": [{{Times(objects, """{ "mesh": 0 }""")}}],
            "meshes": [{ "primitives": [{ "attributes": { "POSITION": {{file.Floats("VEC3", [.. places])}} } }] }]
            """);
    }

    /// <summary>Without a buffer a list is all zeros, however long it is.</summary>
    private static string Claimed(int count) => $$""" "accessors": [{ "componentType": 5126, "type": "VEC3", "count": {{count}} }] """;

    private static string Times(int count, string entry) => Each(count, _ => entry);

    private static string Each(int count, Func<int, string> entry) => string.Join(',', Enumerable.Range(0, count).Select(entry));
}

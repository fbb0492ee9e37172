/*
 * Checks how colours, meshes and materials can be written in text. The first test reads theme
 * colours through TextValue alone. The second loads a whole scene from files in memory, where a
 * material is either named or described in place, and reads the finished renderers back. Its third
 * object is wrong on purpose, and the other two must come out complete all the same.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Documents;

public sealed class LookOfThingsTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    [Theory]
    [InlineData("surface", "#1D2340")]
    [InlineData("quietText", "#A3ACC8")]
    [InlineData("night 60%", "#12162A99")]
    [InlineData("night 0.6", null)]
    [InlineData("night 160%", null)]
    [InlineData("surfase", null)]
    public void A_colour_of_the_theme_is_written_by_its_name(string text, string? hex)
    {
        Assert.Equal(hex != null, TextValue.TryRead(text, typeof(ByteColor), out var color));
        if (hex != null) Assert.Equal((ByteColor)Color.Parse(hex), color);
    }

    [Fact]
    public void A_thing_gets_its_body_and_its_material_in_the_document()
    {
        // Both mistakes stand on the same line of the document, and each has to be told.
        _test.ExpectError("Hall.scene.yaml(11): Wrong: The shader has no \"colour\". Did you mean \"color\"?");
        _test.ExpectError("Hall.scene.yaml(11): Wrong: Write the name of a mesh, or a body with its sizes in metres: { box: size }");
        var picture = PictureFile.ToPng(new Picture(4, 2));
        var scene = _test.World.Scenes.LoadNow("Hall", new Resources(new Files(picture, """
            objects:
              - name: Table
                MeshRenderer:
                  mesh: { box: [2, 0.5, 1] }
                  sharedMaterials: glass
              - name: Lamp
                MeshRenderer:
                  mesh: { cylinder: [0.1, 3] }
                  sharedMaterials: { color: "#FFB35C", emissionColor: "#FFFFFF", bumpMap: scratches }
              - name: Wrong
                MeshRenderer: { mesh: { box: [1, 2] }, sharedMaterials: [{ colour: red }] }
            """, """
            color: "#37D3BE80"
            roughnessFactor: 0.1
            mainTex: scratches
            mainTexTiling: 3
            """)).Load<SceneDocument>("Hall")!.Make);

        var table = scene.FindByPath("Table")!.Find<MeshRenderer>()!;
        Assert.Equal(new Vector3(2, 0.5f, 1), table.Mesh!.Bounds.Size);
        var glass = table.SharedMaterial!;
        // The colour ends in 80, an alpha below full, and that alone turns blending on.
        Assert.Equal(("glass", Shaders.Standard, 0.1f, true),
            (glass.Name, glass.Shader, glass.GetFloat("roughnessFactor"), glass.HasKeyword(Shader.BlendKeyword)));
        // The single number 3 serves for both directions, and the offset stays 0.
        Assert.Equal(new Vector4(3, 3, 0, 0), glass.GetVector(Material.TilingOf(Material.MainTexture)));
        // The width of 4 shows that "scratches" led to the picture itself.
        Assert.Equal(4, glass.GetTexture(Material.MainTexture)!.Width);

        var lamp = scene.FindByPath("Lamp")!.Find<MeshRenderer>()!;
        Assert.Equal(3, lamp.Mesh!.Bounds.Size.Y, 3);
        // No keyword is written in the document; the emission colour and the bump map switch them
        // on. Sorting keeps the order in the material from mattering.
        Assert.Equal(["_EMISSION", "_NORMALMAP"], lamp.SharedMaterial!.Keywords.Order());
    }

    private sealed class Files(byte[] picture, string hall, string glass) : IAssetSource
    {
        private readonly TestFiles _texts = new(("Hall.scene.yaml", hall), ("glass.material.yaml", glass));
        /// <summary>
        /// Implemented explicitly because a member cannot bear the name of its own class.
        /// </summary>
        IReadOnlyCollection<string> IAssetSource.Files => [.. _texts.Files, "scratches.png"];
        /// <summary>
        /// Opens a new stream each time, so that a second reader starts at the beginning.
        /// </summary>
        public Stream Open(string file) => file == "scratches.png" ? new MemoryStream(picture) : _texts.Open(file);
    }
}

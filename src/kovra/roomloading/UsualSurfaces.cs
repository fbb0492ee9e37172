/*
 * Hands the screen a fixed series of mesh and material pairs, so that each combination has been
 * met once before a room needs it. The meshes differ in the data they carry: colours alone,
 * colours with bones, and both with a blend shape. The materials differ in shader, roughness,
 * picture and keywords. Everything is made afresh in one call and no state is kept here.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>The kinds of surfaces that most rooms and people are made of, for the graphics device to get ready for.</summary>
internal static class UsualSurfaces
{
    private const float Matt = 1, Glossy = 0.4f;
    private const string WaterShader = "Kovra/Water";

    public static void Rehearse(Screen screen)
    {
        // Two bodies, because the blend shape goes on the face alone; with one shared mesh, the
        // case of bones without a blend shape would be lost.
        var (thing, body, face) = (Thing(), Body(), Body());
        face.BlendShapes = [new BlendShape(AvatarEyeBlink.BlinkLeftShape, face.Positions)];
        // Drivers make other code for pictures whose sides are powers of two.
        var (even, odd) = (new Picture(4, 4) { Mipmaps = true }, new Picture(6, 6) { Mipmaps = true });

        screen.Rehearse(thing, Lit(Matt, null));
        screen.Rehearse(thing, Lit(Matt, even));
        screen.Rehearse(thing, Lit(Matt, odd));
        screen.Rehearse(thing, Lit(Glossy, null));
        screen.Rehearse(thing, Lit(Glossy, odd));
        screen.Rehearse(thing, new Material(Shaders.PanoramicSky).SetTexture(Material.MainTexture, new Picture(4, 4)));
        screen.Rehearse(thing, new Material(WaterShader));
        screen.Rehearse(thing, new Material(Shaders.Unlit));
        screen.Rehearse(thing, new Material(Shaders.Unlit).SetKeyword(Shader.BlendKeyword, true));
        screen.Rehearse(body, new Material(AvatarMaterialTweaks.ToonShaderName));
        screen.Rehearse(face, new Material(AvatarMaterialTweaks.ToonShaderName));
        // Plants: shadows of their own would make them restless.
        screen.Rehearse(thing, Lit(Matt, null), receivesShadows: false);
        screen.Rehearse(thing, Lit(Matt, even), receivesShadows: false);
        screen.Rehearse(thing, Lit(Matt, even).SetKeyword(Shader.CutOutKeyword, true), receivesShadows: false);
    }

    /// <summary>
    /// A null paint makes the case of a surface without a picture.
    /// </summary>
    private static Material Lit(float roughness, Picture? paint) =>
        new Material(Shaders.Standard).SetFloat("roughnessFactor", roughness).SetTexture(Material.MainTexture, paint);

    private static Mesh Thing()
    {
        var mesh = SimpleMesh.Wall();
        // The array needs one entry for each vertex, so its length comes from the positions; the
        // entries keep their default value.
        mesh.Colors = new Color[mesh.Positions.Length];
        return mesh;
    }

    private static Mesh Body()
    {
        // Built on Thing, so a body has vertex colours too. One bind pose means a skeleton of a
        // single bone.
        var mesh = Thing();
        (mesh.BoneWeights, mesh.BindPoses) = (new BoneWeights[mesh.Positions.Length], [Matrix4x4.Identity]);
        return mesh;
    }
}

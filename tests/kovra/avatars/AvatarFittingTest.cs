/*
 * Checks how a foreign avatar model is made to fit the game's own avatar: names, hierarchy, slots,
 * skinning, height and materials. Most tests dress a `Figure` in one or more models and compare
 * its slots, bones or vertices with values noted before the change. Those values must be read
 * first, because `Normalize` and `Transfer` rearrange the model they are given. Where a test wears
 * several models in a row, it looks for traces that an earlier one left behind.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class AvatarFittingTest : IDisposable
{
    private readonly TestWorld _world = new();

    public void Dispose() => _world.Dispose();

    /// <summary>
    /// The name is trimmed, stripped of known prefixes and of a three-digit copy suffix: "
    /// Wolf3D_Outfit_Footwear.001 " becomes "Outfit_Footwear". Four digits are no such suffix, so
    /// "Hair.0012" stays as it is, and a blank name falls back to "Avatar".
    /// </summary>
    [Theory]
    [InlineData(" ", "Avatar")]
    [InlineData(" Wolf3D_Outfit_Footwear.001 ", "Outfit_Footwear")]
    [InlineData("eyeleft_1", "EyeLeft")]
    [InlineData("Renderer_Renderer_SkinnedMesh_Material_Head", "Head")]
    [InlineData("Wolf3D_Outfit_Top.008", "Outfit_Bottom")]
    [InlineData("Hair.0012", "Hair.0012")]
    public void A_part_is_known_by_its_bare_name(string raw, string canonical) =>
        Assert.Equal(canonical, HalfBodyAvatarNormalizer.GetCanonicalAssetName(raw));

    [Fact]
    public void A_wrapped_model_with_meshes_among_its_bones_ends_as_an_armature_with_parts_beside_it()
    {
        var model = new SceneObject("Model");
        var wrapper = new SceneObject("AvatarRoot", model.Transform).Transform;
        var hips = new SceneObject("hips", new SceneObject("Armature.001", wrapper).Transform).Transform;
        hips.LocalPosition = Vector3.UnitY;
        // The head is a mesh below the hips, so it has to be lifted out from among the bones. The
        // hat sits in the same place but has no renderer.
        var head = new SceneObject("Wolf3D_Head", hips).Add<SkinnedMeshRenderer>();
        _ = new SceneObject("Wolf3D_Hat", hips);

        HalfBodyAvatarNormalizer.Normalize(model);

        // The complete list of paths shows what went as well as what stayed: the wrapper and the
        // hat are gone, the armature has lost its ".001", and the head now stands beside it.
        Assert.Equal(
            ["Model", "Model/Armature", "Model/Armature/hips", "Model/Renderer_Head"],
            model.FindAllInChildren<Transform>().Select(place => place.SceneObject.Path));
        // The head got a new parent, yet both places must still be one metre up, so the move has
        // to keep world positions.
        Assert.Equal((Vector3.UnitY, Vector3.UnitY), (hips.Position, head.Transform.Position));
    }

    [Fact]
    public void Slots_that_an_avatar_does_not_fill_are_empty_until_another_one_does()
    {
        var bald = Figure.Import("1.glb");
        // The hair goes before the model is worn, so the slot has nothing to take over from it.
        bald.Transform.FindChild("Renderer_Hair")!.SceneObject.DestroyNow();
        var figure = new Figure().Wear(bald);
        Assert.DoesNotContain(figure.Slot("Hair"), figure.Shown);

        Assert.Contains(figure.Wear("2.glb").Slot("Hair"), figure.Shown);
    }

    [Fact]
    public void A_head_that_cannot_speak_is_replaced_by_the_base_head_and_not_by_that_of_the_avatar_before()
    {
        var figure = new Figure();
        var baseHead = figure.Head.Mesh;
        // Proves that "6.glb" really brings a head of its own. Without this the last assertion
        // would also hold if heads were never replaced.
        Assert.NotSame(baseHead, figure.Wear("6.glb").Head.Mesh);

        Assert.Same(baseHead, figure.Wear("no-face-shapes.glb").Head.Mesh);
    }

    [Fact]
    public void A_model_with_unknown_parts_is_shown_whole_walks_and_makes_way_for_the_next_one()
    {
        var model = Figure.Import("odd-parts.glb");
        // Listed before wearing and compared in sequence, so a part that is missing, added or out
        // of order fails.
        var meshes = model.FindAllInChildren<SkinnedMeshRenderer>().ConvertAll(skin => skin.Mesh);
        var figure = new Figure().Wear(model);
        Assert.Equal(meshes, figure.Shown.Select(skin => skin.Mesh));

        // The place of one vertex per part is enough: a part that is not bound to the walking
        // bones would keep it while the others move.
        var standing = figure.Shown.ConvertAll(skin => skin.PlaceOf(0));
        figure.Walk.UpdateLocomotion(wantsMove: true, speed: 3);
        _world.Seconds(0.3f);
        Assert.All(figure.Shown.Zip(standing), part => Assert.NotEqual(part.Second, part.First.PlaceOf(0)));

        Assert.Contains(figure.Wear("1.glb").Head, figure.Shown);
        // The holder of the whole model has to go too, or the unknown parts would stay visible
        // around the next avatar.
        Assert.Null(figure.Avatar.Transform.FindChild("ServerAvatarVisual"));
    }

    [Fact]
    public void A_model_without_a_person_in_it_leaves_the_avatar_as_it_was()
    {
        var figure = new Figure().Wear("odd-parts.glb");
        var before = figure.Shown;

        // Zero transferred parts means that the model was turned down, and the parts worn before
        // must then still be the ones shown.
        Assert.Equal(0, ServerAvatarApplicator.Transfer(new SceneObject("Teapot"), figure.Avatar));
        Assert.Equal(before, figure.Shown);
    }

    [Theory]
    [InlineData("bones in another order")]
    [InlineData("a bone that the rig lacks")]
    [InlineData("longer legs")]
    public void Every_vertex_ends_where_the_model_had_it(string oddity)
    {
        var model = Figure.Import("2.glb");
        var trousers = model.Transform.FindChild("Renderer_Outfit_Bottom")!.Find<SkinnedMeshRenderer>()!;
        var knee = AvatarBones.FindBoneByName(model.Transform, "LeftLeg")!;
        // The first oddity changes only the order of the bones and leaves the look alone. The
        // second hides the knee from a search by name, and the third changes the proportions.
        if (oddity == "bones in another order") ReverseBones(trousers);
        else if (oddity == "a bone that the rig lacks") knee.Name = "Knee";
        else knee.LocalPosition *= 1.3f;
        // Measured after the oddity is applied, since longer legs move the vertices, and before
        // the transfer takes the model apart.
        var wanted = trousers.Places();

        var figure = new Figure();
        ServerAvatarApplicator.Transfer(model, figure.Avatar);

        Assert.InRange(figure.Slot("Outfit_Bottom").Places().Zip(wanted, Vector3.Distance).Max(), 0, 0.001f);
    }

    [Fact]
    public void A_skeleton_in_centimetres_that_lies_in_a_turned_armature_walks_like_any_other()
    {
        var model = Model.Read(Figure.Served("no-face-shapes.glb"), "odd.glb").Result!;
        // The bones will stand in an armature scaled to 0.01, so the bind poses grow by 100 to
        // cancel that. The skinned vertices then end at their usual size.
        foreach (var mesh in model.Meshes) mesh.BindPoses = Array.ConvertAll(mesh.BindPoses, pose => pose * Matrix4x4.CreateScale(100));
        // Two figures come from the same odd template, so a fitting that altered the shared meshes
        // would show in the second.
        Figure[] figures = [new Figure().Wear("no-face-shapes.glb"), new Figure().Wear(Odd()), new Figure().Wear(Odd())];
        foreach (var figure in figures) figure.Walk.UpdateLocomotion(wantsMove: true, speed: 3);
        _world.Seconds(0.3f);

        foreach (var part in (string[])["Head", "Outfit_Bottom"])
            foreach (var odd in figures[1..])
                Assert.InRange(odd.Slot(part).Places().Zip(figures[0].Slot(part).Places(), Vector3.Distance).Max(), 0, 0.001f);

        SceneObject Odd()
        {
            var made = model.Template.Instantiate();
            var armature = made.Transform.FindChild("Armature")!;
            var hips = armature.FindChild("Hips")!;
            // The world pose of the hips is noted before the armature is scaled and laid down, and
            // put back afterwards. The bones below follow the hips, so the person stands as before
            // although the armature is turned by 90 degrees.
            var (place, turn) = (hips.Position, hips.WorldRotation);
            foreach (var bone in armature.SceneObject.FindAllInChildren<Transform>()) bone.LocalPosition *= 100;
            (armature.LocalScale, armature.LocalAngles) = (new Vector3(0.01f), new Vector3(-90, 0, 0));
            hips.SetPose(place, turn);
            HalfBodyAvatarNormalizer.Normalize(made);
            return made;
        }
    }

    [Theory]
    [InlineData(1)]
    [InlineData(1.2f)]
    public void A_second_avatar_ends_at_the_same_height_as_a_first(float scale)
    {
        var figure = new Figure(new Vector3(3, 2, 1));
        // One figure wears all three, with hips 0.3 higher twice and then 0.2 lower. An offset
        // that adds up from one avatar to the next would show in the second round.
        foreach (var hipsHigher in (float[])[0.3f, 0.3f, -0.2f])
        {
            var model = Figure.Import("1.glb");
            AvatarBones.FindBoneByName(model.Transform, "Hips")!.LocalPosition += Vector3.UnitY * hipsHigher;
            figure.Wear(model, scale);

            // The player stands at height 2 and the neck belongs 0.2 below eyes at 1.6, so it must
            // be at 3.4 each time.
            Assert.Equal(2 + 1.6f - 0.2f, figure.Bone("Neck").Position.Y, 0.001f);
        }
    }

    /// <summary>
    /// Each known bone has its own distance below the eyes: 0.2 for the neck, 0.95 for the hips,
    /// 0.08 for the head. A capsule of 2.5 puts the eyes at 2.2 and the neck at 2. "Tail" is no
    /// known bone, so the avatar stays where it is, with the bone at 1.
    /// </summary>
    [Theory]
    [InlineData("Neck", 1.8f, 1.6f - 0.2f)]
    [InlineData("Neck", 2.5f, 2.2f - 0.2f)]
    [InlineData("hips", 1.8f, 1.6f - 0.95f)]
    [InlineData("Head", 1.8f, 1.6f - 0.08f)]
    [InlineData("Tail", 1.8f, 1)]
    public void An_avatar_hangs_from_the_eyes_by_the_best_bone_that_it_has(string bone, float capsuleHeight, float boneHeight)
    {
        // The centre lies at half the height, which puts the bottom of the capsule at the player's
        // origin.
        var player = new SceneObject("Player").Add<CharacterController>();
        (player.Height, player.Center) = (capsuleHeight, Vector3.UnitY * capsuleHeight / 2);
        var avatar = new SceneObject("Avatar").Transform;
        var anchor = new SceneObject(bone, avatar).Transform;
        anchor.LocalPosition = Vector3.UnitY;

        AvatarHeightAligner.Align(player.Transform, avatar, null, null, AvatarHeightAligner.DefaultSettings(1.6f, Vector3.Zero, 1, 0.2f));

        Assert.Equal(boneHeight, anchor.Position.Y, 0.001f);
    }

    [Theory]
    [InlineData(null, "Kovra/Avatar/Toon", 0.4f, 0.6f)]
    [InlineData(AvatarVisualStyle.Realistic, Shaders.Standard, 0.32f, 0.15f)]
    [InlineData(AvatarVisualStyle.Default, Shaders.Standard, 0.5f, 0.6f)]
    public void The_style_in_force_changes_lit_materials_and_keeps_what_is_see_through(
        AvatarVisualStyle? style, string shader, float roughness, float metallic)
    {
        // The first row sets nothing and so checks the style that applies without a choice.
        if (style != null) AvatarMaterialTweaks.Settings = new AvatarVisualStyleSettings { style = style.Value };
        var unlit = new Material(Shaders.Unlit);
        var glasses = new SceneObject("Glasses").Add<MeshRenderer>();
        var metal = new Material(Shaders.Standard).SetFloat("metallicFactor", 0.6f).SetKeyword(Shader.BlendKeyword, true);
        // The see-through material must change shader but keep its blending. The unlit one beside
        // it must stay the very same object in its slot.
        glasses.SharedMaterials = [metal, unlit];

        AvatarMaterialTweaks.ApplyDownloadedAvatarDefaults(glasses.SceneObject);

        var lens = glasses.SharedMaterial!;
        Assert.Equal((shader, roughness, metallic), (lens.Shader, lens.GetFloat("roughnessFactor"), lens.GetFloat("metallicFactor")));
        Assert.True(lens.HasKeyword(Shader.BlendKeyword));
        Assert.Equal((unlit, Shaders.Unlit), (glasses.SharedMaterials[1], unlit.Shader));
    }

    /// <summary>
    /// Reverses bones, bind poses and weight indices together, so the mesh looks the same as
    /// before. With 60 bones, index 0 becomes 59; reversing only one of the three would tear the
    /// mesh apart.
    /// </summary>
    private static void ReverseBones(SkinnedMeshRenderer skin)
    {
        var (mesh, last) = (skin.Mesh!, skin.Bones.Length - 1);
        Array.Reverse(skin.Bones);
        Array.Reverse(mesh.BindPoses);
        mesh.BoneWeights = Array.ConvertAll(mesh.BoneWeights, was =>
            new BoneWeights(last - was.Bone0, last - was.Bone1, last - was.Bone2, last - was.Bone3, was.Weights));
    }
}

/*
 * Changes the skeleton of a served model by renaming, reparenting, turning or scaling its bones,
 * normalizes it, puts it on a Figure and measures where the skinned vertices end up. The yardstick
 * is a model of ours worn unchanged and put in the same walking pose, the vertices as they lay in
 * the file, or plain heights. xUnit makes a new instance of the class for every case, so the model
 * held in the field can be altered freely. The order matters: bones are changed first, then
 * normalized, then worn, and vertices are read last.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>The same person as our 4.glb, saved as people save their own.</summary>
public sealed class ForeignRigsTest : IDisposable
{
    /// <summary>
    /// Inside this class the name File means this constant and hides System.IO.File.
    /// </summary>
    private const string File = "turned-bones.glb";

    /// <summary>
    /// Position ties these lists to the names in the test data: the third entry here goes with the
    /// third name there. Zip stops at the shorter list without an error, so a missing name would
    /// leave a bone with its old name.
    /// </summary>
    private static readonly string[] Back = ["Hips", "Spine", "Spine1", "Spine2", "Neck", "Head"];
    private static readonly string[] Limbs =
        ["Shoulder", "Arm", "ForeArm", "Hand", "HandIndex1", "HandPinky1", "UpLeg", "Leg", "Foot", "ToeBase"];

    private readonly TestWorld _world = new();
    /// <summary>
    /// Field initializers run from top to bottom, so the world exists before the model is put into
    /// it.
    /// </summary>
    private readonly SceneObject _model = Model.Read(Figure.Served(File), File).Result!.Template.Instantiate();

    public void Dispose() => _world.Dispose();

    [Theory]
    [InlineData("Blender", "{0}.L", "{0}.R", "spine|spine.001|spine.002|spine.003|spine.004|spine.006",
        "shoulder|upper_arm|forearm|hand|f_index.01|f_pinky.01|thigh|shin|foot|toe")]
    [InlineData("VRM", "J_Bip_L_{0}", "J_Bip_R_{0}",
        "J_Bip_C_Hips|J_Bip_C_Spine|J_Bip_C_Chest|J_Bip_C_UpperChest|J_Bip_C_Neck|J_Bip_C_Head",
        "Shoulder|UpperArm|LowerArm|Hand|Index1|Little1|UpperLeg|LowerLeg|Foot|ToeBase")]
    [InlineData("game engine", "{0}_l", "{0}_r", "pelvis|spine_01|spine_02|spine_03|neck_01|head",
        "clavicle|upperarm|lowerarm|hand|index_01|pinky_01|thigh|calf|foot|ball")]
    [InlineData("animation studio", "Bip01 L {0}", "Bip01 R {0}",
        "Bip01 Pelvis|Bip01 Spine|Bip01 Spine1|Bip01 Spine2|Bip01 Neck|Bip01 Head",
        "Clavicle|UpperArm|Forearm|Hand|Finger1|Finger4|Thigh|Calf|Foot|Toe0")]
    [InlineData("asset pack", "{0}.l", "{0}.r", "hips|spine|belly|chest|collar|head",
        "shoulder|upperarm|lowerarm|wrist|index1|pinky1|upperleg|lowerleg|foot|toes")]
    public void A_person_walks_whichever_tool_named_her_bones(string tool, string left, string right, string back, string limbs)
    {
        // Bones are found by the names they have in the file, so every lookup has to come before
        // the rename of that same bone.
        foreach (var (ours, theirs) in Back.Zip(back.Split('|'))) Bone(ours).Name = theirs;
        foreach (var (ours, theirs) in Limbs.Zip(limbs.Split('|')))
        {
            // For the game engine, "Arm" pairs with "upperarm" and "{0}_l" makes "upperarm_l" out
            // of LeftArm.
            Bone("Left" + ours).Name = string.Format(left, theirs);
            Bone("Right" + ours).Name = string.Format(right, theirs);
        }
        // Feet that are animated on their own hang beside the hips.
        var foot = AvatarBones.FindBoneByName(_model.Transform, string.Format(left, limbs.Split('|')[8]))!;
        // Entry 8 of the limbs is the foot, here "foot.l". The right foot stays on its shin, so
        // one model has both arrangements.
        if (tool == "asset pack") foot.SetParent(Armature);
        if (tool == "game engine")
        {
            // The hips may hang on a root that points anywhere.
            var root = new SceneObject("Root", Armature).Transform;
            // The root is turned while it is still empty, so the turn itself does not move the
            // hips that are hung on it next.
            root.LocalAngles = new Vector3(30, 0, 0);
            Armature.FindChild("pelvis")!.SetParent(root);
        }

        AssertWalksLike(File, new Figure().Wear(Normalized()));
    }

    [Theory]
    [InlineData(false), InlineData(true)]
    public void A_person_walks_on_the_rig_that_Blender_generates_with_and_without_what_animators_pull(bool withControls)
    {
        string[] back = ["spine", "spine.001", "spine.002", "spine.003", "spine.004", "spine.006"];
        string[] limbs = ["shoulder", "upper_arm", "forearm", "hand", "f_index.01", "f_pinky.01", "thigh", "shin", "foot", "toe"];
        // The skin hangs on a back, and on limbs, fingers and palms that do not hang on it.
        var palm = Bone("LeftHandRing1");
        string[] limbsApart = ["Shoulder", "Arm", "UpLeg", "HandIndex1"];
        // Ten bones: the palm, the hips, and left and right of four limbs. They are collected as
        // transforms before the renames, because Bone looks for the names of the file.
        Transform[] apart =
            [palm, Bone("Hips"), .. limbsApart.SelectMany(limb => (Transform[])[Bone("Left" + limb), Bone("Right" + limb)])];
        foreach (var (ours, theirs) in Back.Zip(back)) Bone(ours).Name = $"DEF-{theirs}";
        foreach (var (ours, theirs) in Limbs.Zip(limbs))
        {
            Bone("Left" + ours).Name = $"DEF-{theirs}.L";
            Bone("Right" + ours).Name = $"DEF-{theirs}.R";
        }
        var root = new SceneObject("root", Armature).Transform;
        // The controls are copied while the bones still hang together. After the next step a walk
        // down from the spine would no longer reach the limbs that were taken off.
        if (withControls) AddControls(Armature.FindChild("DEF-spine")!, root);
        // With controls, a bone goes below its own copy, such as DEF-thigh.L below ORG-thigh.L.
        // Without them the root is empty, the search finds nothing and the bone lands directly on
        // the armature.
        foreach (var bone in apart) bone.SetParent(AvatarBones.FindBoneByName(root, ControlOf(bone)) ?? Armature);

        // Normalizing must have hung the palm back on the hand. It works on _model itself, which
        // is why the next line wears _model without normalizing it again.
        Assert.True(palm.IsBelow(AvatarBones.FindBoneByName(Normalized().Transform, "LeftHand")!));
        AssertWalksLike(File, new Figure().Wear(_model));

        static string ControlOf(Transform bone) => $"ORG-{bone.Name.Replace("DEF-", "")}";

        // Goes down the bones recursively and builds a second tree of the same shape: the copy of
        // a bone becomes the parent of the copies of its children.
        static void AddControls(Transform bone, Transform above)
        {
            var copy = Add(ControlOf(bone));
            // Three bones of the back also get a control with a plain body name, one unit above
            // the bone. A rig that took "hips" for the real hips would be off by that unit.
            string? pulled = bone.Name switch { "DEF-spine" => "hips", "DEF-spine.004" => "neck", "DEF-spine.006" => "head", _ => null };
            if (pulled != null) Add(pulled).Position += Vector3.UnitY;
            foreach (var child in bone.Children) AddControls(child, copy);

            Transform Add(string name)
            {
                var added = new SceneObject(name, above).Transform;
                // The pose is given in world space after the parent is set, so the copy lies
                // exactly on its bone wherever the parent is.
                added.SetPose(bone.Position, bone.WorldRotation);
                return added;
            }
        }
    }

    [Fact]
    public void A_person_saved_in_mid_movement_stands_straight_again()
    {
        const string Ours = "4.glb";
        var running = Model.Read(Figure.Served(Ours), Ours).Result!.Template.Instantiate();
        Turn("Hips", Vector3.UnitY, 30);
        // Parents are turned before their children and carry them along, so turns about the same
        // world axis add up: the left shin ends at 15 - 50 + 60 = 25 degrees about X, the right
        // foot at 15 + 30 = 45.
        foreach (var (bone, degrees) in new[] { ("Hips", 15), ("Spine1", 25), ("LeftUpLeg", -50), ("LeftLeg", 60), ("RightFoot", 30) })
            Turn(bone, Vector3.UnitX, degrees);
        HalfBodyAvatarNormalizer.Normalize(running);

        AssertWalksLike(Ours, new Figure().Wear(running));

        void Turn(string bone, Vector3 axis, float degrees) =>
            AvatarBones.FindBoneByName(running.Transform, bone)!.TurnInWorld(axis, degrees);
    }

    [Theory]
    [InlineData("Hips")]
    [InlineData("")]
    public void A_person_on_unknown_bones_stands_on_the_floor_as_in_the_file_whoever_was_worn_before(string known)
    {
        RenameBones(except: known);
        // ToArray measures now. A lazy query would run in the assertion, after the root was turned
        // and the model was normalized and worn.
        var inFile = Skins(_model).SelectMany(skin => skin.Places()).ToArray();
        // In some files the root is what stands a person up who was drawn lying.
        _model.Transform.FindChild("Armature")!.SetParent(null);
        // The armature no longer hangs below the model, so the Armature property would not find it
        // and the whole scene is searched. While it is detached, the turn of the root does not
        // carry it along.
        var armature = Search.ByName("Armature")!.Transform;
        _model.Transform.LocalRotation = Rotation.FromAngles(-90, 0, 0);
        armature.SetParent(_model.Transform);
        // The first avatar is put on completely before the second is normalized and worn, so
        // anything it left on the figure would show up in the distances below.
        var figure = new Figure().Wear("no-face-shapes.glb").Wear(Normalized());

        // The file may have its lowest vertex at any height. Subtracting that height puts it on
        // the floor: with a lowest Y of -0.3, every expected place moves up by 0.3.
        var lowest = inFile.Min(place => place.Y);
        var shown = figure.Shown.SelectMany(skin => skin.Places());
        // Vertices are paired by order, so the shown skins have to come in the order in which the
        // file has them.
        Assert.InRange(shown.Zip(inFile, (now, then) => Vector3.Distance(now, then - Vector3.UnitY * lowest)).Max(), 0, 0.001f);
    }

    [Theory]
    [InlineData(100)]
    [InlineData(0.01f)]
    public void A_person_on_unknown_bones_in_other_units_is_no_giant_and_no_ant(float size)
    {
        RenameBones();
        // The scale is set on the root before normalizing. Both sizes have to end between 0 and
        // 1.75, so none of the factor may reach the worn body.
        _model.Transform.LocalScale = new Vector3(size);
        var heights = new Figure().Wear(Normalized()).Shown.SelectMany(skin => skin.Places()).Select(place => place.Y).ToArray();
        Assert.Equal(0, heights.Min(), 0.01f);
        Assert.Equal(1.75f, heights.Max(), 0.01f);
    }

    [Fact]
    public void A_body_that_holds_its_head_gets_no_second_one()
    {
        // Skins returns a finished list, so objects can be destroyed while the loop runs over it.
        foreach (var skin in Skins(_model))
            if (skin.Name == "Renderer_Head") skin.Name = "Body";
            else skin.SceneObject.DestroyNow();

        // Single fails on a second visible skin, so a head left over on the avatar would be
        // noticed as well as a missing body.
        Assert.Equal("Renderer_Body", Assert.Single(new Figure().Wear(Normalized()).Shown).Name);
    }

    [Fact]
    public void A_jacket_without_a_slot_is_worn_with_all_the_rest()
    {
        var parts = Skins(_model);
        parts.Single(skin => skin.Name == "Renderer_Outfit_Top").Name = "Jacket";
        var figure = new Figure().Wear(Normalized());

        Assert.Equal(parts.Count, figure.Shown.Count);
        AssertWalksLike(File, figure);
        // AssertWalksLike has already put this figure into the walking pose. Without that call the
        // jacket would be compared with a top in another pose.
        var jacket = figure.Shown.Single(skin => skin.Name == "Renderer_Jacket");
        var top = Walking(new Figure().Wear(File)).Slot("Outfit_Top");
        Assert.InRange(jacket.Places().Zip(top.Places(), Vector3.Distance).Max(), 0, 0.001f);
    }

    private Transform Armature => _model.Transform.FindChild("Armature")!;

    private static List<SkinnedMeshRenderer> Skins(SceneObject model) => model.FindAllInChildren<SkinnedMeshRenderer>(alsoInactive: true);

    private static Figure Walking(Figure figure)
    {
        figure.Avatar.Find<ClipPlayer>()!.ShowPose("Walk", 0.3f);
        return figure;
    }

    /// <summary>
    /// Poses both figures at the same moment of the same clip, then compares three parts vertex by
    /// vertex within 0.02. Hands are compared by angle, up to 3 degrees, and not by place.
    /// </summary>
    private static void AssertWalksLike(string file, Figure figure)
    {
        var ours = Walking(new Figure().Wear(file));
        Walking(figure);
        foreach (var part in (string[])["Head", "Outfit_Bottom", "Outfit_Footwear"])
            Assert.InRange(figure.Slot(part).Places().Zip(ours.Slot(part).Places(), Vector3.Distance).Max(), 0, 0.02f);
        foreach (var hand in (string[])["LeftHand", "RightHand"])
            Assert.InRange(Rotation.Angle(figure.Bone(hand).WorldRotation, ours.Bone(hand).WorldRotation), 0, 3);
    }

    private void RenameBones(string except = "")
    {
        // The first transform is skipped so that the armature keeps the name by which the tests
        // find it. The spared bone loses its prefix: "rig:Hips" becomes "Hips", while the others
        // become "Bone 1", "Bone 2" and so on.
        foreach (var (number, bone) in _model.Transform.FindChild("Armature")!.SceneObject.FindAllInChildren<Transform>().Index().Skip(1))
            bone.Name = bone.Name == $"rig:{except}" ? except : $"Bone {number}";
    }

    private Transform Bone(string name) => AvatarBones.FindBoneByName(_model.Transform, $"rig:{name}")!;

    /// <summary>
    /// Changes _model in place and returns the same object, so _model is normalized for whoever
    /// uses it afterwards.
    /// </summary>
    private SceneObject Normalized()
    {
        HalfBodyAvatarNormalizer.Normalize(_model);
        return _model;
    }
}

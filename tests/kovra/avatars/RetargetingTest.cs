/*
 * Puts models with differently built skeletons on Figures, shows a clip at a fixed moment and
 * compares them with a figure that wears a reference avatar. Turns are compared through the skin
 * and not through the bones, because the axes of the bones differ between rigs. Other tests read
 * vertices directly, to check that soles are on the floor, that a rigid part follows its bone and
 * that nothing of an earlier avatar remains. Models are altered before they are normalized, and
 * poses are set after the avatar is worn.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>Avatars that other tools rigged, held against one of ours.</summary>
public sealed class RetargetingTest : IDisposable
{
    private const string Turned = "turned-bones.glb", SamePersonAsOurs = "4.glb";

    private readonly TestWorld _world = new();

    public void Dispose() => _world.Dispose();

    [Theory]
    [InlineData("Idle")]
    [InlineData("Walk")]
    [InlineData("Wave")]
    [InlineData("Dance")]
    public void A_clip_turns_every_piece_of_skin_of_a_turned_rig_as_it_turns_ours(string clip)
    {
        // Only the second wearer of a model finds its meshes bound anew already.
        var model = Read(Turned);
        // The first figure is the yardstick. The other two wear separate instances of one loaded
        // model, and the order of the array decides which of them comes first.
        Figure[] figures = [new Figure().Wear(SamePersonAsOurs), Wearing(model), Wearing(model)];
        foreach (var figure in figures)
        {
            var clips = figure.Avatar.Find<ClipPlayer>()!;
            // The clip is added to each player under one name of its own, so the same call shows
            // it on every figure.
            clips.Add(Resources.Shipped.Load<AnimationClip>($"people/moves#{clip}")!, "Tried");
            clips.ShowPose("Tried", 0.3f);
        }

        string[] bones = ["Hips", "Head", "LeftUpLeg", "RightFoot", "LeftArm", "RightForeArm", "RightHand", "LeftHandRing2"];
        foreach (var odd in figures[1..])
        {
            foreach (var bone in bones)
                Assert.True(Rotation.Angle(SkinTurn(figures[0], bone), SkinTurn(odd, bone)) < 4, $"{bone} is turned otherwise.");
            // The soles are checked besides the angles, since a body can be turned correctly and
            // still float or sink.
            Assert.InRange(Soles(odd), -0.02f, 0.02f);
        }
    }

    [Theory]
    [InlineData("on its back")]
    [InlineData("facing backwards")]
    [InlineData("ten times the size")]
    [InlineData("without neck and chest")]
    [InlineData("with a twist bone")]
    [InlineData("in an A pose with spread legs")]
    public void An_odd_rig_stands_on_the_floor_and_faces_ahead(string oddity)
    {
        var model = Read(Turned).Template.Instantiate();
        var hips = Bone("Hips");
        // Every oddity is made before Normalize. Turning or scaling the hips takes along
        // everything that hangs on them.
        switch (oddity)
        {
            case "on its back": hips.TurnInWorld(Vector3.UnitX, -90); break;
            case "facing backwards": hips.TurnInWorld(Vector3.UnitY, 180); break;
            case "ten times the size": hips.LocalScale *= 10; break;
            case "without neck and chest":
                // The bones stay in place and keep their skin, but a search for a neck or an upper
                // chest no longer meets the usual names.
                Bone("Neck").Name = "Collar";
                Bone("Spine2").Name = "Ribs";
                break;
            // The new object comes between upper arm and forearm, so the forearm is no longer a
            // direct child of the arm.
            case "with a twist bone": Bone("LeftForeArm").SetParent(new SceneObject("Twist", Bone("LeftArm")).Transform); break;
            default:
                foreach (var (limb, degrees) in new[] { ("LeftArm", 45), ("RightArm", -45), ("LeftUpLeg", -12), ("RightUpLeg", 12) })
                    Bone(limb).TurnInWorld(Vector3.UnitZ, degrees);
                // The feet are turned back by what the thighs were turned, -12 + 12 = 0 on the
                // left, so the soles stay level although the legs are spread.
                Bone("LeftFoot").TurnInWorld(Vector3.UnitZ, 12);
                Bone("RightFoot").TurnInWorld(Vector3.UnitZ, -12);
                break;
        }
        HalfBodyAvatarNormalizer.Normalize(model);

        // Both figures wear the same person, once straight from the file and once with the oddity,
        // so their vertices can be paired by order.
        Figure[] figures = [new Figure().Wear(Turned), new Figure().Wear(model)];
        foreach (var figure in figures) figure.Avatar.Find<ClipPlayer>()!.ShowPose("Idle", 0);

        Assert.InRange(Soles(figures[1]), -0.01f, 0.01f);
        foreach (var part in (string[])["Head", "Body", "Outfit_Footwear"])
            Assert.InRange(figures[0].Slot(part).Places().Zip(figures[1].Slot(part).Places(), Vector3.Distance).Max(), 0, 0.03f);

        Transform Bone(string name) => AvatarBones.FindBoneByName(model.Transform, $"rig:{name}")!;
    }

    [Fact]
    public void A_helmet_that_is_not_skinned_stays_on_the_head()
    {
        var model = Read("odd-parts.glb").Template.Instantiate();
        var helmet = new SceneObject("Helmet", AvatarBones.FindBoneByName(model.Transform, "Head")).Add<MeshRenderer>();
        // A single vertex, 0.2 above the origin of the head bone in the space of that bone, is
        // enough to follow the helmet.
        helmet.Mesh = new Mesh { Positions = [new Vector3(0, 0.2f, 0)] };
        HalfBodyAvatarNormalizer.Normalize(model);
        var figure = new Figure().Wear(model);

        // The head is turned after the avatar is worn. A helmet that was merely put in the right
        // place would stay behind now.
        figure.Bone("Head").LocalAngles = new Vector3(60, 0, 0);

        var worn = figure.Shown.Single(skin => skin.Name.Contains("Helmet"));
        Assert.InRange(Vector3.Distance(figure.Bone("Head").ToWorldPoint(new Vector3(0, 0.2f, 0)), worn.PlaceOf(0)), 0, 0.001f);
        // The helmet has to be shown as a skin, so a plain renderer that is still enabled would
        // draw it twice.
        Assert.DoesNotContain(figure.Avatar.FindAllInChildren<MeshRenderer>(), plain => plain.Enabled);
    }

    [Fact]
    public void Our_own_people_are_left_as_they_are_also_after_an_odd_one_who_was_running()
    {
        var figure = new Figure().Wear(Turned);
        figure.Avatar.Find<ClipPlayer>()!.ShowPose("Walk", 0.05f);
        // This one is neither normalized nor worn, so it gives the places as they are in the file.
        var inFile = Read("1.glb").Template.Instantiate().Transform.FindChild("Renderer_Outfit_Bottom")!.Find<SkinnedMeshRenderer>()!;

        figure.Wear("1.glb");

        Assert.InRange(figure.Slot("Outfit_Bottom").Places().Zip(inFile.Places(), Vector3.Distance).Max(), 0, 0.001f);
        // A height given to the avatar object for the earlier wearer must be gone too.
        Assert.Equal(0, figure.Avatar.Transform.LocalPosition.Y, 0.001f);
    }

    private static Model Read(string file) => Model.Read(Figure.Served(file), file).Result!;

    private static Figure Wearing(Model model)
    {
        // The template is instantiated anew on every call while the model stays the same, so a
        // second call meets what the first did to shared meshes.
        var made = model.Template.Instantiate();
        HalfBodyAvatarNormalizer.Normalize(made);
        return new Figure().Wear(made);
    }

    private static float Soles(Figure figure) => figure.Slot("Outfit_Footwear").Places().Min(place => place.Y);

    /// <summary>How the vertices on a bone are turned from how they were sculpted, whatever the axes of that bone.</summary>
    private static Quaternion SkinTurn(Figure figure, string bone)
    {
        var skin = figure.Slot("Body");
        // With row vectors the bind pose comes first: from the mesh into the bone, then from the
        // bone into the world. Axes turned by 90 degrees are in there once inverted and once as
        // they are, so they cancel. A bone that the skin does not use gives index -1 and throws.
        var toWorld = skin.Mesh!.BindPoses[Array.IndexOf(skin.Bones, figure.Bone(bone))] * figure.Bone(bone).ToWorld;
        return Rotation.Looking(Vector3.TransformNormal(Vector3.UnitZ, toWorld), Vector3.TransformNormal(Vector3.UnitY, toWorld));
    }
}

/*
 * Loads the built avatars and their clips into a test world and measures them: bones against the
 * base avatar, vertices against the floor, the face and the fingertips, poses against the flow of
 * a clip. Made finds a file, Read steps the world until the model is loaded, and Make puts a new
 * person into it. Places then gives the vertices as currently posed, and Moved compares them
 * before and after a change. Lengths are in metres, with Y up.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Content;

/// <summary>The people as "./run content" made them: what players, rooms and the lobby rely on.</summary>
public sealed class PeopleTest : IDisposable
{
    private const string Base = "resources/people/base-avatar.glb";

    private readonly TestWorld _test = new();

    /// <summary>
    /// Seven files: the base avatar and person-1 to person-6.
    /// </summary>
    public static TheoryData<string> Shipped => [Base, .. Enumerable.Range(1, 6).Select(number => $"resources/people/person-{number}.glb")];

    public static TheoryData<string> Clips => ["Idle", "Walk", "Run", "Sit", "Wave", "Clap", "Dance"];

    public void Dispose() => _test.Dispose();

    [Theory]
    [MemberData(nameof(Shipped))]
    [InlineData("served/avatars/no-face-shapes.glb")]
    [InlineData("served/avatars/other-format.fbx")]
    public void A_person_fits_the_base_avatar_and_stands_on_the_floor(string file)
    {
        // The two are separate instances, even where the file is the base avatar itself.
        var (person, rig) = (Make(file), Make(Base));
        Assert.All(PartsOf(person), part => Assert.NotNull(rig.FindChild(part.SceneObject.Name)));
        // Walks the base avatar's bones, so a bone missing from the person fails in Bone, while
        // extra ones pass. Half a degree and a millimetre are allowed for rounding.
        foreach (var bone in rig.FindChild("Armature")!.SceneObject.FindAllInChildren<Transform>())
        {
            var twin = Bone(person, bone.SceneObject.Name);
            Assert.True(Vector3.Distance(bone.Position, twin.Position) < 0.001f, $"{twin.SceneObject.Name} stands elsewhere.");
            Assert.True(Rotation.Angle(bone.WorldRotation, twin.WorldRotation) < 0.5f, $"{twin.SceneObject.Name} is turned otherwise.");
        }
        Assert.Equal(1.4f, Bone(person, "Neck").Position.Y, 0.001f);
        // The lowest vertex may sink 3 mm into the floor or hover 6 mm above it.
        Assert.InRange(PartsOf(person).SelectMany(Places).Min(place => place.Y), -0.003f, 0.006f);
        Assert.InRange(PartsOf(person).SelectMany(Places).Max(place => place.Y), 1.72f, 1.82f);
        // The left eye lies at negative X and towards positive Z, which fixes the way a person
        // faces. A mirrored or turned model fails here even if its bones match.
        Assert.All(Places(Part(person, "EyeLeft")),
            place => Assert.True(place is { X: < 0, Y: > 1.57f and < 1.61f, Z: > 0.05f }, $"{place}"));
        Assert.All(PartsOf(person), part => Assert.Equal(part.Mesh!.Positions.Length, part.Mesh.Colors.Length));
        // Triangles holds lists of corners, three to a triangle, so 9000 corners count as 3000.
        Assert.InRange(PartsOf(person).Sum(part => part.Mesh!.Triangles.Sum(corners => corners.Length / 3)), 6000, 11000);
    }

    /// <summary>
    /// An odd avatar that happened to fit the base would no longer try out the case it is meant
    /// for.
    /// </summary>
    [Fact]
    public void The_odd_avatars_lack_what_their_names_say()
    {
        var rig = Make(Base);
        Assert.All(PartsOf(Make("served/avatars/odd-parts.glb")), part => Assert.Null(rig.FindChild(part.SceneObject.Name)));
        Assert.Empty(Part(Make("served/avatars/no-face-shapes.glb"), "Head").Mesh!.BlendShapes);
    }

    [Theory]
    [InlineData("LeftHand/LeftHandIndex0/LeftHandIndex1/LeftHandIndex2/LeftHandIndex3", "LeftHandIndex4", 0.035f)]
    [InlineData("RightHand/RightHandPinky0/RightHandPinky1/RightHandPinky2/RightHandPinky3", "RightHandPinky4", 0.035f)]
    [InlineData("RightHand/RightHandThumb1/RightHandThumb2/RightHandThumb3", "RightHandThumb4", 0.04f)]
    public void The_last_bone_of_a_finger_moves_its_tip_and_nothing_else(string path, string tip, float reach)
    {
        var person = Make(Base);
        // Splits at the first slash: "LeftHand" is looked up by name anywhere in the person, and
        // the rest is a path below it. A finger whose bones are chained otherwise is not found.
        var (hand, below) = (path[..path.IndexOf('/')], path[(path.IndexOf('/') + 1)..]);
        // Taken before the bend, since Moved also returns places from before it.
        var end = Bone(person, tip).Position;
        // Bends the last joint but one by 80 degrees about X, far enough for vertices that hang on
        // it to pass Moved's threshold.
        var moved = Moved(Part(person, "Body"), () => Bone(person, hand).FindChild(below)!.LocalAngles = new Vector3(80, 0, 0));
        Assert.NotEmpty(moved);
        Assert.All(moved, place => Assert.InRange(Vector3.Distance(place, end), 0, reach));
    }

    [Theory]
    [MemberData(nameof(Shipped))]
    public void Each_shape_moves_its_own_part_of_the_face(string file)
    {
        var head = Part(Make(file), "Head");
        (string Shape, Vector3 Centre, float Radius)[] cases =
        [
            ("eyeBlinkLeft", new(-0.042f, 1.59f, 0.09f), 0.035f), ("eyeBlinkRight", new(0.042f, 1.59f, 0.09f), 0.035f),
            ("mouthOpen", new(0, 1.52f, 0.09f), 0.04f), ("jawOpen", new(0, 1.49f, 0.05f), 0.1f),
        ];
        foreach (var (shape, centre, radius) in cases)
        {
            // Weight 100 applies the shape in full. Shapes from earlier rounds stay on, but Moved
            // compares with the state just before, so their effect cancels out.
            var moved = Moved(head, () => head.SetWeight(head.Mesh!.FindBlendShape(shape), 100));
            Assert.True(moved.Length > 20, $"{shape} moves next to nothing.");
            Assert.All(moved, place => Assert.True(Vector3.Distance(place, centre) < radius, $"{shape} moves {place}."));
        }
    }

    [Theory]
    [MemberData(nameof(Clips))]
    public void A_clip_moves_a_person_in_a_loop_without_leaving_the_floor(string name)
    {
        var person = Make("resources/people/person-3.glb");
        var clip = Read("resources/people/moves.glb").Clips.Single(clip => clip.Name == name);
        var player = person.SceneObject.Add<ClipPlayer>();
        player.Add(clip);
        // The clips come from a file of their own and reach a person through paths, so a path that
        // leads nowhere would leave a bone still.
        Assert.All(clip.Tracks, track => Assert.NotNull(person.FindChild(track.Target)));
        // The values at start and end must agree, or the loop would jump each time it begins
        // again.
        Assert.All(clip.Tracks, track => Assert.InRange(Vector4.Distance(track.At(0), track.At(clip.Length)), 0, 1e-5f));

        const int moments = 48;
        // Holds the longest way that a bone goes between two neighbouring moments. At the end it
        // must exceed 1 mm, so that the clip moves at all, and stay below 15 cm, so that nothing
        // leaps.
        var (before, farthest) = (Pose(0), 0f);
        for (var moment = 1; moment <= moments; moment++)
        {
            var now = Pose(moment);
            farthest = MathF.Max(farthest, now.Zip(before, Vector3.Distance).Max());
            // Reads the shoes in the pose that Pose has just set, so it must follow that call. A
            // runner has both feet in the air at times, hence the wider limit for Run.
            Assert.InRange(Places(Part(person, "Outfit_Footwear")).Min(place => place.Y), -0.015f, name == "Run" ? 0.15f : 0.015f);
            before = now;
        }
        Assert.InRange(farthest, 0.001f, 0.15f);

        Vector3[] Pose(int moment)
        {
            // Multiplying first keeps this in floating point: moment 12 of a clip of 2 seconds is
            // 2 * 12 / 48 = 0.5. With moment / moments in brackets, whole numbers would give 0
            // until the last.
            player.ShowPose(name, clip.Length * moment / moments);
            return [.. Part(person, "Body").Bones.Select(bone => bone!.Position)];
        }
    }

    [Fact]
    public void Every_served_avatar_is_the_shipped_person_and_has_a_portrait_with_a_face_in_it()
    {
        for (var number = 1; number <= 6; number++)
        {
            Assert.Equal(File.ReadAllBytes(Made($"resources/people/person-{number}.glb")),
                File.ReadAllBytes(Made($"served/avatars/{number}.glb")));
            var portrait = PictureFile.Load(Made($"served/avatars/{number}.png"));
            // The middle of the picture should show the face and the corner the background. Skin
            // is taken to be redder than green, greener than blue and not too dark; the two
            // colours must also differ clearly.
            var (nose, backdrop) = (portrait.ColorAt(portrait.Width / 2, portrait.Height / 2), portrait.ColorAt(0, 0));
            Assert.True(nose.R > nose.G && nose.G > nose.B && nose.Grayscale > 0.2f, $"{nose} is no skin.");
            Assert.True(Vector4.Distance(nose.ToVector(), backdrop.ToVector()) > 0.1f);
        }
    }

    private static string Made(string file) => ShippedContent.Folders(file)[^1];

    private Model Read(string file)
    {
        var reading = Model.ReadFile(Made(file));
        _test.Until(() => reading.IsCompleted);
        return reading.Result!;
    }

    /// <summary>
    /// Reads the file again for each call, so a test can bend one person without touching another.
    /// </summary>
    private Transform Make(string file) => Read(file).Template.Instantiate().Transform;

    /// <summary>
    /// Single throws if the name is missing or occurs twice.
    /// </summary>
    private static Transform Bone(Transform person, string name) =>
        person.SceneObject.FindAllInChildren<Transform>().Single(bone => bone.SceneObject.Name == name);

    private static SkinnedMeshRenderer Part(Transform person, string name) =>
        person.FindChild($"Renderer_{name}")!.Find<SkinnedMeshRenderer>()!;

    private static List<SkinnedMeshRenderer> PartsOf(Transform person) => person.SceneObject.FindAllInChildren<SkinnedMeshRenderer>();

    /// <summary>
    /// One place per vertex, following bones and blend shapes as they are at the moment of the
    /// call.
    /// </summary>
    private static Vector3[] Places(SkinnedMeshRenderer part) => [.. Enumerable.Range(0, part.Mesh!.Positions.Length).Select(part.PlaceOf)];

    /// <summary>Where those vertices were that a change moves by more than a millimetre.</summary>
    private static Vector3[] Moved(SkinnedMeshRenderer part, Action change)
    {
        // The array is filled before the change runs; a lazy sequence would be read afterwards and
        // show no movement.
        var before = Places(part);
        change();
        return [.. before.Zip(Places(part)).Where(pair => Vector3.Distance(pair.First, pair.Second) > 0.001f).Select(pair => pair.First)];
    }
}

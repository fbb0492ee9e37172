using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>As much of a player as an avatar needs: a capsule, a voice, an arm to raise and the shipped body.</summary>
internal sealed class Figure
{
    public Figure(Vector3 place = default)
    {
        Player = new SceneObject("Player");
        Player.Transform.Position = place;
        Player.Add<CharacterController>(body => (body.Height, body.Center, body.Radius) = (1.8f, new Vector3(0, 0.9f, 0), 0.3f));
        Voice = Player.Add<NetworkVoiceChat>();
        Arm = Player.Add<AvatarGrabArmPose>();
        (Arm.elbowPoseTarget, Arm.handReachTarget) = (Point("Elbow", new(0.25f, 1.1f, 0.2f)), Point("Reach", new(0.15f, 1.35f, 0.6f)));
        Avatar = Resources.Shipped.Load<Template>("BaseAvatar")!.Instantiate(Player.Transform);
        Avatar.Name = "Avatar";
    }

    public SceneObject Player { get; }
    public SceneObject Avatar { get; }
    public NetworkVoiceChat Voice { get; }
    public AvatarGrabArmPose Arm { get; }
    public AvatarWalkAnimation Walk => Avatar.Find<AvatarWalkAnimation>()!;
    public SkinnedMeshRenderer Head => Slot("Head");
    public List<SkinnedMeshRenderer> Shown =>
        Avatar.FindAllInChildren<SkinnedMeshRenderer>().FindAll(skin => skin.Enabled && skin.Mesh != null);

    /// <summary>A file of the content service's "avatars".</summary>
    public static byte[] Served(string file) => File.ReadAllBytes(Repository.File(".build", "content", "served", "avatars", file));

    /// <summary>The same as the loader hands it out, with meshes of its own that a test may change.</summary>
    public static SceneObject Import(string file)
    {
        var model = Model.Read(Served(file), file).Result!.Template.Instantiate();
        HalfBodyAvatarNormalizer.Normalize(model);
        return model;
    }

    public Transform Bone(string name) => AvatarBones.FindBoneByName(Avatar.Transform, name)!;

    public SkinnedMeshRenderer Slot(string part) => Avatar.Transform.FindChild($"Renderer_{part}")!.Find<SkinnedMeshRenderer>()!;

    public Figure Wear(string file) => Wear(Import(file));

    /// <summary>The steps that players take, in their order.</summary>
    public Figure Wear(SceneObject model, float scale = 1)
    {
        Assert.True(ServerAvatarApplicator.Transfer(model, Avatar) > 0);
        HeadsetAvatarPostSetup.ApplyArmRestPose(Avatar);
        AvatarHeightAligner.Align(Player.Transform, Avatar.Transform, null, null,
            AvatarHeightAligner.DefaultSettings(1.6f, default, scale, 0.2f));
        AvatarLipSyncUtility.RefreshOnAvatar(Avatar);
        Arm.BindAvatar(Avatar.Transform);
        return this;
    }

    private Transform Point(string name, Vector3 place)
    {
        var point = new SceneObject(name, Player.Transform).Transform;
        point.LocalPosition = place;
        return point;
    }
}

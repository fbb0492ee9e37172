using System.Numerics;

namespace Kovra.Engine;

public enum StereoMode { OneView, OnePassForBothEyes, OnePassForEachEye }

/// <summary>
/// The headset of a world: a head and two controllers. Plain data that exists on every device; where none is worn,
/// nothing of it is tracked. Mouse and keys, the pilot and tests feed it through the same members.
/// </summary>
public sealed class Headset
{
    public const float StandingEyeHeight = 1.6f;

    private const int BeforeTheNetwork = -100;

    /// <summary>Along each side, an eye's picture has so many times the pixels of the window that stands for the headset.</summary>
    private const float PixelsOfEye = 1.5f;

    private readonly World _world;

    private Headset(World world)
    {
        _world = world;
        IsReady = IsActive;
        Head = new TrackedDevice("Simulated Headset", new TrackedPose(Vector3.UnitY * StandingEyeHeight), IsActive);
        Left = new Controller(HandSide.Left, HeadsetSimulator.AtRest(HandSide.Left, Head.Pose), IsActive);
        Right = new Controller(HandSide.Right, HeadsetSimulator.AtRest(HandSide.Right, Head.Pose), IsActive);
        Simulator = new HeadsetSimulator(world, this);
        if (IsActive) world.On(FrameStep.Receive, BeginFrame, BeforeTheNetwork);
    }

    public static Headset Current => Of(World.Current);

    /// <summary>Whether one is worn.</summary>
    public bool IsActive => _world.Settings.XrActive;

    /// <summary>It has started and takes settings.</summary>
    public bool IsReady { get; set; }

    public string Model { get; set; } = "Kovra Simulator";
    public DeviceBuild Build { get; set; } = new();

    public TrackedDevice Head { get; }
    public Controller Left { get; }
    public Controller Right { get; }

    /// <summary>The size of an eye's picture by its usual one. What is lost can be seen once the window has more pixels itself.</summary>
    public float EyeTextureScale { get; set => field = Math.Clamp(value, 0.1f, 2); } = 1;

    /// <summary>How much of that picture is drawn into.</summary>
    public float ViewportScale { get; set => field = Math.Clamp(value, 0.1f, 1); } = 1;

    public int EyeTextureWidth => (int)(_world.Input.WindowSize.X * PixelsOfEye * EyeTextureScale);
    public int EyeTextureHeight => (int)(_world.Input.WindowSize.Y * PixelsOfEye * EyeTextureScale);

    public StereoMode StereoMode { get; } = StereoMode.OneView;

    public Controller this[HandSide side] => side == HandSide.Left ? Left : Right;

    internal HeadsetSimulator Simulator { get; }

    /// <summary>How large the scene is drawn, by the size of the window.</summary>
    internal float PictureScale => IsActive ? MathF.Min(1, PixelsOfEye * EyeTextureScale * ViewportScale) : 1;

    internal static Headset Of(World world) => world.Service(static world => new Headset(world));

    private void BeginFrame()
    {
        var seconds = _world.Clock.UnscaledDelta;
        Simulator.Feed(seconds);
        Head.BeginFrame(seconds);
        Left.BeginFrame(seconds);
        Right.BeginFrame(seconds);
        _world.Input.Named.FeedJump(Right.Primary.IsHeld);
    }
}

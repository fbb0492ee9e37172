/*
 * Builds a test world with a headset device and a rig of head, two hands and providers for moving,
 * turning and teleporting. Tests steer it through Hand, whose calls change what the controller
 * reports, run frames and return the hand, so that gestures can be chained. Whoever creates a
 * Wearer must dispose it, which ends the world with it.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Xr;

/// <summary>Somebody with a headset who stands at the origin and looks forward, both hands out of the way.</summary>
internal sealed class Wearer : IDisposable
{
    public Wearer()
    {
        Test = new TestWorld(usual => usual with { Device = DeviceKind.Headset });
        var rig = new SceneObject("Rig");
        var head = new SceneObject("Head", rig.Transform);
        head.Add<Camera>();
        head.Add<TrackedPoseDriver>();
        Area = rig.Add<PlayArea>();
        // The hands come after Test and Area, because their constructor reads the current headset
        // and hangs them below the play area.
        Left = new Hand(this, HandSide.Left);
        Right = new Hand(this, HandSide.Right);
        rig.Add<MoveProvider>();
        rig.Add<TurnProvider>();
        Teleports = rig.Add<TeleportProvider>();
        Test.Frames(2);
    }

    public TestWorld Test { get; }
    public PlayArea Area { get; }
    public TeleportProvider Teleports { get; }
    public Hand Left { get; }
    public Hand Right { get; }

    public void Dispose() => Test.Dispose();

    internal sealed class Hand
    {
        private readonly Wearer _wearer;

        public Hand(Wearer wearer, HandSide side)
        {
            _wearer = wearer;
            Device = Headset.Current[side];
            // High above the origin and facing backwards, so that an unused hand meets nothing a
            // test puts ahead.
            Device.FedPose = new TrackedPose(new Vector3(0, 2.5f, 0), Rotation.Looking(-Vector3.UnitZ));
            var hand = new SceneObject($"{side}", wearer.Area.Transform);
            hand.Add<HandController>(controller => controller.Side = side);
            Mode = hand.Add<StickMode>();
            (Ray, Direct, Arc) = (hand.Add<RayInteractor>(), hand.Add<DirectInteractor>(), hand.Add<TeleportRay>());
        }

        public Controller Device { get; }
        public StickMode Mode { get; }
        public RayInteractor Ray { get; }
        public DirectInteractor Direct { get; }
        public TeleportRay Arc { get; }

        /// <summary>
        /// Keeps the rotation, so a hand that was only moved still faces backwards.
        /// </summary>
        public Hand MoveTo(float x, float y, float z) => Do(() => Device.FedPose = Device.FedPose with { Position = new Vector3(x, y, z) });
        /// <summary>
        /// The direction starts at the present position, so MoveTo comes first: from (0, 1, 0) to
        /// (0, 1, 5) gives straight ahead.
        /// </summary>
        public Hand PointAt(Vector3 point) =>
            Do(() => Device.FedPose = Device.FedPose with { Rotation = Rotation.Looking(point - Device.FedPose.Position) });
        public Hand Grip(bool held = true) => Do(() => Device.FedGrip = held ? 1 : 0);
        public Hand Trigger(bool held = true) => Do(() => Device.FedTrigger = held ? 1 : 0);
        public Hand Stick(float right, float forward) => Do(() => Device.FedStick = new Vector2(right, forward));

        /// <summary>
        /// Frames run after every change, so Trigger().Trigger(false) is seen as a press and then a
        /// release, not as nothing.
        /// </summary>
        private Hand Do(Action change)
        {
            change();
            _wearer.Test.Frames();
            return this;
        }
    }
}

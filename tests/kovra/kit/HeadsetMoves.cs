using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>What a person in a headset does with head and hands. Places are in the room; without a side, it is the right hand.</summary>
public static class HeadsetMoves
{
    private const HandSide Right = HandSide.Right;

    public static Person<Headset_NetworkPlayerRig> EnterHeadset(this TestRoom room, string name = "Sara", bool admin = false,
        Func<LaunchSettings, LaunchSettings>? settings = null, int avatar = 0, string? token = null, Action? before = null) =>
        room.Enter<Headset_NetworkPlayerRig>(name, DeviceKind.Headset, admin, settings, avatar, token, before);

    extension(Person person)
    {
        public Headset Headset => person.Do(() => Kovra.Engine.Headset.Current);
        public Headset_PlayerRig Rig => person.Find<Headset_PlayerRig>();
        public Transform Eyes => person.Rig.cameraAnchor!;

        public Transform Hand(HandSide side = Right) => side == Right ? person.Rig.rightHand! : person.Rig.leftHand!;

        /// <summary>The hands go along.</summary>
        public void MoveHead(Vector3 to, Quaternion? rotation = null)
        {
            var headset = person.Headset;
            var (from, pose) = (headset.Head.FedPose, InPlayArea(person, to, rotation ?? person.Eyes.WorldRotation));
            headset.Head.FedPose = pose;
            headset.Left.FedPose = pose.ToOuter(from.ToInner(headset.Left.FedPose));
            headset.Right.FedPose = pose.ToOuter(from.ToInner(headset.Right.FedPose));
            person.Room.Frames(2);
        }

        /// <param name="letsGo">Opens the grip while the hand still moves, which throws.</param>
        public void MoveHand(Vector3 to, HandSide side = Right, float seconds = 0, Quaternion? rotation = null, bool letsGo = false)
        {
            var hand = person.Headset[side];
            var (from, pose) = (hand.FedPose, InPlayArea(person, to, rotation ?? person.Hand(side).WorldRotation));
            var frames = Math.Max(1, (int)MathF.Round(seconds / person.World.Clock.UnscaledDelta));
            for (var frame = 1; frame <= frames; frame++)
            {
                var share = frame / (float)frames;
                hand.FedPose = new TrackedPose(
                    Vector3.Lerp(from.Position, pose.Position, share), Quaternion.Slerp(from.Rotation, pose.Rotation, share));
                if (letsGo && frame == frames) hand.FedGrip = 0;
                person.Room.Frames();
            }
            person.Room.Frames();
        }

        public void PointAt(Vector3 point, HandSide side = Right)
        {
            var hand = person.Hand(side).Position;
            person.MoveHand(hand, side, rotation: Rotation.Looking(point - hand));
        }

        /// <summary>Takes what the hand touches or points at, or lets go of it.</summary>
        public void Grip(bool closed = true, HandSide side = Right)
        {
            person.Headset[side].FedGrip = closed ? 1 : 0;
            person.Room.Frames(2);
        }

        public void Trigger(bool pulled = true, HandSide side = Right)
        {
            person.Headset[side].FedTrigger = pulled ? 1 : 0;
            person.Room.Frames(2);
        }

        /// <summary>Presses and releases the controller's button, and waits until everybody knows what came of it.</summary>
        public void PressButton(HandSide side = Right)
        {
            person.Headset[side].FedPrimary = true;
            person.Room.Frames(2);
            person.Headset[side].FedPrimary = false;
            person.Room.Seconds(0.6f);
        }

        /// <summary>Pushes the stick for a moment. Forward, it teleports to where the arc of that hand ends.</summary>
        public void PushStick(Vector2 way, HandSide side = Right)
        {
            person.Headset[side].FedStick = way;
            person.Room.Seconds(0.2f);
            person.Headset[side].FedStick = default;
            person.Room.Seconds(1);
        }

        public void RayClick(Component widget, HandSide side = Right)
        {
            Assert.True(widget.SceneObject.World == person.World, $"{widget} is somebody else's copy.");
            var rect = (RectTransform)widget.Transform;
            person.Do(rect.LayOutNow);
            person.PointAt(rect.ToWorldPoint(new Vector3(rect.Rect.Center, 0)), side);
            person.Trigger(true, side);
            person.Trigger(false, side);
        }
    }

    private static TrackedPose InPlayArea(Person person, Vector3 position, Quaternion rotation) =>
        TrackedPose.Of(person.Rig.Transform).ToInner(new TrackedPose(position, rotation));
}

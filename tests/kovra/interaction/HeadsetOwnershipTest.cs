/*
 * Runs whole rooms with a server and headset wearers to check who owns a thing whose grabbing is
 * handled by Headset_NetworkObjects, NetworkThrowableObject or NetworkedXRGrab. Each test builds
 * its box in the scene callback, lets people in, and then works their hands through HeadsetHolder.
 * Ownership is compared with what the hand holds, since the two can part while an answer is under
 * way or after a refusal.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Interaction;

/// <summary>The three components that give a thing to a headset without the two grabbables.</summary>
public class HeadsetOwnershipTest
{
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Only_a_stealable_thing_goes_from_hand_to_hand_and_the_empty_hand_opens(bool stealable)
    {
        using var room = new TestRoom(scene: () => AddBound().stealable = stealable);
        var (mina, jonas) = (Enter(room, "Mina"), Enter(room, "Jonas"));
        mina.Take();
        // Take would wait for an ownership that never comes when the thing cannot be stolen, so
        // Jonas only aims and asks.
        jonas.Aim();
        jonas.Ask();
        room.Seconds(0.5f);

        var (holder, other) = stealable ? (jonas, mina) : (mina, jonas);
        Assert.Equal((true, true, false, false), (holder.Owns, holder.IsHolding, other.Owns, other.IsHolding));
        Assert.Equal((int)holder.Person.NetworkId, other.Person.Find<Headset_NetworkObjects>().ownerNetId);

        holder.Person.Leave();
        Assert.Equal(-1, other.Person.Find<Headset_NetworkObjects>().ownerNetId);
    }

    [Fact]
    public void A_release_that_the_scene_binds_waits_for_the_second_hand_and_for_the_throw()
    {
        using var room = new TestRoom(scene: () => AddBound().SceneObject.Add<NetworkThrowableObject>());
        var mina = Enter(room, "Mina");
        mina.Take();
        // The left hand grips and opens while the right still holds. Its exit may reach the bound
        // Release, which must not give the box up.
        mina.Enlarge();
        room.Seconds(0.3f);
        Assert.True(mina.Owns);
        mina.LetGo();
        room.Until(() => !mina.Owns);

        mina.Take();
        // The hand covers 1.75 m in 0.25 s, so 7 m/s. The server's body has to be faster than the
        // hand, between 9 and 12.
        mina.Throw(new Vector3(0, 0, 7));
        room.Seconds(0.3f);
        Assert.InRange(room.Server.Box().Find<RigidBody>()!.Velocity.Z, 9, 12);
    }

    [Fact]
    public void An_animated_thing_is_owned_while_it_is_held_and_leaves_the_hand_in_a_listed_state()
    {
        using var room = new TestRoom(scene: () =>
        {
            var box = AddBare();
            var grab = box.Add<NetworkedXRGrab>(grab => grab.grabInteractable = box.Find<GrabInteractable>());
            grab.animator = PropsTest.AddDoor(new SceneObject("Door", box.Transform));
            // Lists the clip of the door's second state as one in which the box cannot be grabbed.
            grab.disabledGrabAnimations = [grab.animator.States[1].Clip!];
        });
        var (mina, jonas) = (Enter(room, "Mina"), Enter(room, "Jonas"));
        mina.Person.Link.Set(delaySeconds: 0.1);
        // Switched off by hand to show that the component itself turns it on again.
        jonas.Person.Find<GrabInteractable>("Box").Enabled = false;
        mina.Aim();
        mina.Ask();
        // Opens the hand before the server can have answered, as the link has a delay of 0.1 s.
        // The late answer must not leave Mina as owner.
        mina.LetGo();
        room.Seconds(1);
        Assert.False(mina.Owns, "A short tap left it with its owner.");
        Assert.True(jonas.Person.Find<GrabInteractable>("Box").Enabled, "Outside the listed states it opens in every frame.");

        mina.Take();
        mina.Person.Find<NetworkedXRGrab>().TriggerAnimation(new NameHash("Open").Value);
        room.Seconds(0.6f);
        Assert.Equal("Opening", jonas.Person.Find<Animator>("Door").StateOf()!.Name);
        // Her grip is still closed here, so the state of the door alone has emptied the hand.
        Assert.False(mina.Owns || mina.IsHolding);

        // Opens the real grip first, because the next Take needs a fresh closing. That Take is
        // also the check: it only returns once she owns the box again.
        mina.LetGo();
        mina.Person.Find<Animator>("Door").SetTrigger("Close");
        room.Seconds(0.2f);
        mina.Take();
    }

    internal static SceneObject AddBare()
    {
        var box = new SceneObject("Box");
        box.Transform.Position = Things.Start;
        box.Add<NetworkObject>();
        box.Add<NetworkTransform>();
        box.Add<BoxCollider>(collider => collider.Size = new Vector3(0.2f));
        // Keeps the box floating at its start, where the hands reach for it.
        box.Add<RigidBody>().IsKinematic = true;
        box.Add<GrabInteractable>();
        return box;
    }

    private static Headset_NetworkObjects AddBound()
    {
        var owned = AddBare().Add<Headset_NetworkObjects>(owned => owned.ownerNetId = 0);
        // Binds the release as a scene would. The listener ignores its argument, so it does not
        // tell which hand let go.
        owned.Find<GrabInteractable>()!.SelectExited.AddListener(_ => owned.Release());
        return owned;
    }

    private static HeadsetHolder Enter(TestRoom room, string name) => (HeadsetHolder)Holder.Enter(room, DeviceKind.Headset, name);
}

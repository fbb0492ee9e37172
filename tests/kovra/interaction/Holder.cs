/*
 * Gives the tests one set of actions for handling a thing, whatever the device: aim, ask, carry,
 * turn, enlarge and let go. Holder has the shared steps, ViewHolder adds what desktop and phone do
 * with the middle of the view, and the three sealed classes turn each action into mouse, key,
 * touch or controller input. Most actions run frames of the room themselves, so their order is
 * also the order in time. A test calls Enter, then Take or the separate Aim and Ask, and then the
 * rest.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interaction;

/// <summary>Somebody who handles a thing, such as the box of <see cref="Things"/>, with the controls of their kind of device.</summary>
internal abstract class Holder(TestRoom room, Person person)
{
    public Person Person { get; } = person;
    public string Thing { get; set; } = "Box";
    public Transform Box => Person.Box(Thing);
    /// <summary>
    /// Whether the network gives this person the thing. IsHolding tells what their own hand or view
    /// does, and the two can differ until the server has answered.
    /// </summary>
    public bool Owns => Box.Find<SharedBody>()!.IsOwned;
    public abstract bool IsHolding { get; }

    protected TestRoom Room { get; } = room;

    public static Holder Enter(TestRoom room, DeviceKind device, string name = "Mina") => device switch
    {
        DeviceKind.Phone => new PhoneHolder(room, room.Enter(name, device)),
        DeviceKind.Headset => new HeadsetHolder(room, room.Enter(name, device)),
        _ => new DesktopHolder(room, room.Enter(name, device)),
    };

    /// <summary>
    /// Waits until the ownership has arrived, so it only suits a grab that should succeed. For a
    /// refusal use Aim and Ask.
    /// </summary>
    public void Take()
    {
        Aim();
        Ask();
        Room.Until(() => Owns);
        Room.Frames(2);
    }

    /// <summary>Gets ready, so that <see cref="Ask"/> takes only a few frames.</summary>
    public void Aim() => AimAt(Box.Position);

    /// <summary>With the view or the right hand. What is held goes along.</summary>
    public abstract void AimAt(Vector3 place);
    public abstract void Ask();

    /// <summary>About a metre to the right.</summary>
    public abstract void Carry();
    public abstract void Turn();
    public abstract void Enlarge();
    public abstract void LetGo();

    /// <summary>With the left button, which on a phone is a finger.</summary>
    public void Drag(Vector2 from, Vector2 by, int frames = 10)
    {
        Person.Input.FeedMouse(from, default);
        Person.Input.FeedMouseButton(0, true);
        // The press gets a frame of its own at the start, so that whatever lies there takes the
        // drag before the first movement.
        Room.Frames();
        for (var i = 1; i <= frames; i++)
        {
            Person.Input.FeedMouse(from + by * i / frames, by / frames);
            Room.Frames();
        }
        Person.Input.FeedMouseButton(0, false);
        Room.Frames();
    }

    protected Vector2 Middle => Person.Input.WindowSize / 2;
}

/// <summary>Aims with the middle of the view.</summary>
internal abstract class ViewHolder(TestRoom room, Person person) : Holder(room, person)
{
    public abstract void Look(float down, float right, int frames = 1);

    /// <summary>The thing that is held, or aimed at.</summary>
    public abstract void Delete();

    /// <summary>What is held, by about so many metres away from the eyes.</summary>
    public abstract void Push(float metres);

    public override void AimAt(Vector3 place)
    {
        // Camera.Main is static, so it is read in the person's own world.
        var eyes = Person.Do(() => Camera.Main!.Transform);
        var wanted = Rotation.Looking(place - eyes.Position).ToAngles();
        // Look takes a turn and not a direction, hence the difference from where the eyes point
        // now.
        Look(Rotation.Difference(eyes.Angles.X, wanted.X), Rotation.Difference(eyes.Angles.Y, wanted.Y));
    }

    /// <summary>
    /// At the starting distance of 2 m, 30 degrees move the thing 2 × sin 30 = 1 m sideways.
    /// </summary>
    public override void Carry() => Look(0, 30, frames: 30);
}

internal sealed class DesktopHolder(TestRoom room, Person person) : ViewHolder(room, person)
{
    public override bool IsHolding => Person.Own<Windows_InteractionSystem>().IsHoldingObject;

    public override void Look(float down, float right, int frames = 1)
    {
        for (var i = 0; i < frames; i++) Person.Turn(down / frames, right / frames);
    }

    public override void Ask() => Person.Click(Middle);

    public override void Turn() => WithGizmo(Config.rotateKey, Middle + new Vector2(30, 0));

    public override void Enlarge() => WithGizmo(Config.scaleGizmoKey, Middle);

    /// <summary>
    /// The same click as Ask: it grabs with an empty hand and lets go with a full one, so an extra
    /// call reverses the state.
    /// </summary>
    public override void LetGo() => Person.Click(Middle);

    public override void Delete() => Person.Tap(Config.deleteKey);

    public override void Push(float metres)
    {
        // A notch is 0.25 m, so 2.5 m take 10 notches.
        Person.Input.FeedWheel(new Vector2(0, metres * 4));
        Room.Frames(3);
    }

    private void WithGizmo(Key key, Vector2 handle)
    {
        // The key opens the gizmo and, after the drag, closes it. At the 0.0012 per pixel of the
        // middle handle, 200 pixels make a scale of 1.24.
        Person.Tap(key);
        Drag(handle, new Vector2(0, key == Config.rotateKey ? 25 : 200));
        Person.Tap(key);
    }
}

internal sealed class PhoneHolder(TestRoom room, Person person) : ViewHolder(room, person)
{
    public Android_GizmoUI Panel => Person.Find<Android_GizmoUI>();
    public override bool IsHolding => Hud.IsHoldingObject;

    private Android_Raycast Hud => Person.Find<Android_Raycast>();

    public override void Ask() => Person.Click(Hud.grabButton!);

    public override void Turn() => WithGizmo(Panel.rotateBtn!, Middle + new Vector2(30, 0), 25);

    public override void Enlarge() => WithGizmo(Panel.scaleBtn!, Middle, 200);

    public override void LetGo() => Person.Click(Hud.grabButton!);

    public override void Look(float down, float right, int frames = 1)
    {
        // Undoes the sensitivity so that an angle comes out as asked: with a sensitivity of 10 a
        // degree takes 6 pixels.
        var pixelsPerDegree = 60 / ((Android_NetworkCharacterController)Person.Player).cameraSensitivity;
        // Starts right of and above the middle, away from the thing. Looking down is a swipe
        // downwards, hence the minus.
        Drag(Middle * new Vector2(1.5f, 1.3f), new Vector2(right, -down) * pixelsPerDegree, frames);
    }

    public override void Delete() => Person.Click(Panel.deleteBtn!);

    public override void Push(float metres)
    {
        // Dragging moves the thing only in the distance mode, at 100 pixels a metre. The second
        // click leaves the mode, so that later swipes turn the view again.
        Person.Click(Panel.distanceButton!);
        Drag(Middle * 1.2f, new Vector2(0, metres * 100));
        Person.Click(Panel.distanceButton!);
        Room.Frames(3);
    }

    private void WithGizmo(Button mode, Vector2 handle, float upwards)
    {
        Person.Click(mode);
        Drag(handle, new Vector2(0, upwards));
        Person.Click(mode);
    }
}

internal sealed class HeadsetHolder(TestRoom room, Person person) : Holder(room, person)
{
    public Controller Right => Person.Do(() => Headset.Current.Right);
    public Controller Left => Person.Do(() => Headset.Current.Left);
    public override bool IsHolding => Box.Find<GrabInteractable>()!.IsSelected;

    public override void AimAt(Vector3 place) => Reach(Right, place);

    public override void Ask() => Grip(Right, true);

    public override void Carry() => Move(Right, Vector3.UnitX, seconds: 1);

    public override void Turn()
    {
        Right.FedPose = Right.FedPose with { Rotation = Rotation.FromAngles(0, 0, 40) * Right.FedPose.Rotation };
        Room.Frames(2);
    }

    public override void Enlarge()
    {
        // The right hand is at the box, so the hands go from 0.1 to 0.13 m apart, which makes a
        // scale of about 1.3.
        Reach(Left, Box.Position - Vector3.UnitX * 0.1f);
        Grip(Left, true);
        Move(Left, Vector3.UnitX * -0.03f, seconds: 0.2f);
        Grip(Left, false);
    }

    public override void LetGo() => Grip(Right, false);

    public void Reach(Controller hand, Vector3 place)
    {
        // Fed poses are relative to the play area, so the world position is converted. The new
        // pose has no rotation passed to it, so an earlier Turn is not kept.
        hand.FedPose = new TrackedPose(Person.Find<PlayArea>().Transform.ToLocalPoint(place));
        Room.Frames(2);
    }

    public void Grip(Controller hand, bool closed)
    {
        hand.FedGrip = closed ? 1 : 0;
        Room.Frames();
    }

    public void Move(Controller hand, Vector3 by, float seconds)
    {
        // Counts on 60 frames a second. A time that rounds to no frames moves nothing.
        var frames = (int)MathF.Round(seconds * 60);
        for (var i = 0; i < frames; i++)
        {
            // Adds to the fed pose, so the direction is in the axes of the play area and not of
            // the world.
            hand.FedPose = hand.FedPose with { Position = hand.FedPose.Position + by / frames };
            Room.Frames();
        }
    }

    public void Throw(Vector3 velocity)
    {
        Move(Right, velocity * 0.25f, seconds: 0.25f);
        // Opens the hand right after the last step, while it still has its speed. A pause here
        // would weaken the throw.
        LetGo();
    }
}

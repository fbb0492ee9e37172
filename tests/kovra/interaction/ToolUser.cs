/*
 * Gives tests one set of calls for presentation tools, whatever device the person uses. Each call
 * asks WearsHeadset first: in a headset the tool is fetched with a ray click and worked by hand,
 * grip and trigger, otherwise by key, mouse or button on the screen. Most calls end with a wait,
 * so a test can check the other peers directly afterwards.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interaction;

/// <summary>Laser, pen and confetti, each worked with the controls of the person's kind of device.</summary>
internal static class ToolUser
{
    extension(Person person)
    {
        public bool WearsHeadset => person.Player is Headset_NetworkPlayerRig;

        /// <summary>In a headset the laser is taken into the hand and pointed straight ahead.</summary>
        public void SwitchLaserOn()
        {
            if (person.WearsHeadset) person.TakeTool("Laser_Button", person.Own<Headset_LaserHandler>().laserObject!);
            else person.Use(Config.laserPointerKey, "Laser_Button");
        }

        public void SwitchLaserOff()
        {
            // Opening the right hand lets go of the laser. Without a headset the same key or
            // button switches it both ways, so call this only while the laser is on.
            if (person.WearsHeadset) person.Grip(false);
            else person.Use(Config.laserPointerKey, "Laser_Button");
            person.Room.Seconds(0.5f);
        }

        public void FireConfetti()
        {
            if (person.WearsHeadset)
            {
                var handler = person.Own<Headset_ConfettiHandler>();
                // A tool already in the hand is kept, so firing again only pulls the trigger.
                if (!handler.IsGrabbed) person.TakeTool("Confetti_Button", handler.confettiToolObject!);
                person.Trigger();
                person.Trigger(false);
                person.Room.Seconds(0.5f);
            }
            else person.Use(Config.confettiKey, "Confetti_Button");
        }

        public void TakePen()
        {
            if (person.WearsHeadset) person.TakeTool("Pen_Button", person.Own<Headset_PenHandler>().penObject!);
            else person.Tap(Config.penDrawKey);
        }

        /// <summary>A level stroke from left to right, through the middle of the view.</summary>
        public void DrawStroke(bool finishes = true)
        {
            if (person.WearsHeadset)
            {
                // The hand reaches its start before the trigger is pulled, so the approach draws
                // nothing. The stroke then runs from 0.2 m left of the eyes to 0.2 m right, along
                // the world's X axis.
                person.MoveHand(person.Eyes.Position + new Vector3(-0.2f, 0, 0.4f), seconds: 0.5f);
                person.Trigger();
                person.MoveHand(person.Hand().Position + new Vector3(0.4f, 0, 0), seconds: 0.5f);
                if (finishes) person.Trigger(false);
            }
            else
            {
                // Steps of ten pixels from -100 to 100 around the middle give 21 points, with the
                // button held throughout. Without finishing, it stays down.
                for (var step = -10; step <= 10; step++) person.DragTo(person.Input.WindowSize / 2 + new Vector2(step * 10, 0));
                if (finishes) person.Input.FeedMouseButton(0, false);
            }
            person.Room.Seconds(0.5f);
        }

        public void DragTo(Vector2 screenPoint)
        {
            person.Input.FeedMouse(screenPoint, default);
            person.Input.FeedMouseButton(0, true);
            person.Room.Frames();
        }

        public void TakeTool(string button, SceneObject tool, HandSide side = HandSide.Right)
        {
            person.RayClick(person.Find<Button>(button));
            Assert.True(tool.Active, $"{button} did not bring the tool.");
            // The ray click only turned the hand, so this is still where it was before. After
            // gripping, the hand returns here and keeps the identity rotation, which leaves the
            // tool pointing straight ahead.
            var rest = person.Hand(side).Position;
            person.MoveHand(tool.Transform.Position, side, rotation: Quaternion.Identity);
            person.Grip(true, side);
            person.MoveHand(rest, side, seconds: 0.5f);
            person.Room.Seconds(0.5f);
        }

        public void ThrowTool()
        {
            // About 0.82 m in 0.2 s, so the right hand lets go at roughly 4 m/s.
            person.MoveHand(person.Hand().Position + new Vector3(0, 0.2f, 0.8f), seconds: 0.2f, letsGo: true);
            person.Room.Seconds(1);
        }

        // Both ways end with the same pause, since Tap itself waits 0.6 s after the key.
        private void Use(Key key, string button)
        {
            if (person.Player is Windows_NetworkCharacterController) person.Tap(key);
            else
            {
                person.Click(person.Find<Button>(button));
                person.Room.Seconds(0.6f);
            }
        }
    }
}

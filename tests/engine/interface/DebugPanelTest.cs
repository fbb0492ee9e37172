/*
 * Plays a user on a DebugPanel and checks that the clicks and keys reach the fields of Tuner.
 * ShowDebugPanel passes each value in and stores what the control returns, so the test can read
 * the fields right after the input. The clicks go to fixed places, so they have to be changed
 * along with the order and sizes of the controls.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interface;

public class DebugPanelTest
{
    [Fact]
    public void A_panel_tells_at_once_what_the_user_did()
    {
        using var screen = new TestScreen();
        var tuner = new SceneObject("Tuner").Add<Tuner>();
        var world = screen.Canvas.SceneObject.World;
        var shown = new List<Canvas>();
        using var drawing = world.On(FrameStep.Draw, () => Canvas.DrawAll(world, shown));
        screen.Frames(2);

        screen.Click(At(40, 80));
        Assert.Equal(1, tuner.Greetings);

        screen.MoveTo(At(200, 80));
        screen.Press();
        Assert.True(tuner.IsTalking);
        screen.Release();
        Assert.False(tuner.IsTalking);

        screen.Click(At(40, 112));
        Assert.True(tuner.IsLoud);
        Assert.Equal(1, tuner.Pitch);
        // Column 120 hits the middle of the slider, and halfway from 0.5 to 2.5 is 1.5.
        screen.Click(At(120, 144));
        Assert.Equal(1.5f, tuner.Pitch, 0.02f);
        screen.Click(At(60, 176));
        screen.Type("سلام");
        Assert.Equal("سلام", tuner.User);
        // Three columns share the 344 units that begin at 20, about 115 each, so 280 falls into
        // the third, which is index 2.
        screen.Click(At(280, 204));
        Assert.Equal(2, tuner.Voice);

        screen.Frames(20);
        // The drawing of each frame has been adding to this list; once emptied, its last entry
        // comes from the call below.
        shown.Clear();
        Canvas.DrawAll(world, shown);
        Pictures.Save(shown[^1].Picture!, "debug-panel");

        tuner.Enabled = false;
        screen.Frames();
        screen.Click(At(40, 80));
        Assert.Equal(1, tuner.Greetings);
    }

    /// <summary>
    /// The panel counts from the top, the mouse from the bottom of a screen 720 high: 80 from the
    /// top becomes 640.
    /// </summary>
    private static Vector2 At(float left, float top) => new(left, 720 - top);

    private sealed class Tuner : Behaviour, IDebugPanel
    {
        public int Greetings, Voice;
        public bool IsTalking, IsLoud;
        public float Pitch = 1;
        public string User = "";
        private string _key = "key";

        public void ShowDebugPanel(DebugPanel panel)
        {
            panel.Box(12, 12, 360, 270, "Voice");
            using var area = panel.Area(20, 40, 344, 240);
            panel.Label($"Status: ready  Name: {User}");
            using (panel.Row())
            {
                if (panel.Button("Say hello", 100)) Greetings++;
                // The text changes while the button is held, and the hold has to go on under the
                // new text.
                IsTalking = panel.HoldButton(IsTalking ? "Release to send" : "Hold to talk", 140);
                // Holds for the controls that follow, so it is switched on again after Clear;
                // otherwise the rest of the panel would be disabled too.
                panel.Enabled = false;
                if (panel.Button("Clear")) Greetings = 0;
                panel.Enabled = true;
            }
            IsLoud = panel.Toggle(IsLoud, "Loud");
            Pitch = panel.Slider(Pitch, 0.5f, 2.5f);
            User = panel.TextField(User);
            Voice = panel.Grid(Voice, ["Ash", "Coral", "سارا", "Sage"], 3);
            _key = panel.PasswordField(_key);
        }
    }
}

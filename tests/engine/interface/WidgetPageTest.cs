/*
 * Takes one page per language through three states, at rest, typing and choosing, and saves a
 * picture of each; its only assertion is that the dropdown is open.
 */
using Kovra.Engine;

namespace Kovra.Tests.Interface;

/// <summary>Pictures to look at: every widget at rest, and the states that only a user brings about.</summary>
public class WidgetPageTest
{
    [Theory, InlineData("english", false), InlineData("persian", true)]
    public void Every_widget_shows_its_states(string language, bool persian)
    {
        using var screen = new TestScreen();
        // Switches off the screen's own canvas, so that the page's canvas alone is in play.
        screen.Canvas.SceneObject.ActiveSelf = false;
        var page = new WidgetPage(persian);
        screen.Frames(2);
        Pictures.Save(page.Canvas.Draw(), $"widgets-{language}");

        screen.MoveTo(TestScreen.Middle(page.Server));
        screen.Click(page.Name);
        // Shift and Home select from the caret back to the start of the name.
        screen.Keys(Key.LeftShift, Key.Home);
        screen.Frames(10);
        Pictures.Save(page.Canvas.Draw(), $"widgets-{language}-typing");

        screen.Keys(Key.Tab);
        screen.Click(page.Server);
        screen.Keys(Key.Down);
        screen.Frames(10);
        Assert.True(page.Server.IsOpen);
        Pictures.Save(page.Canvas.Draw(), $"widgets-{language}-choosing");
    }
}

using Kovra.Engine;

namespace Kovra.Tests;

public class WidgetPageTest
{
    [Theory, InlineData("english", false), InlineData("persian", true)]
    public void Every_widget_can_be_drawn(string language, bool persian)
    {
        using var world = new TestWorld();
        var page = new WidgetPage(persian);
        world.Frames(3);
        var picture = page.Canvas.Draw();
        Pictures.Save(picture, $"widgets-{language}");
    }
}

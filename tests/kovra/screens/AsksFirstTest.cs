/*
 * Checks that a question opened by a button takes no answer from a click that follows too quickly,
 * and that later clicks confirm it just once.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class AsksFirstTest
{
    [Fact]
    public void A_double_click_is_no_answer_though_it_falls_into_two_long_frames()
    {
        using var world = new TestWorld();
        var button = new SceneObject("Delete").Add<Button>();
        var question = new SceneObject("Question", button.Transform) { ActiveSelf = false }.Add<Button>();
        var answers = 0;
        button.SceneObject.Add<AsksFirst>(asks => asks.question = question).Confirmed.AddListener(() => answers++);
        Click(button);
        Click(question);
        Assert.Equal(0, answers);
        Click(question);
        Click(question);
        Assert.Equal(1, answers);

        // Each click is followed by one single step of half a second, so the first click on the
        // question comes only one frame after it was opened.
        void Click(Button pressed)
        {
            pressed.Clicked.Invoke();
            world.World.Step(0.5f);
        }
    }
}

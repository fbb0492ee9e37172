/*
 * Checks how the texts of a task board reach its copies, and how a clipboard behaves for somebody
 * in a headset. The first two tests build small scenes by hand, and the first steps its world
 * frame by frame; the later ones open a TestRoom from MakeRoomWithClipboard, which itself calls
 * MakeList for the board and its copy. TextOf finds labels by root and name, also in a closed
 * panel, so a test can write on the board and read the copy. In a room it has to be called within
 * a person's Do.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Training;

/// <summary>The copies of a checklist, and the clipboard that only somebody in a headset has.</summary>
public sealed class TaskListTest
{
    private static readonly Color Done = new(0, 0.5f, 0);

    [Theory, InlineData(false), InlineData(true)]
    public void The_copies_follow_the_board_by_the_paths_of_its_texts(bool onlyWhileVisible)
    {
        using var test = new TestWorld();
        // The flag decides whether a closed list is kept up to date or filled when it opens; both
        // cases must agree after the click.
        var panel = MakeList(mirror => mirror.syncOnlyWhenManualChecklistVisible = onlyWhileVisible);
        test.World.Step(0.02f);
        Assert.False(panel.checklistPanel!.Active);

        var (board, copy, other) = (TextOf("Contents", "Task 1"), TextOf("ManualContents", "Task 1"), TextOf("ManualContents", "Own"));
        (board.Text, board.Color) = ("Fill the tank", Done);
        for (var frame = 0; frame < 10; frame++) test.World.Step(0.02f);
        Assert.Equal(onlyWhileVisible ? "" : "Fill the tank", copy.Text);
        panel.androidButton!.Click();
        // "Own" has no counterpart on the board, so its text must survive the copying.
        Assert.Equal(("Fill the tank", Done, "Mine"), (copy.Text, copy.Color, other.Text));

        // A millionth of red counts as no change, so the copy must keep the old colour.
        board.Color = Done with { R = 0.000001f };
        for (var frame = 0; frame < 10; frame++) test.World.Step(0.02f);
        Assert.Equal(Done, copy.Color);
        panel.androidButton.Click();
        Assert.False(panel.IsChecklistVisible || panel.checklistPanel.Active);
    }

    [Fact]
    public void The_answers_of_a_clipboard_get_words_in_place_of_pictures()
    {
        using var test = new TestWorld();
        var board = new SceneObject("ClipBoard").Transform;
        var yes = AddButton("Board_YesButton", new Vector3(2, 2, 0));
        var no = AddButton("NoButton", new Vector3(0, 1, 0));
        // Carries the right name but no Button, so it must not be counted: the result stays 2.
        new SceneObject("YesButton", board).Add<Image>();

        Assert.Equal(2, ClipboardYesNoButtonLabels.ConvertUnder(board, 42, Color.Black));
        // A second call must give the same count and, as Assert.Single below shows, must not add
        // another label.
        Assert.Equal(2, ClipboardYesNoButtonLabels.ConvertUnder(board, 42, Color.Black));
        // A depth of zero is replaced, by 2 for the scale (2, 2, 0) and by 1 for (0, 1, 0), while
        // the zero width stays.
        Assert.Equal((new Vector3(2), Vector3.One with { X = 0 }), (yes.LocalScale, no.LocalScale));
        Assert.Equal([ClipboardYesNoButtonLabels.YesLabel, ClipboardYesNoButtonLabels.NoLabel],
            ((Transform[])[yes, no]).Select(button => Assert.Single(button.Children).Find<Label>()!.Text));

        Transform AddButton(string name, Vector3 scale)
        {
            var button = new SceneObject(name, board).Add<Button>();
            new SceneObject("Image", button.Transform).Add<Image>();
            button.Transform.LocalScale = scale;
            return button.Transform;
        }
    }

    [Fact]
    public void A_headsets_button_brings_the_clipboard_which_stays_where_a_hand_leaves_it()
    {
        using var room = new TestRoom(MakeRoomWithClipboard);
        var sara = room.EnterHeadset();
        // The clipboard is hidden in a headset until the button is pressed, so a search of active
        // objects would miss it.
        var clipboard = sara.Do(() => Search.ByName("ClipBoard", alsoInactive: true)!.Transform);
        Assert.False(clipboard.SceneObject.Active);
        Assert.True(room.Enter("Jonas").Find<Transform>("ClipBoard").SceneObject.Active);

        sara.PressButton();
        Assert.True(clipboard.SceneObject.Active && !sara.Player.IsTabletVisible);
        // The shelf's scale of 2 times the clipboard's own 0.25 gives 0.5, which must be kept when
        // it is brought.
        Near.Equal(new Vector3(0.5f), clipboard.WorldScale, 0.001f);
        // A dot product above 0.99 means that it faces her within about eight degrees.
        Assert.True(Vector3.Dot(clipboard.Forward, (sara.Eyes.Position - clipboard.Position).Level().Normalized()) > 0.99f);
        sara.Do(() => TextOf("Contents", "Task 1").Text = "Changed");
        room.Seconds(0.3f);
        Assert.All(sara.Do(() => Search.All<Label>()).Where(text => text.Name == "Task 1"), text => Assert.Equal("Changed", text.Text));

        sara.MoveHand(clipboard.Position);
        sara.Grip();
        sara.MoveHand(clipboard.Position + new Vector3(0.2f, 0.1f, 0), seconds: 0.5f);
        sara.Grip(closed: false);
        var left = clipboard.Position;
        // Once a hand has put it down, it must no longer follow her head.
        sara.MoveHead(sara.Eyes.Position + Vector3.UnitX);
        room.Seconds(0.5f);
        Near.Equal(left, clipboard.Position);

        sara.PressButton();
        Assert.False(clipboard.SceneObject.Active);
        sara.PressButton();
        Assert.True(clipboard.SceneObject.Active);
        // Hiding and showing it again gives up the place where the hand left it and brings it to
        // where her head is now.
        Assert.True(Vector3.Distance(left, clipboard.Position) > 0.5f);
    }

    [Fact]
    public void The_clipboard_hangs_above_what_its_wearer_works_on_also_while_they_look_down()
    {
        using var room = new TestRoom(MakeRoomWithClipboard);
        var sara = room.EnterHeadset();
        sara.PressButton();
        var clipboard = sara.Find<Transform>("ClipBoard");
        foreach (var degreesDown in (float[])[0, 50])
        {
            // The height is measured from the eyes, so looking down by 50 degrees must not lower
            // it.
            sara.MoveHead(sara.Eyes.Position, Rotation.FromAngles(degreesDown, 0, 0));
            Assert.InRange(clipboard.Position.Y - sara.Eyes.Position.Y, 0.2f, 0.4f);
        }
    }

    private static void MakeRoomWithClipboard()
    {
        MakeList(_ => { });
        var shelf = new SceneObject("Shelf").Transform;
        shelf.LocalScale = new Vector3(2);
        var clipboard = new SceneObject("ClipBoard", shelf).Transform;
        clipboard.LocalScale = new Vector3(0.25f);
        var contents = new SceneObject("Content", new SceneObject("Paper", clipboard).Transform);
        new SceneObject("Task 1", contents.Transform).Add<Label>();
    }

    private static GeneratorPlatformTaskListUI MakeList(Action<GeneratorChecklistMirror> prepare)
    {
        var board = new SceneObject("Contents").Transform;
        new SceneObject("Task 1", board).Add<Label>();
        var list = new SceneObject("Task list");
        var contents = new SceneObject("ManualContents", new SceneObject("Panel", list.Transform).Transform).Transform;
        new SceneObject("Task 1", contents).Add<Label>();
        new SceneObject("Own", contents).Add<Label>().Text = "Mine";
        // The component to add is told by the type of prepare's parameter, a
        // GeneratorChecklistMirror. The texts are made before it.
        list.Add(prepare);
        return list.Add<GeneratorPlatformTaskListUI>(panel =>
        {
            panel.checklistPanel = contents.Parent!.SceneObject;
            // One button stands for both kinds of device.
            panel.androidButton = panel.windowsButton = new SceneObject("Open", list.Transform).Add<Button>();
        });
    }

    private static Label TextOf(string root, string name) =>
        Search.ByName(root, alsoInactive: true)!.Transform.FindChild(name)!.Find<Label>()!;
}

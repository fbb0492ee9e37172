/*
 * Loads a scene written as YAML and checks that its layout, starting values and event bindings
 * work. The slider and the button in the text name the object "Server" and call ServerList.Choose
 * there, which sets the dropdown on that object.
 */
using Kovra.Engine;

namespace Kovra.Tests.Interface;

public class ScreenDocumentTest
{
    private const string Form = """
        objects:
          - name: Canvas
            Canvas:
            CanvasScaler: { referenceSize: [1280, 720] }
            children:
              - name: Panel
                RectTransform: { sizeDelta: [400, 100] }
                Image: { color: "#1D2340", corners: 16 }
                ListLayout: { fitsHeight: true, padding: 24 }
                children:
                  - name: Volume
                    Slider: { value: 70, max: 100, valueChanged: { Server: Choose(1) } }
                  - name: Server
                    Dropdown: { value: 2, options: [Berlin, Tehran, Toronto] }
                    ServerList:
                  - name: Join
                    Button: { text: Join, look: primary, clicked: { Server: Choose(0) } }
        """;

    [Fact]
    public void A_screen_is_described_in_a_few_lines()
    {
        using var test = new TestWorld();
        test.World.Scenes.LoadNow("Form", new Resources(new TestFiles(("Form.scene.yaml", Form))).Load<SceneDocument>("Form")!.Make);
        test.Frames(2);
        var panel = (RectTransform)Search.ByPath("Canvas/Panel")!.Transform;
        panel.LayOutNow();
        // Three rows of 44, two gaps of 8 and the padding of 24 above and below make 196. The
        // fitted height replaces the 100 given in the text.
        Assert.Equal(3 * 44 + 2 * 8 + 2 * 24, panel.Size.Y);

        // Its values are there from the beginning, whatever their order, and were no changes.
        var (slider, list) = (Search.First<Slider>()!, Search.First<Dropdown>()!);
        // Had loading the 70 counted as a change, Choose(1) would have turned the list to
        // "Tehran".
        Assert.Equal((70, "Toronto"), (slider.Value, list.ChosenText));
        slider.Value = 20;
        Assert.Equal("Tehran", list.ChosenText);

        // What the scene has bound outlives the listeners that were added later.
        var button = Search.First<Button>()!;
        button.Clicked.AddListener(() => list.Value = 2);
        button.Clicked.RemoveAllListeners();
        button.Click();
        Assert.Equal("Berlin", list.ChosenText);
    }
}

public sealed class ServerList : Behaviour
{
    /// <summary>
    /// The scene text calls this by name, so renaming it means changing Form as well.
    /// </summary>
    public void Choose(int place) => SceneObject.Find<Dropdown>()!.Value = place;
}

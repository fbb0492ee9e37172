/*
 * Builds a panel of widgets from one template and operates it as a user would, to check that calls
 * written in the document reach the Counter on the panel. The local function Try runs the same
 * steps on the original and then on a copy. In the copy, the calls have to reach the copy's own
 * Counter.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Documents;

public sealed class InterfaceDocumentTest
{
    public sealed class Counter : Behaviour
    {
        public int Count { get; set; }
        public string LastText { get; set; } = "";
        public void Add(int by) => Count += by;
        public void Note(string text) => LastText = text;
        /// <summary>
        /// Shares its name with the method above, so the call in the document has to be matched by
        /// its two values.
        /// </summary>
        public void Note(string text, int count) => (LastText, Count) = (text, count);
        public void Slide(float value) => Count = (int)(value * 100);
    }

    /// <summary>
    /// The quoted comma in "a, b" must not split the value. "Slide" is written without a value and
    /// receives the slider's own, and ".." means the parent.
    /// </summary>
    private const string Panel = """
        RectTransform: { place: Fill }
        Counter:
        children:
          - name: Ok
            RectTransform: { anchoredPosition: [0, 100], sizeDelta: [200, 50] }
            Button: { text: OK, clicked: { Panel: Add(3) } }
          - name: Say
            Button:
              text: Say
              clicked:
                - Panel: Counter.Note("a, b", 7)
          - name: Volume
            RectTransform: { anchoredPosition: [0, 200] }
            Slider: { valueChanged: { ..: Slide }, value: 0.5 }
          - name: List
            RectTransform: { sizeDelta: [300, 100], anchoredPosition: [0, -200] }
            ScrollView:
            children:
              - name: Content
                ListLayout:
        """;

    [Fact]
    public void Widgets_are_described_with_what_they_call_and_work_alike_in_a_copy()
    {
        using var screen = new TestScreen();
        var resources = new Resources(new TestFiles(("Panel.template.yaml", Panel)));
        var original = resources.Load<Template>("Panel")!.Instantiate(screen.Canvas.Transform);
        Try(original);
        // Both panels lie at the same place on the canvas, so the original is hidden before the
        // copy is clicked.
        original.ActiveSelf = false;
        var copy = original.Copy(screen.Canvas.Transform);
        copy.ActiveSelf = true;
        Try(copy);

        void Try(SceneObject panel)
        {
            var counter = panel.Find<Counter>()!;
            // The copy can bring along the count that the original ended with.
            counter.Count = 0;
            screen.Frames(2);
            Assert.Equal(0, counter.Count); // Giving the slider its value was no news.
            Assert.Equal(new Vector2(200, 50), panel.Transform.FindChild("Ok")!.Find<Button>()!.Rect.Size);
            screen.Click(panel.Transform.FindChild("Ok")!);
            Assert.Equal(3, counter.Count);
            screen.Click(panel.Transform.FindChild("Say")!);
            Assert.Equal(("a, b", 7), (counter.LastText, counter.Count));
            var volume = panel.Transform.FindChild("Volume")!.Find<Slider>()!;
            volume.Value += 0.25f;
            // Worked out from the slider itself, so it holds wherever the slider started: 0.75
            // gives 75.
            Assert.Equal((int)(volume.Value * 100), counter.Count);
            // The document names no scroll bar. The ScrollView brings one, and a copy must not end
            // up with a second.
            Assert.Single(panel.FindAllInChildren<ScrollBar>());
        }
    }
}

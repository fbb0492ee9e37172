using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>What a change on a screen full of widgets costs, from the input to the finished pixels.</summary>
internal static class CanvasBench
{
    public static void Run()
    {
        Console.WriteLine("widgets  nothing  a letter typed  a list scrolled  all of it");
        foreach (var count in new[] { 20, 200 })
        {
            using var world = new World();
            var canvas = new SceneObject("Canvas").Add<Canvas>();
            canvas.SceneObject.Add<Image>().Color = Theme.Night;
            var grid = new SceneObject("Grid", canvas.Transform);
            ((RectTransform)grid.Transform).Place = Place.Fill;
            grid.Add<GridLayout>(cells => (cells.CellSize, cells.Spacing) = (new Vector2(200, 44), 4));
            for (var i = 0; i < count; i++) Add(grid.Transform, i);

            var list = new SceneObject("List", canvas.Transform).Add<ScrollView>();
            list.Rect.SizeDelta = new Vector2(300, 400);
            var content = new SceneObject("Content", list.Transform);
            content.Add<ListLayout>().FitsHeight = true;
            for (var i = 0; i < count; i++) Add(content.Transform, i);

            var field = new SceneObject("Field", canvas.Transform).Add<TextField>();
            field.Rect.Place = Place.TopLeft;
            world.Step(0.02f);
            field.Activate();
            Frame();

            var letter = 0;
            var nothing = Measure(() => { });
            var typed = Measure(() => world.Input.FeedText(((char)('a' + letter++ % 26)).ToString()));
            var scrolled = Measure(() => list.Position = new Vector2(0, letter++ % 100 / 100f));
            var all = Measure(() => canvas.SceneObject.Find<Image>()!.Color = letter++ % 2 == 0 ? Theme.Night : Theme.Surface);
            Console.WriteLine($"{2 * count,7}  {nothing,4:F3} ms  {typed,11:F3} ms  {scrolled,12:F3} ms  {all,6:F3} ms");

            double Measure(params Action[] changes)
            {
                var times = new List<double>();
                for (var i = 0; i < 400; i++)
                {
                    foreach (var change in changes) change();
                    var start = Stopwatch.GetTimestamp();
                    Frame();
                    times.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
                    if (field.Text.Length > 30) field.SetQuietly("");
                }
                return times.Order().ElementAt(times.Count / 2);
            }

            void Frame()
            {
                world.Step(0.001f);
                canvas.Draw();
            }
        }
    }

    private static void Add(Transform parent, int number)
    {
        var thing = new SceneObject($"Widget {number}", parent);
        if (number % 3 == 0) thing.Add<Button>().Text = $"Button {number}";
        else if (number % 3 == 1) thing.Add<Label>().Text = $"دکمهٔ شماره {number}";
        else thing.Add<Slider>().Value = 0.4f;
    }
}

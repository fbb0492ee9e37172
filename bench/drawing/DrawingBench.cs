using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>
/// What a frame of 1280 x 720 costs in the shipped rooms, with more and more people who move in full view. Without a
/// graphics card, 30 people should take 33 ms at the quality "Low".
/// </summary>
internal static class DrawingBench
{
    private const int Frames = 40, PeopleInARow = 6;

    private static readonly (string Name, Stand View)[] Rooms = [("Atrium", new(0, -6, 0)), ("Garden", new(0, -8.5f, 0))];
    private static readonly string[] Moves = ["Idle", "Wave", "Idle", "Walk", "Clap"];

    /// <param name="rooms">None for all.</param>
    public static void Run(string[] rooms)
    {
        foreach (var (name, view) in Rooms.Where(room => rooms.Length == 0 || rooms.Contains(room.Name)))
        {
            using var stage = new Stage(name);
            stage.LookFrom(view);
            MobileQualityManager.Apply(MobileQualityManager.Tier.Low);
            var triangles = Search.All<MeshRenderer>().Sum(renderer => renderer.Mesh?.Triangles.Sum(part => part.Length / 3) ?? 0);
            Console.WriteLine($"{name}, {triangles} triangles: the first frame takes {stage.Frame():0} ms");
            foreach (var people in new[] { 0, 6, 30 })
            {
                while (stage.People < people) stage.AddPerson(PlaceInCrowd(view, stage.People), Moves[stage.People % Moves.Length]);
                Measure(stage, name);
            }
            foreach (var tier in new[] { MobileQualityManager.Tier.Medium, MobileQualityManager.Tier.Best })
            {
                MobileQualityManager.Apply(tier);
                Measure(stage, name);
            }
        }
    }

    /// <summary>Loose rows from 2.5 to 9 metres ahead, each wider than the one before.</summary>
    private static Stand PlaceInCrowd(Stand view, int number)
    {
        var (row, place) = Math.DivRem(number, PeopleInARow);
        var ahead = 2.5f + row * 1.4f + place % 2 * 0.7f;
        var across = (place - 2.6f + row % 2 * 0.4f) * (0.9f + row * 0.35f);
        return new Stand(view.X + across, view.Z + ahead, 140 + number * 37 % 80);
    }

    private static void Measure(Stage stage, string room)
    {
        var longest = stage.Settle();
        var tier = MobileQualityManager.CurrentTier;
        Console.WriteLine($"  {tier,-6} {stage.People,2} people: {stage.Measure(Frames)}; longest frame before that {longest:0} ms");
        stage.SavePicture($"{room}-{tier}-{stage.People}");
    }
}

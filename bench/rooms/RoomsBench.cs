/*
 * Measures and photographs rooms from a fixed table of tours, each giving a room, the people
 * standing in it and the views to take. Run chooses tours by room name, and Take opens a stage for
 * each, fills it with people and goes through the views in turn. Each view is timed at the low
 * quality tier and then pictured at the best one, so a picture does not show the quality that its
 * number belongs to.
 */
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>
/// What a frame of each room costs with three people in it, seen from a standing person's eyes. Keeps what it saw in
/// .build/pictures; the first view of each room is the one in docs/pictures.
/// </summary>
internal static class RoomsBench
{
    private const int Frames = 20;

    private sealed record Tour(string Room, Stand[] People, Stand[] Views);

    /// <summary>
    /// Order matters: the second person of a tour waves, and a view's position gives its number in
    /// the output and in the picture's name, so a view put in between renumbers those after it.
    /// </summary>
    private static readonly Tour[] Tours =
    [
        new("Atrium", [new(-2.1f, -1, 125), new(-1.5f, -0.1f, 165), new(-0.35f, -0.6f, 215)],
            [new(-0.3f, -4.2f, 358), new(-1.5f, -3, 0), new(3.6f, 0.6f, 45), new(-2.8f, -0.6f, 318), new(-3, 0, 225), new(2, -1, 135)]),
        new("Garden", [new(-0.5f, -3.6f, 140), new(0.35f, -3.1f, 180), new(1.2f, -3.7f, 215)],
            [new(0.5f, -7.2f, 3), new(-1.5f, -8.5f, 0), new(-2.4f, 0.8f, 337), new(0, 7, 120), new(-3, -7, 290), new(12, 4, 250)]),
        new("Cinema", [new(-3.9f, -2.6f, 110), new(-3, -2.2f, 200), new(3.4f, -1.4f, 230)],
            [new(-0.6f, -6.2f, 3), new(0.8f, 2, 0), new(4.5f, 4.5f, 230), new(-5, 1, 75)]),
        new("Playground",
            [
                new(-1.7f, -9.3f, 150), new(-0.7f, -8.9f, 185), new(1.6f, -9.2f, 205), new(-3.9f, -9, 265), new(5.2f, -6.6f, 40),
                new(1.5f, -3, 20), new(2.6f, -2.4f, 250), new(-2.4f, -1, 90), new(0.8f, 8, 0), new(-0.6f, 7.4f, 10),
            ],
            [new(-0.2f, -12.8f, 2), new(8.2f, -12, 25), new(-8.3f, -10.6f, 338), new(-1, 2, 300), new(0, 6.6f, 180),
                new(-7.9f, 14.4f, 284), new(0.5f, 1, 300)]),
        new("Workshop", [new(-2.6f, 0.6f, 150), new(-1.7f, 1.2f, 175), new(2.9f, 0.6f, 215)],
            [new(0.3f, -3.6f, 0), new(0.4f, 0.4f, 0), new(0, -1, 270), new(0, -1, 90), new(3.5f, 4.2f, 215), new(-2, 1, 325)]),
    ];

    /// <param name="rooms">None for all.</param>
    public static void Run(string[] rooms)
    {
        // Names have to match exactly, capitals included; one that fits no tour is passed over
        // without a message.
        foreach (var tour in Tours.Where(tour => rooms.Length == 0 || rooms.Contains(tour.Room))) Take(tour);
    }

    private static void Take(Tour tour)
    {
        using var stage = new Stage(tour.Room);
        // Index counts from zero, so number 1 is the second person.
        foreach (var (number, stand) in tour.People.Index()) stage.AddPerson(stand, number == 1 ? "Wave" : "Idle");
        foreach (var (number, view) in tour.Views.Index())
        {
            stage.LookFrom(view);
            // Has to be set anew for each view, since the one before it ended at the best tier for
            // its picture.
            MobileQualityManager.Apply(MobileQualityManager.Tier.Low);
            stage.Settle();
            Console.WriteLine($"{tour.Room} {number + 1}: {stage.Measure(Frames)}");
            MobileQualityManager.Apply(MobileQualityManager.Tier.Best);
            Screen.Current.Quality.AntiAliasing = 4;
            stage.SavePicture($"{tour.Room}-{number + 1}");
        }
    }
}

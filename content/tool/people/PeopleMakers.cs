using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>The people that every program brings along, the rig that players start with, and their movements.</summary>
internal sealed class ShippedPeople : Maker
{
    public override string Folder => "resources/people";
    public override string[] Sources => ["tool/people"];

    public override void Make(string folder)
    {
        Parallel.For(1, 7, number => File.WriteAllBytes(Path.Combine(folder, $"person-{number}.glb"), PersonFile.Write(Person.Sculpt(number))));
        File.WriteAllBytes(Path.Combine(folder, "base-avatar.glb"), PersonFile.Write(Person.Sculpt(0)));
        File.WriteAllBytes(Path.Combine(folder, "moves.glb"), PersonFile.Write([], clips: Movements.Clips()));
    }
}

/// <summary>The avatars that the local backend offers, and some that are not as players expect them.</summary>
internal sealed class ServedAvatars : Maker
{
    public override string Folder => "served/avatars";
    public override string[] Sources => ["tool/people"];

    public override void Make(string folder)
    {
        Parallel.For(1, 7, number =>
        {
            File.WriteAllBytes(Path.Combine(folder, $"{number}.glb"), PersonFile.Write(Person.Sculpt(number)));
            File.WriteAllBytes(Path.Combine(folder, $"{number}.png"), PictureFile.ToPng(PictureFile.Checkerboard()));
        });
        File.WriteAllBytes(Path.Combine(folder, "odd-parts.glb"), PersonFile.Write(Person.Sculpt(2).Select((part, i) => part with { Name = $"{i + 1}" }), "Piece"));
        File.WriteAllBytes(Path.Combine(folder, "no-face-shapes.glb"), PersonFile.Write(Person.Sculpt(1).Select(part => part with { Shapes = [] })));
    }
}

using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>The people that every program brings along, the rig that players start with, and their movements.</summary>
internal sealed class ShippedPeople : Maker
{
    public override string Folder => "resources/people";
    public override string[] Sources => ["tool/people"];

    public override void Make(string folder)
    {
        (string Name, Look Look)[] people =
        [
            ("base-avatar", Look.Base), ("guide", Look.Guide), ("host", Look.Host),
            .. Look.Six.Select((look, i) => ($"person-{i + 1}", look)),
        ];
        Parallel.ForEach(people, person =>
            File.WriteAllBytes(Path.Combine(folder, $"{person.Name}.glb"), PersonFile.Write(Person.Of(person.Look))));
        File.WriteAllBytes(Path.Combine(folder, "moves.glb"), PersonFile.Write([], clips: Movements.Clips()));
        File.WriteAllBytes(Path.Combine(folder, "hands.glb"), PersonFile.Write([], clips: HandPoses.Clips()));
    }
}

/// <summary>The avatars that the local backend offers, and some that are not as players expect them.</summary>
internal sealed class ServedAvatars : Maker
{
    public override string Folder => "served/avatars";
    public override string[] Sources => ["tool/people"];

    public override void Make(string folder)
    {
        Parallel.For(0, Look.Six.Length, i =>
        {
            Save($"{i + 1}.glb", PersonFile.Write(Person.Of(Look.Six[i])));
            Save($"{i + 1}.png", PictureFile.ToPng(Portrait.Draw(Look.Six[i])));
        });
        var numberedParts = Person.Of(Look.Six[1]).Select((part, i) => part with { Name = $"{i + 1}" });
        Save("turned-bones.glb", TurnedRigFile.Write(Person.Of(Look.Six[3])));
        Save("odd-parts.glb", PersonFile.Write(numberedParts, prefix: "Piece"));
        // These two get the head of the base avatar, and Mina's skin is the nearest to that.
        Save("no-face-shapes.glb", PersonFile.Write(Person.Of(Look.Six[0]).Select(part => part with { Shapes = [] })));
        Save("other-format.fbx", FbxFile.Write(Person.Of(Look.Six[0])));

        void Save(string name, byte[] data) => File.WriteAllBytes(Path.Combine(folder, name), data);
    }
}

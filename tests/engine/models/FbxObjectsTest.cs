using System.Numerics;
using System.Text;
using Kovra.Engine;

namespace Kovra.Tests.Models;

/// <summary>What tools write about the objects of an FBX file, besides where they are.</summary>
public sealed class FbxObjectsTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    /// <param name="Below">0 for the top.</param>
    /// <param name="Properties">Such as "RotationPivot 100,0,0".</param>
    private sealed record FbxObject(int Id, string Name, int Below, params string[] Properties);

    /// <summary>Each object shows the triangle (0, 0, 0), (1, 0, 0), (0, 0, 1).</summary>
    private Transform Make(params FbxObject[] objects)
    {
        var text = new StringBuilder("; FBX 7.4.0 project file\nFBXHeaderExtension:  {\n FBXVersion: 7400\n}\nObjects:  {\n");
        text.Append("""
            Geometry: 100, "Geometry::Sail", "Mesh" {
                Vertices: *9 { a: 0,0,0,100,0,0,0,0,100 }
                PolygonVertexIndex: *3 { a: 0,1,-3 }
            }

            """);
        foreach (var one in objects)
        {
            text.Append($"Model: {one.Id}, \"Model::{one.Name}\", \"Mesh\" {{\n Properties70:  {{\n");
            foreach (var property in one.Properties) text.Append($"  P: {Write(property)}\n");
            text.Append(" }\n}\n");
        }
        text.Append("}\nConnections:  {\n");
        foreach (var one in objects) text.Append($"C: \"OO\",{one.Id},{one.Below}\nC: \"OO\",100,{one.Id}\n");
        text.Append("}\n");
        var reading = Model.Read(Encoding.UTF8.GetBytes(text.ToString()), "boat.fbx");
        _test.Until(() => reading.IsCompleted);
        return reading.Result!.Template.Instantiate().Transform;

        static string Write(string property)
        {
            var (name, value) = (property[..property.LastIndexOf(' ')], property[(property.LastIndexOf(' ') + 1)..]);
            var type = name is "Show" ? "bool" : value.Contains(',') && name[..3] != "Lcl" ? "Vector3D" : name;
            return $"\"{name}\", \"{type}\", \"\", \"A\",{value}";
        }
    }

    [Fact]
    public void An_object_turns_and_grows_about_its_pivots_and_takes_along_only_its_children()
    {
        var boat = Make(
            new FbxObject(1, "Boom", 0, "Lcl Rotation 0,0,90", "RotationPivot 100,0,0", "Lcl Scaling 1,1,2", "ScalingPivot 0,0,100"),
            new FbxObject(2, "Rope", 1, "Lcl Translation 200,0,0"),
            new FbxObject(3, "Hull", 0, "GeometricTranslation 0,500,0", "GeometricRotation 0,0,90", "PostRotation 0,0,90"),
            new FbxObject(4, "Anchor", 3));
        Assert.Equal(["Boom", "Hull"], boat.Children.Select(child => child.Name));
        AssertNear(new Vector3(-1, 1, -1), boat.FindChild("Boom/Rope")!.Position);
        AssertBounds(new Vector3(-1, -1, -1), new Vector3(-1, 0, 1), boat.FindChild("Boom")!);

        // Its shape is turned, lifted and turned back.
        AssertBounds(new Vector3(-6, 0, 0), new Vector3(-5, 0, 1), boat.FindChild("Hull")!);
        AssertNear(Vector3.Zero, boat.FindChild("Hull/Anchor")!.Position);
    }

    [Fact]
    public void What_a_file_hides_stays_hidden_and_of_several_levels_of_detail_the_finest_is_shown()
    {
        var boat = Make(
            new FbxObject(1, "Draft", 0, "Visibility 0"),
            new FbxObject(2, "Plank", 1),
            new FbxObject(3, "Helper", 0, "Show 0"),
            new FbxObject(4, "Mast_LOD1", 0, "RotationPivot 100,0,0"),
            new FbxObject(5, "Mast_LOD0", 0),
            new FbxObject(6, "Oar_LOD2", 0));
        Assert.Equal(["Mast_LOD0", "Oar_LOD2"], boat.SceneObject.FindAllInChildren<MeshRenderer>().Select(shown => shown.Name));
    }

    private static void AssertBounds(Vector3 min, Vector3 max, Transform thing)
    {
        var bounds = thing.Find<MeshRenderer>()!.Bounds;
        AssertNear(min, bounds.Min);
        AssertNear(max, bounds.Max);
    }

    private static void AssertNear(Vector3 expected, Vector3 found) =>
        Assert.True(Vector3.Distance(expected, found) <= 0.001f, $"Expected {expected}, found {found}.");
}

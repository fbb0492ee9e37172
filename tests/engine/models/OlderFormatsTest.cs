/*
 * Checks what the engine makes of FBX and OBJ models: units, axes, skinning, shared vertices,
 * normals and materials. All tests but the last write a tiny model as text, let Make read it and
 * build a scene object, and compare its mesh or its skinned vertices with values worked out by
 * hand. The last test needs real files, because it asks which neighbours of a model may be opened.
 * World places are expected in metres with y up, and with x mirrored against the model file.
 */
using System.Numerics;
using System.Text;
using Kovra.Engine;

namespace Kovra.Tests.Models;

public sealed class OlderFormatsTest : IDisposable
{
    /// <summary>
    /// xUnit makes a new instance of the class for each test case and disposes it afterwards, so
    /// each case has a test world of its own.
    /// </summary>
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    /// <summary>
    /// Reading goes on after the call returns, so the test world is kept going until it has ended,
    /// and Result is touched only then. A null Result would throw here, before any assertion of the
    /// test.
    /// </summary>
    private SceneObject Make(string text, string name)
    {
        var reading = Model.Read(Encoding.UTF8.GetBytes(text), name);
        _test.Until(() => reading.IsCompleted);
        return reading.Result!.Template.Instantiate();
    }

    /// <summary>
    /// The sleeve is a quad of 60 by 10 units; its last corner is written -4, which in FBX means
    /// index 3 and the end of the polygon. Vertices 0 and 3 follow the arm, 1 and 2 the hand, with
    /// full weight. The hand's TransformLink puts it at x = 60 and its Transform takes those 60
    /// away again. The file names no unit, so a unit counts as a centimetre.
    /// </summary>
    [Fact]
    public void A_sleeve_in_an_fbx_file_hangs_on_its_bones_and_has_human_size()
    {
        var person = Make("""
            ; FBX 7.4.0 project file
            FBXHeaderExtension:  {
                FBXVersion: 7400
            }
            Objects:  {
                Geometry: 100, "Geometry::Sleeve", "Mesh" {
                    Vertices: *12 {
                        a: 0,0,0,60,0,0,60,10,0,0,10,0
                    }
                    PolygonVertexIndex: *4 {
                        a: 0,1,2,-4
                    }
                    LayerElementMaterial: 0 {
                        MappingInformationType: "AllSame"
                        ReferenceInformationType: "IndexToDirect"
                        Materials: *1 {
                            a: 0
                        }
                    }
                    Layer: 0 {
                        LayerElement:  {
                            Type: "LayerElementMaterial"
                            TypedIndex: 0
                        }
                    }
                }
                Model: 200, "Model::Renderer_Outfit_Top", "Mesh" {
                }
                Model: 201, "Model::LeftArm", "LimbNode" {
                }
                Model: 202, "Model::LeftHand", "LimbNode" {
                    Properties70:  {
                        P: "Lcl Translation", "Lcl Translation", "", "A",60,0,0
                    }
                }
                Material: 300, "Material::Wool", "" {
                    ShadingModel: "phong"
                    Properties70:  {
                        P: "DiffuseColor", "Color", "", "A",0.8,0.2,0.1
                    }
                }
                Deformer: 400, "Deformer::Skin", "Skin" {
                }
                Deformer: 401, "SubDeformer::LeftArm", "Cluster" {
                    Indexes: *2 {
                        a: 0,3
                    }
                    Weights: *2 {
                        a: 1,1
                    }
                    Transform: *16 {
                        a: 1,0,0,0,0,1,0,0,0,0,1,0,0,0,0,1
                    }
                    TransformLink: *16 {
                        a: 1,0,0,0,0,1,0,0,0,0,1,0,0,0,0,1
                    }
                }
                Deformer: 402, "SubDeformer::LeftHand", "Cluster" {
                    Indexes: *2 {
                        a: 1,2
                    }
                    Weights: *2 {
                        a: 1,1
                    }
                    Transform: *16 {
                        a: 1,0,0,0,0,1,0,0,0,0,1,0,-60,0,0,1
                    }
                    TransformLink: *16 {
                        a: 1,0,0,0,0,1,0,0,0,0,1,0,60,0,0,1
                    }
                }
            }
            Connections:  {
                C: "OO",200,0
                C: "OO",201,0
                C: "OO",202,201
                C: "OO",100,200
                C: "OO",300,200
                C: "OO",400,100
                C: "OO",401,400
                C: "OO",402,400
                C: "OO",201,401
                C: "OO",202,402
            }
            """, "person.fbx").Transform;
        var sleeve = person.FindChild("Renderer_Outfit_Top")!.Find<SkinnedMeshRenderer>()!;
        Assert.Equal("Wool", sleeve.SharedMaterial!.Name);
        AssertNear(new Vector3(0.8f, 0.2f, 0.1f), sleeve.SharedMaterial.GetVector(Material.MainColor).AsVector3());
        // The mesh keeps the file's units with x mirrored, so the corner (60, 10, 0) is looked up
        // as (-60, 10, 0). The scale to metres comes in through bind poses and bones, which carry
        // it to (-0.6, 0.1, 0).
        var cuff = Array.FindIndex(sleeve.Mesh!.Positions, place => place == new Vector3(-60, 10, 0));
        AssertNear(new Vector3(-0.6f, 0.1f, 0), sleeve.PlaceOf(cuff));
        // The cuff lies 0.1 m above the hand joint at x = -0.6. A quarter turn about z takes that
        // offset from (0, 0.1, 0) to (-0.1, 0, 0), hence x = -0.7. A cuff tied to the arm would
        // not move.
        person.FindChild("LeftArm/LeftHand")!.LocalAngles = new Vector3(0, 0, 90);
        AssertNear(new Vector3(-0.7f, 0, 0), sleeve.PlaceOf(cuff));
    }

    /// <summary>
    /// Mirroring x alone would turn the triangle's back to the viewer, so the order of its corners
    /// has to change too. The cross product proves that winding and stored normal still agree on
    /// +z, and the smallest x of -1 proves that the mirroring took place.
    /// </summary>
    [Fact]
    public void Furniture_in_an_obj_file_faces_the_right_way()
    {
        var shelf = Make("o Shelf\nv 0 0 1\nv 1 0 1\nv 0 1 1\nvn 0 0 1\nf 1//1 2//1 3//1\n", "shelf.obj");
        var mesh = shelf.FindInChildren<MeshRenderer>()!.Mesh!;
        var corners = Array.ConvertAll(mesh.Triangles[0], corner => mesh.Positions[corner]);
        AssertNear(Vector3.UnitZ, Vector3.Cross(corners[1] - corners[0], corners[2] - corners[0]));
        AssertNear(Vector3.UnitZ, mesh.Normals[0]);
        Assert.Equal(-1, corners.Min(corner => corner.X));
    }

    /// <summary>
    /// Up is axis 2 (z), front is axis 1 (y) with sign -1, and a unit is 100 cm. The triangle's
    /// extent of 1 in x and 2 in z thus becomes 1 wide and 2 high, and a translation of -3 in y
    /// becomes +3 in z. Both models link to the one geometry, so neither may be lost, and the
    /// second gets a name of its own.
    /// </summary>
    [Fact]
    public void An_fbx_file_in_metres_with_z_up_stands_upright_and_keeps_both_objects_of_one_name()
    {
        var signs = Make("""
            ; FBX 7.4.0 project file
            FBXHeaderExtension:  {
                FBXVersion: 7400
            }
            GlobalSettings:  {
                Properties70:  {
                    P: "UpAxis", "int", "Integer", "",2
                    P: "FrontAxis", "int", "Integer", "",1
                    P: "FrontAxisSign", "int", "Integer", "",-1
                    P: "UnitScaleFactor", "double", "Number", "",100
                }
            }
            Objects:  {
                Geometry: 100, "Geometry::Sign", "Mesh" {
                    Vertices: *9 {
                        a: 0,0,0,1,0,0,0,0,2
                    }
                    PolygonVertexIndex: *3 {
                        a: 0,1,-3
                    }
                }
                Model: 200, "Model::Sign", "Mesh" {
                }
                Model: 201, "Model::Sign", "Mesh" {
                    Properties70:  {
                        P: "Lcl Translation", "Lcl Translation", "", "A",0,-3,0
                    }
                }
            }
            Connections:  {
                C: "OO",200,0
                C: "OO",201,0
                C: "OO",100,200
                C: "OO",100,201
            }
            """, "signs.fbx").FindAllInChildren<MeshRenderer>();
        Assert.Equal(["Sign", "Sign_node"], signs.Select(sign => sign.Name));
        AssertNear(new Vector3(1, 2, 0), signs[0].Bounds.Size);
        AssertNear(new Vector3(0, 0, 3), signs[1].Transform.Position);
    }

    /// <summary>
    /// Both meshes hang on the bone Head, yet their clusters carry different Transform matrices.
    /// Were the bind pose of one used for the other, the hat would land at the height of the face.
    /// </summary>
    [Fact]
    public void Meshes_with_origins_of_their_own_stay_in_their_places_on_one_bone()
    {
        var person = Make($$"""
            ; FBX 7.4.0 project file
            FBXHeaderExtension:  {
                FBXVersion: 7400
            }
            Objects:  {
                Model: 1, "Model::Head", "LimbNode" {
                }
                {{Part(10, "Face", height: 150)}}
                {{Part(20, "Hat", height: 180)}}
            }
            Connections:  {
                C: "OO",1,0
                {{Links(10)}}
                {{Links(20)}}
            }
            """, "person.fbx").Transform;
        // Vertex 0 is the origin of its mesh, so its place is the mesh's own height: 150 and 180
        // cm.
        AssertNear(new Vector3(0, 1.5f, 0), person.FindChild("Face")!.Find<SkinnedMeshRenderer>()!.PlaceOf(0));
        AssertNear(new Vector3(0, 1.8f, 0), person.FindChild("Hat")!.Find<SkinnedMeshRenderer>()!.PlaceOf(0));

        // Chains the parts by their ids, child first: model to the root (0), geometry to model,
        // skin to geometry, cluster to skin, and bone 1 to the cluster.
        static string Links(int id) => string.Join('\n', new[] { (id, 0), (id + 1, id), (id + 2, id + 1), (id + 3, id + 2), (1, id + 3) }
            .Select(link => $"C: \"OO\",{link.Item1},{link.Item2}"));

        // Takes four ids in a row from id on, in the order that Links relies on, so the ids of two
        // parts must lie at least 4 apart. The height stands both in the model's translation and
        // in the cluster's Transform, while the bone rests at the origin.
        static string Part(int id, string name, int height) => $$"""
            Model: {{id}}, "Model::{{name}}", "Mesh" {
                Properties70:  { P: "Lcl Translation", "Lcl Translation", "", "A",0,{{height}},0 }
            }
            Geometry: {{id + 1}}, "Geometry::{{name}}", "Mesh" {
                Vertices: *9 { a: 0,0,0,9,0,0,0,9,0 }
                PolygonVertexIndex: *3 { a: 0,1,-3 }
            }
            Deformer: {{id + 2}}, "Deformer::Skin", "Skin" {
            }
            Deformer: {{id + 3}}, "SubDeformer::Head", "Cluster" {
                Indexes: *3 { a: 0,1,2 }
                Weights: *3 { a: 1,1,1 }
                Transform: *16 { a: 1,0,0,0,0,1,0,0,0,0,1,0,0,{{height}},0,1 }
                TransformLink: *16 { a: 1,0,0,0,0,1,0,0,0,0,1,0,0,0,0,1 }
            }
            """;
    }

    /// <summary>
    /// A quad makes two triangles with six corners, but the two on the diagonal are used twice,
    /// which leaves 4 vertices.
    /// </summary>
    [Fact]
    public void Faces_share_their_vertices()
    {
        var tile = Make("v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nf 1 2 3 4\n", "tile.obj");
        Assert.Equal(4, tile.FindInChildren<MeshRenderer>()!.Mesh!.Positions.Length);
    }

    /// <summary>
    /// The edge comes after the face in one case and before it in the other, there with normals.
    /// Either way just the three corners of the real triangle may remain.
    /// </summary>
    [Theory]
    [InlineData("f 1 2 3\nf 1 2\n")]
    [InlineData("f 1//1 2//1\nf 1//1 2//1 3//1\n")]
    public void An_obj_file_may_have_edges_as_faces_of_two_corners(string faces)
    {
        var frame = Make("v 0 0 0\nv 1 0 0\nv 0 1 0\nvn 0 0 1\n" + faces, "frame.obj");
        Assert.Equal(3, frame.FindInChildren<MeshRenderer>()!.Mesh!.Triangles[0].Length);
    }

    /// <summary>
    /// The faces meet at a right angle along the edge from vertex 1 to 2, one facing z and the
    /// other y. The missing line break at the end must not swallow the second face, hence 6
    /// corners.
    /// </summary>
    [Fact]
    public void An_obj_file_without_normals_or_a_last_line_break_keeps_its_edge_and_its_last_face()
    {
        var mesh = Make("v 0 0 0\nv 1 0 0\nv 0 1 0\nv 0 0 1\nf 1 2 3\nf 1 4 2", "corner.obj").FindInChildren<MeshRenderer>()!.Mesh!;
        Assert.Equal(6, mesh.Triangles[0].Length);
        // Had the faces shared the two vertices of their edge, those would hold a slanted mean of
        // both directions, and Distinct would find more than these two.
        Assert.Equal([Vector3.UnitZ, Vector3.UnitY], mesh.Normals.Distinct());
    }

    /// <summary>
    /// The pictures differ in width, 3 inside the folder and 5 outside, so the width tells which
    /// one was loaded.
    /// </summary>
    [Fact]
    public void An_obj_file_gets_the_materials_and_pictures_in_its_folder_and_no_others()
    {
        var home = Directory.CreateTempSubdirectory("kovra-models-");
        try
        {
            var folder = home.CreateSubdirectory("shelf").FullName;
            var secret = Path.Combine(home.FullName, "secret");
            File.WriteAllBytes(secret + ".png", PictureFile.ToPng(new Picture(5, 5)));
            File.WriteAllText(secret + ".mtl", "newmtl Taken\nKd 1 0 0\n");
            File.WriteAllBytes(Path.Combine(folder, "oak.png"), PictureFile.ToPng(new Picture(3, 3)));
            // Oak names a path from another machine, of which the file name alone leads to oak.png
            // beside the model. Spy names an existing picture outside the folder and must stay
            // without one.
            File.WriteAllText(Path.Combine(folder, "woods.mtl"),
                $"newmtl Oak\nmap_Kd C:\\Work\\oak.png\nnewmtl Spy\nmap_Kd {secret}.png\n");
            var path = Path.Combine(folder, "shelf.obj");
            // The outer material file is asked for twice, by its full path and by a step up from
            // the folder.
            File.WriteAllText(path, $"mtllib woods.mtl\nmtllib {secret}.mtl\nmtllib ../secret.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\n"
                + "usemtl Oak\nf 1 2 3\nusemtl Spy\nf 1 2 3\nusemtl Taken\nf 1 2 3\n");

            var materials = Model.ReadFile(path).Result!.Materials.ToDictionary(material => material.Name);
            Assert.Equal(3, materials["Oak"].GetTexture(Material.MainTexture)!.Width);
            Assert.Null(materials["Spy"].GetTexture(Material.MainTexture));
            // The outer file gives Taken a pure red. Some green in it shows that this colour was
            // not read, though the material itself exists because a face uses it.
            Assert.NotEqual(0, materials["Taken"].GetColor(Material.MainColor).G);
        }
        finally { home.Delete(recursive: true); }
    }

    /// <summary>
    /// A tenth of a millimetre is allowed for rounding when lengths are in metres.
    /// </summary>
    private static void AssertNear(Vector3 expected, Vector3 found) =>
        Assert.True(Vector3.Distance(expected, found) <= 0.0001f, $"Expected {expected}, found {found}.");
}

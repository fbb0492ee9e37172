using System.Numerics;
using System.Text;
using Kovra.Engine;

namespace Kovra.Tests.Models;

public sealed class OlderFormatsTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    private SceneObject Make(string text, string name)
    {
        var reading = Model.Read(Encoding.UTF8.GetBytes(text), name);
        _test.Until(() => reading.IsCompleted);
        return reading.Result!.Template.Instantiate();
    }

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
        var cuff = Array.FindIndex(sleeve.Mesh!.Positions, place => place == new Vector3(-60, 10, 0));
        AssertNear(new Vector3(-0.6f, 0.1f, 0), sleeve.PlaceOf(cuff));
        person.FindChild("LeftArm/LeftHand")!.LocalAngles = new Vector3(0, 0, 90);
        AssertNear(new Vector3(-0.7f, 0, 0), sleeve.PlaceOf(cuff));
    }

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

    private static void AssertNear(Vector3 expected, Vector3 found) =>
        Assert.True(Vector3.Distance(expected, found) <= 0.0001f, $"Expected {expected}, found {found}.");
}

/*
 * Builds a fixed still life of simple shapes: a camera, a sun, a floor and a table with three
 * things on it. Make lists the measures, and Show turns each mesh into an object of its own with
 * its own material.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Client;

/// <summary>A quiet corner in the afternoon sun, shown until there is a lobby.</summary>
internal static class WelcomeScene
{
    public static void Make()
    {
        var eye = new SceneObject("Camera") { Tag = Camera.MainTag };
        eye.Add<Camera>().FieldOfView = 45;
        eye.Transform.Position = new Vector3(0, 1.6f, -6);
        eye.Transform.LookAt(new Vector3(0, 0.9f, 0));

        var sun = new SceneObject("Sun");
        sun.Transform.Angles = new Vector3(38, -40, 0);
        sun.Add<Light>(light => (light.Type, light.Intensity, light.Color) = (LightType.Sun, 2.4f, Color.Parse("#FFE9CC")));

        // Places are centres, so heights must be changed together. The table top is 0.08 thick
        // around 0.74, from 0.70 to 0.78. The legs, 0.7 high around 0.35, end at 0.70, and a ball
        // of radius 0.17 at 0.95 rests on 0.78.
        Show(SimpleMesh.Floor(40, 40), "#D8B48C", default);
        Show(SimpleMesh.Box(new Vector3(2.4f, 0.08f, 1.1f)), "#A9714B", new Vector3(0, 0.74f, 0));
        foreach (var (x, z) in new[] { (-1.1f, -0.45f), (1.1f, -0.45f), (-1.1f, 0.45f), (1.1f, 0.45f) })
            Show(SimpleMesh.Cylinder(0.04f, 0.7f), "#7D5236", new Vector3(x, 0.35f, z));
        Show(SimpleMesh.Sphere(0.17f), "#37D3BE", new Vector3(-0.5f, 0.95f, 0));
        Show(SimpleMesh.Sphere(0.11f), "#FFB35C", new Vector3(-0.12f, 0.89f, -0.2f));
        Show(SimpleMesh.Cylinder(0.12f, 0.26f), "#F3F5FB", new Vector3(0.45f, 0.91f, 0.05f));
    }

    private static void Show(Mesh mesh, string color, Vector3 place)
    {
        var thing = new SceneObject(mesh.Name);
        thing.Transform.Position = place;
        var renderer = thing.Add<MeshRenderer>();
        (renderer.Mesh, renderer.SharedMaterial) = (mesh, new Material(Shaders.Standard).SetColor(Material.MainColor, Color.Parse(color)));
    }
}

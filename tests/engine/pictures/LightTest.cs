/*
 * Checks sun, shadows, fog, lamps and sky by the colours of pixels in rendered frames. Most tests
 * start with Dark, which turns off sky light and fog in the shared Atmosphere, then add lights
 * through Shine and set up a matt wall to catch them. What stays unlit is then black, so a shadow
 * or the end of a lamp's reach can be compared with plain black. As in the studio's other scenes,
 * 16 pixels make a metre around pixel (80, 45).
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public class LightTest
{
    private static readonly Color White = new(1, 1, 1);
    /// <summary>
    /// Shared by the tests of this class, so a test must not change it.
    /// </summary>
    private static readonly Material Matt =
        new Material(Shaders.Standard).SetColor(Material.MainColor, new Color(0.7f, 0.7f, 0.7f)).SetFloat("roughnessFactor", 1);

    [Fact]
    public void The_sun_lights_what_faces_it_and_throws_a_shadow_behind_things()
    {
        using var studio = Dark();
        Shine(LightType.Sun, default, new Vector3(45, 0, 0));
        studio.Add(SimpleMesh.Wall(8, 8), Matt, new Vector3(0, 0, 6));
        var picture = studio.Shoot();
        var lit = picture.ColorAt(120, 45);
        Assert.InRange(lit.G, 0.3f, 0.95f);

        // It hangs 2 m before the wall, so at this slope its shadow falls 2 m lower.
        studio.Add(SimpleMesh.Box(), Matt, new Vector3(0, 1.5f, 4));
        picture = studio.Shoot("sun and shadow");
        Studio.Same(lit, picture, 120, 45);
        // The sun falls at 45 degrees: from 1.5 m up, the shadow's centre drops 2 m to y = -0.5,
        // which is row 45 + 8 = 53.
        Studio.Same(Color.Black, picture, 80, 53);

        studio.Camera.Transform.Position = new Vector3(0, 0, 12);
        studio.Camera.Transform.Angles = new Vector3(0, 180, 0);
        Studio.Same(Color.Black, studio.Shoot(), 120, 45);
    }

    [Fact]
    public void The_outline_of_a_round_thing_stays_lit_where_its_normals_point_a_little_away()
    {
        using var studio = Dark();
        Shine(LightType.Sun, default, new Vector3(90, 0, 0));
        var outline = SimpleMesh.Wall(8, 8);
        // The sun shines straight down and these normals point almost straight up, but 0.1 of them
        // leans away from the viewer. Shading that rejects such normals would leave the wall
        // black.
        var normals = Array.ConvertAll(outline.Positions, _ => Vector3.Normalize(new Vector3(0, 1, 0.1f)));
        studio.Add(new Mesh { Positions = outline.Positions, Triangles = outline.Triangles, Normals = normals }, Matt, new Vector3(0, 0, 6))
            .CastsShadows = false;
        Assert.InRange(studio.Shoot().ColorAt(80, 45).G, 0.3f, 1);
    }

    [Fact]
    public void A_shadow_is_drawn_once_while_its_thing_stands_and_follows_it_when_it_moves_or_goes()
    {
        using var studio = Dark();
        Shine(LightType.Sun, default, new Vector3(45, 0, 0));
        studio.Add(SimpleMesh.Wall(8, 8), Matt, new Vector3(0, 0, 6));
        var box = studio.Add(SimpleMesh.Box(), Matt, new Vector3(0, 1.5f, 4));
        var lit = studio.Shoot().ColorAt(130, 53);
        Studio.Same(Color.Black, studio.Shoot(), 80, 53);
        // One call for the wall and one for the box; a shadow drawn anew would add to them.
        Assert.Equal(2, Engine.Screen.Current.Statistics.DrawCalls);

        // Each step checks both ends: the place left behind must be lit again and the new one
        // dark. A move to x = 2 shifts the shadow by 32 columns to 112.
        foreach (var (from, to) in new[] { (0, 2), (2, -2), (-2, 0) })
        {
            box.Transform.Position = new Vector3(to, 1.5f, 4);
            var picture = studio.Shoot();
            Studio.Same(lit, picture, 80 + from * 16, 53);
            Studio.Same(Color.Black, picture, 80 + to * 16, 53);
        }
        box.SceneObject.Destroy();
        studio.Shoot();
        Studio.Same(lit, studio.Shoot(), 80, 53);
    }

    [Fact]
    public void Fog_takes_its_share_on_each_metre()
    {
        using var studio = Dark();
        (Atmosphere.Current.FogColor, Atmosphere.Current.FogDensity) = (new Color(0.7f, 0, 0), 0.1f);
        studio.Add(SimpleMesh.Wall(2, 2), Matt, new Vector3(0, 0, 7));
        var share = 1 - MathF.Exp(-0.7f);
        // The wall has no light and is black, so only fog remains. At 7 m and density 0.1 its
        // share is 1 - e^-0.7, about 0.5, taken in linear light and then turned back to gamma.
        Studio.Same((new Color(0.7f, 0, 0).Linear * share).Gamma, studio.Shoot(), 80, 45);
    }

    [Fact]
    public void A_lamp_fades_to_nothing_at_its_range_and_a_spot_at_the_edge_of_its_cone()
    {
        using var studio = Dark();
        studio.Add(SimpleMesh.Wall(12, 8), Matt, new Vector3(0, 0, 6));
        var lamp = Shine(LightType.Point, new Vector3(0, 0, 5), default);
        lamp.Range = 3;
        var picture = studio.Shoot("lamp");
        var (middle, side) = (picture.ColorAt(80, 45).R, picture.ColorAt(104, 45).R);
        Assert.True(middle > side && side > 0.02f, $"{middle} in the middle, {side} beside it");
        // The lamp hangs 1 m before the wall. Column 104 is 1.5 m aside, about 1.8 m from it,
        // while column 130 is 3.1 m aside, about 3.3 m away and past the range of 3.
        Studio.Same(Color.Black, picture, 130, 45);

        (lamp.Type, lamp.SpotAngle, lamp.Range) = (LightType.Spot, 60, 8);
        picture = studio.Shoot("spot");
        Assert.True(picture.ColorAt(80, 45).R > 0.1f);
        // The angle spans the whole cone: 30 degrees to each side reach 0.58 m, or 9 pixels, at 1
        // m. Column 92 lies just outside, but would be lit if 60 were the half angle.
        Studio.Same(Color.Black, picture, 92, 45);
    }

    [Fact]
    public void The_sky_lights_each_side_with_its_own_colour()
    {
        using var studio = Dark();
        Picture Side(byte red, byte green, byte blue) => new(1, 1, [red, green, blue, 255]);
        var black = Side(0, 0, 0);
        var sky = new CubeTexture(Side(255, 0, 0), black, Side(0, 0, 255), black, black, Side(0, 255, 0));
        Atmosphere.Current.SkyLight = 1;
        Atmosphere.Current.Sky = new Material(Shaders.CubeSky).SetTexture("_Tex", sky);
        var wall = studio.Add(SimpleMesh.Wall(2, 2), Matt, new Vector3(0, 0, 5));
        var back = studio.Shoot().ColorAt(80, 45);
        Assert.True(back.G > back.R * 1.5f && back.G > back.B * 1.5f, $"Facing back, to the green side: {back}");
        // Turns the wall's face mostly to the right, where the red side is, while leaving enough
        // of it towards the camera to be seen.
        wall.Transform.Angles = new Vector3(0, -60, 0);
        var right = studio.Shoot().ColorAt(80, 45);
        Assert.True(right.R > right.G, $"Turned to the red side: {right}");
    }

    [Fact]
    public void A_panorama_has_its_middle_ahead_and_its_right_half_to_the_right()
    {
        using var studio = new Studio();
        var picture = new Picture(4, 2);
        // From left to right: behind to the left, left to ahead, ahead to right, right to behind. Below, the same darker.
        Color[] colors = [new(1, 0, 0), new(0, 1, 0), new(0, 0, 1), new(1, 1, 0)];
        for (var i = 0; i < 8; i++)
            for (var channel = 0; channel < 4; channel++)
                picture.Pixels[i * 4 + channel] =
                    channel == 3 ? (byte)255 : (byte)(colors[i % 4].ToVector()[channel] * (i < 4 ? 255 : 128));
        picture.Filter = TextureFilter.Sharp;
        var panorama = new Material(Shaders.PanoramicSky).SetTexture(Material.MainTexture, picture);
        Atmosphere.Current.Sky = panorama;
        (studio.Camera.Orthographic, studio.Camera.Background) = (false, CameraBackground.Sky);

        var ahead = studio.Shoot("panorama");
        Studio.Same(colors[1], ahead, 40, 20);
        Studio.Same(colors[2], ahead, 120, 20);
        Studio.Same(new Color(0, 0, 0.5f), ahead, 120, 70);

        // The same picture on a ball around the viewer, turned inside out, looks the same.
        studio.Add(SimpleMesh.Sphere(1), panorama, default).Transform.LocalScale = new Vector3(-96, 96, 96);
        Studio.Same(colors[1], studio.Shoot(), 40, 20);
        studio.Camera.Transform.Angles = new Vector3(0, 90, 0);
        // After a quarter turn to the right, the right half of the view lies between right and
        // behind, the last column.
        Studio.Same(colors[3], studio.Shoot(), 120, 20);
    }

    /// <summary>No light but what the test brings.</summary>
    private static Studio Dark()
    {
        var studio = new Studio();
        (Atmosphere.Current.SkyLight, Atmosphere.Current.FogDensity) = (0, 0);
        return studio;
    }

    private static Light Shine(LightType type, Vector3 place, Vector3 angles)
    {
        var thing = new SceneObject(type.ToString());
        thing.Transform.Position = place;
        thing.Transform.Angles = angles;
        return thing.Add<Light>(light => (light.Type, light.Color) = (type, White));
    }
}

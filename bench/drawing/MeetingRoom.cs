/*
 * Builds a furnished room out of boxes, cylinders, spheres and the shapes of Forms. The
 * constructor does it all: the field initializers make the materials, then each method puts up one
 * part of the room through Put. The origin is the middle of the floor, Y points up, the back wall
 * is at +Z and the windows are at +X. Table, Lounge and Shelf hang their pieces from a parent
 * object, so their coordinates are relative to it, whereas Light uses those of the room and has to
 * agree with where the lamps ended up.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>A furnished room of some 100,000 triangles in the afternoon sun, 14 x 10 metres.</summary>
internal sealed class MeetingRoom
{
    /// <summary>
    /// The inner measures, from wall to wall. The walls follow them, but most furniture is placed
    /// by plain numbers and would have to be moved by hand.
    /// </summary>
    private const float Width = 14, Depth = 10, Height = 3.3f;

    /// <summary>
    /// Static, because the initializers of the materials below use them, and those cannot read
    /// instance fields.
    /// </summary>
    private static readonly Color Oak = Color.Parse("#C79A6B"), Walnut = Color.Parse("#7A5239");

    /// <summary>
    /// Each material is made once and shared by all things of that surface, so changing one
    /// recolours them all.
    /// </summary>
    private readonly Material _plaster = Paint("#EFE7DA", 0.95f);
    private readonly Material _accentWall = Paint("#4F6F6B", 0.95f);
    private readonly Material _white = Paint("#F6F2EA", 0.6f);
    private readonly Material _dark = Paint("#2C2A2E", 0.45f);
    private readonly Material _brass = new Material(Shaders.Standard).SetColor(Material.MainColor, Color.Parse("#D9B26A")).SetFloat("metallicFactor", 1).SetFloat("roughnessFactor", 0.3f);
    private readonly Material _green = Paint("#5E8B4A", 0.6f);
    private readonly Material _clay = Paint("#C96F4A", 0.85f);
    private readonly Material _oakFloor = Wood(Oak, 1, 0.5f);
    private readonly Material _walnut = Wood(Walnut, 2, 0.45f);
    private readonly Material _rug = Cloth("#D8C7AE");
    private readonly Material _sofa = Cloth("#C7774F");
    private readonly Material _seat = Cloth("#3F6E73");
    /// <summary>
    /// Two of the three parts of this emission are above 1, so the shades shine brighter than white
    /// paint can.
    /// </summary>
    private readonly Material _glow = new Material(Shaders.Standard).SetColor(Material.MainColor, Color.Parse("#FFF2DC"))
        .SetKeyword("_EMISSION", true).SetColor("_EmissionColor", new Color(1.5f, 1.2f, 0.85f));

    public MeetingRoom()
    {
        Shell();
        Table(new Vector3(-2, 0, 0.5f));
        Lounge(new Vector3(4.3f, 0, 1.2f));
        // The boards reach to 4.91, which leaves 9 cm to the back wall at 5.
        Shelf(new Vector3(-3.4f, 0, Depth / 2 - 0.2f));
        // The last number is the seed of the leaves. Each plant has its own, so no two are alike.
        Plant(new Vector3(6.2f, 0, 4.2f), 1.5f, 1);
        Plant(new Vector3(-6.4f, 0, 4.3f), 1.2f, 2);
        Plant(new Vector3(2.2f, 0, -4.4f), 1, 3);
        Light();
    }

    private static Material Paint(string color, float roughness) =>
        new Material(Shaders.Standard).SetColor(Material.MainColor, Color.Parse(color)).SetFloat("roughnessFactor", roughness);

    private static Material Wood(Color wood, int seed, float roughness) =>
        new Material(Shaders.Standard).SetTexture(Material.MainTexture, Forms.Planks(wood, seed)).SetFloat("roughnessFactor", roughness);

    /// <summary>
    /// Cushions carry texture coordinates in metres, so a tiling of 8 repeats the weave every 12.5
    /// cm and makes a thread about 4 mm wide.
    /// </summary>
    private static Material Cloth(string color) => new Material(Shaders.Standard)
        .SetTexture(Material.MainTexture, Forms.Weave(Color.Parse(color))).SetTiling(Material.MainTexture, new Vector2(8), default).SetFloat("roughnessFactor", 0.95f);

    /// <summary>
    /// The place and the turn, in degrees about the upright axis, are relative to the parent, or to
    /// the room without one. The renderer is returned so that a caller can change it further, as
    /// the lamp shades do.
    /// </summary>
    private static MeshRenderer Put(string name, Mesh mesh, Material material, Vector3 place, float turn = 0, Transform? parent = null)
    {
        var thing = new SceneObject(name, parent);
        thing.Transform.LocalPosition = place;
        thing.Transform.LocalAngles = new Vector3(0, turn, 0);
        var renderer = thing.Add<MeshRenderer>();
        (renderer.Mesh, renderer.SharedMaterial) = (mesh, material);
        return renderer;
    }

    private void Shell()
    {
        var floor = SimpleMesh.Floor(Width, Depth);
        // The picture of the planks stands for 2 x 2 metres, so metres are halved to get its
        // coordinates.
        floor.TextureCoordinates = [.. floor.Positions.Select(p => new Vector2(p.X, p.Z) / 2)];
        Put("Floor", floor, _oakFloor, default);
        // Boxes are placed by their middle. Ceiling and walls are 0.2 thick and moved outwards by
        // 0.1, so their inner faces lie exactly at the room's measures.
        Put("Ceiling", SimpleMesh.Box(new Vector3(Width, 0.2f, Depth)), _white, new Vector3(0, Height + 0.1f, 0));
        Put("Back wall", SimpleMesh.Box(new Vector3(Width, Height, 0.2f)), _accentWall, new Vector3(0, Height / 2, Depth / 2 + 0.1f));
        Put("Left wall", SimpleMesh.Box(new Vector3(0.2f, Height, Depth)), _plaster, new Vector3(-Width / 2 - 0.1f, Height / 2, 0));
        Put("Front wall", SimpleMesh.Box(new Vector3(Width, Height, 0.2f)), _plaster, new Vector3(0, Height / 2, -Depth / 2 - 0.1f));

        // The right side is windows from knee height up, between pillars.
        var x = Width / 2 + 0.1f;
        // The sill ends at 0.5 and the lintel begins at 2.8. The pillars and bars between them are
        // therefore Height - 1 = 2.3 tall and centred at half the height.
        Put("Sill", SimpleMesh.Box(new Vector3(0.2f, 0.5f, Depth)), _plaster, new Vector3(x, 0.25f, 0));
        Put("Lintel", SimpleMesh.Box(new Vector3(0.2f, 0.5f, Depth)), _plaster, new Vector3(x, Height - 0.25f, 0));
        var frame = SimpleMesh.Box(new Vector3(0.06f, Height - 1, 0.05f));
        for (var i = 0; i <= 4; i++)
        {
            // Five pillars, at -5, -2.5, 0, 2.5 and 5, enclose four windows.
            var z = -Depth / 2 + i * Depth / 4;
            Put("Pillar", SimpleMesh.Box(new Vector3(0.2f, Height - 1, 0.3f)), _plaster, new Vector3(x, Height / 2, z));
            // The last pillar closes the row and has no window after it.
            if (i == 4) break;
            for (var bar = 0; bar < 3; bar++) Put("Window bar", frame, _dark, new Vector3(x, Height / 2, z + 0.2f + bar * 1.05f));
            // The cloth is made along X, and the quarter turn lays it along the window wall. Its
            // origin is the lower edge, so it hangs from 3.15 down to 0.1.
            Put("Curtain", Forms.Curtain(0.5f, Height - 0.25f, 5), _rug, new Vector3(Width / 2 - 0.12f, 0.1f, z + 0.32f), 90);
        }
        // Each strip is 2 cm thick and centred 1 cm inside the room, so its back touches the wall.
        foreach (var (place, size) in new[]
        {
            (new Vector3(0, 0.05f, Depth / 2 - 0.01f), new Vector3(Width, 0.1f, 0.02f)),
            (new Vector3(-Width / 2 + 0.01f, 0.05f, 0), new Vector3(0.02f, 0.1f, Depth)),
        })
            Put("Skirting", SimpleMesh.Box(size), _white, place);
    }

    private void Table(Vector3 place)
    {
        var table = new SceneObject("Table").Transform;
        table.LocalPosition = place;
        Put("Top", Forms.Cushion(new Vector3(4.4f, 0.06f, 1.5f), 0.03f, 6), _walnut, new Vector3(0, 0.74f, 0), parent: table);
        foreach (var x in new[] { -1.7f, 1.7f })
        {
            Put("Leg", Forms.Cushion(new Vector3(0.08f, 0.7f, 0.9f), 0.03f), _dark, new Vector3(x, 0.36f, 0), parent: table);
        }
        // One mesh of each part serves all ten chairs.
        var (seat, back, leg) = (Forms.Cushion(new Vector3(0.5f, 0.1f, 0.5f), 0.05f, 6), Forms.Cushion(new Vector3(0.46f, 0.42f, 0.08f), 0.04f, 6), SimpleMesh.Cylinder(0.016f, 0.42f, 12));
        for (var i = 0; i < 10; i++)
        {
            var across = i % 2 == 0 ? -1 : 1;
            var chair = new SceneObject("Chair", table).Transform;
            // The whole-number division pairs the chairs: 0 and 1 stand at -1.8, 2 and 3 at -0.9,
            // up to 1.8. Even ones are on the -Z side, odd ones across from them.
            chair.LocalPosition = new Vector3(-1.8f + i / 2 * 0.9f, 0, across * 1.05f);
            // The back of a chair is at its own -Z, so 0 and 180 degrees make both rows face the
            // table. The remainder adds -8 to 8 degrees of disorder without a random number: chair
            // 1 gets 37 % 17 - 8 = -5.
            chair.LocalAngles = new Vector3(0, (across < 0 ? 0 : 180) + i * 37 % 17 - 8, 0);
            Put("Seat", seat, _seat, new Vector3(0, 0.46f, 0), parent: chair);
            Put("Back", back, _seat, new Vector3(0, 0.78f, -0.23f), parent: chair);
            foreach (var (x, z) in new[] { (-0.2f, -0.2f), (0.2f, -0.2f), (-0.2f, 0.2f), (0.2f, 0.2f) })
                Put("Chair leg", leg, _walnut, new Vector3(x, 0.21f, z), parent: chair);
        }
        var (cup, bowl) = (SimpleMesh.Cylinder(0.04f, 0.09f, 24), SimpleMesh.Sphere(0.05f, 24));
        // The table's top is at 0.77, and half the height of a cup, 0.045, sets it upright on
        // that.
        for (var i = 0; i < 6; i++) Put("Cup", cup, i % 2 == 0 ? _white : _clay, new Vector3(-1.6f + i * 0.62f, 0.815f, i % 2 * 0.7f - 0.35f), parent: table);
        // Three apples in the first row and two in the second, by remainder and quotient of 3.
        for (var i = 0; i < 5; i++) Put("Apple", bowl, i % 2 == 0 ? _clay : _green, new Vector3(0.1f + i % 3 * 0.08f, 0.82f, i / 3 * 0.08f), parent: table);
        for (var i = 0; i < 3; i++)
        {
            // Reaches from the ceiling at 3.3 down to 2.2, where it ends inside the shade.
            Put("Cord", SimpleMesh.Cylinder(0.006f, 1.1f, 8), _dark, new Vector3(-1.3f + i * 1.3f, 2.75f, 0), parent: table);
            // One of the lights made in Light sits inside each shade, so a shade that cast shadows
            // could shut its light in.
            Put("Shade", SimpleMesh.Sphere(0.17f, 40), _glow, new Vector3(-1.3f + i * 1.3f, 2.1f, 0), parent: table).CastsShadows = false;
        }
    }

    private void Lounge(Vector3 place)
    {
        var lounge = new SceneObject("Lounge").Transform;
        lounge.LocalPosition = place;
        Put("Rug", Forms.Cushion(new Vector3(3.8f, 0.03f, 3), 0.015f), _rug, new Vector3(0, 0.015f, 0), parent: lounge);
        var (bottom, pillow, arm) = (Forms.Cushion(new Vector3(0.95f, 0.22f, 0.85f), 0.08f, 10), Forms.Cushion(new Vector3(0.9f, 0.5f, 0.24f), 0.1f, 10), Forms.Cushion(new Vector3(0.2f, 0.6f, 0.95f), 0.08f, 8));
        // The seats are 0.95 wide and stand 0.97 apart, which leaves a gap of 2 cm.
        for (var i = 0; i < 3; i++)
        {
            Put("Cushion", bottom, _sofa, new Vector3(-0.97f + i * 0.97f, 0.34f, 1.5f), parent: lounge);
            Put("Pillow", pillow, _sofa, new Vector3(-0.97f + i * 0.97f, 0.66f, 1.85f), parent: lounge);
        }
        foreach (var x in new[] { -1.58f, 1.58f }) Put("Arm", arm, _sofa, new Vector3(x, 0.36f, 1.55f), parent: lounge);
        Put("Low table", SimpleMesh.Cylinder(0.5f, 0.05f, 64), _walnut, new Vector3(0, 0.38f, 0), parent: lounge);
        Put("Foot", SimpleMesh.Cylinder(0.06f, 0.36f, 24), _brass, new Vector3(0, 0.18f, 0), parent: lounge);
        Put("Vase", SimpleMesh.Cylinder(0.06f, 0.2f, 32), _clay, new Vector3(0.12f, 0.5f, 0.1f), parent: lounge);
        Put("Lamp foot", SimpleMesh.Cylinder(0.015f, 1.5f, 16), _brass, new Vector3(-2.1f, 0.75f, 1.7f), parent: lounge);
        // In the room this is (2.2, 1.6, 2.9), the place of the fourth lamp in Light.
        Put("Lamp shade", SimpleMesh.Cylinder(0.2f, 0.28f, 40), _glow, new Vector3(-2.1f, 1.6f, 1.7f), parent: lounge).CastsShadows = false;
    }

    private void Shelf(Vector3 place)
    {
        var shelf = new SceneObject("Shelf").Transform;
        shelf.LocalPosition = place;
        // A fixed seed puts the same books on the shelf in each run, so frames stay comparable.
        // One more or one fewer call of Next changes all books after it.
        var random = new Random(4);
        Material[] covers = [_clay, _white, _seat, _green, _sofa, _dark];
        // Six sizes, 3 to 6 cm thick and 20 to 25 cm tall. Only 2 steps are used for the edges,
        // because these meshes are repeated many times over.
        Mesh[] books = [.. Enumerable.Range(0, 6).Select(i => Forms.Cushion(new Vector3(0.03f + i * 0.006f, 0.2f + i % 3 * 0.025f, 0.17f), 0.004f, 2))];
        for (var row = 0; row < 5; row++)
        {
            var y = 0.35f + row * 0.5f;
            Put("Board", Forms.Cushion(new Vector3(3.2f, 0.035f, 0.32f), 0.008f), _walnut, new Vector3(0, y, -0.05f), parent: shelf);
            // The step is just over the thickest book, 0.06, so neighbours do not cut into each
            // other.
            for (var x = -1.5f; x < 1.5f; x += 0.062f)
            {
                // About one time in five a gap of 12 cm is left before the next book.
                if (random.Next(5) == 0) x += 0.12f;
                var book = random.Next(books.Length);
                // 0.018 is about half the board's thickness, and adding half the book's height
                // makes it stand on the board. The bounds are there because Cushion computes them.
                Put("Book", books[book], covers[random.Next(covers.Length)], new Vector3(x, y + 0.018f + books[book].Bounds.Extents.Y, -0.05f), parent: shelf);
            }
        }
    }

    private void Plant(Vector3 place, float height, int seed)
    {
        Put("Pot", SimpleMesh.Cylinder(0.2f, 0.4f, 48), _clay, place + new Vector3(0, 0.2f, 0));
        var leaves = new Material(_green) { Name = "Leaves" };
        // The leaves begin at 0.38, just below the pot's rim at 0.4, so no stem hangs in the air.
        Put("Leaves", Forms.Leaves(70, height, seed), leaves, place + new Vector3(0, 0.38f, 0));
    }

    private static void Light()
    {
        var sun = new SceneObject("Sun");
        sun.Transform.Angles = new Vector3(34, -62, 0);
        sun.Add<Light>(light => (light.Type, light.Intensity, light.Color) = (LightType.Sun, 4, Color.Parse("#FFE3BD")));
        // The first three lie in the shades over the table and the last in the shade of the
        // lounge. They repeat those positions in the room's coordinates, so they have to be moved
        // together with Table and Lounge.
        foreach (var place in new[] { new Vector3(-3.3f, 2, 0.5f), new Vector3(-2, 2, 0.5f), new Vector3(-0.7f, 2, 0.5f), new Vector3(2.2f, 1.6f, 2.9f) })
        {
            var lamp = new SceneObject("Lamp");
            lamp.Transform.Position = place;
            lamp.Add<Light>(light => (light.Range, light.Intensity, light.Color) = (6, 0.9f, Color.Parse("#FFC98A")));
        }
    }
}

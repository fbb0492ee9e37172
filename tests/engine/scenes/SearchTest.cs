/*
 * Tests finding objects and components by type, name, path and place in the tree, along with rules
 * for parents, required components and layers. The constructor builds one tree for each test: Room
 * holds Table and the inactive Spare, and Table holds Lamp. Room, Lamp and Spare carry a Lamp
 * component, Table does not.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Scenes;

public sealed class SearchTest : IDisposable
{
    private readonly TestWorld _test = new();
    private readonly SceneObject _room, _table, _lamp, _spare;

    private interface IShines;
    private sealed class Lamp : Behaviour, IShines;
    [OnlyOne, Requires(typeof(Lamp))] private sealed class Dimmer : Behaviour;

    public SearchTest()
    {
        _room = new SceneObject("Room");
        _table = new SceneObject("Table", _room.Transform);
        _spare = new SceneObject("Spare", _room.Transform, active: false);
        _lamp = new SceneObject("Lamp", _table.Transform);
        // Added in an order that is not that of the tree, so a search that lists them in tree
        // order cannot owe it to the adding.
        foreach (var thing in new[] { _spare, _lamp, _room }) thing.Add<Lamp>();
    }

    public void Dispose() => _test.Dispose();

    [Fact]
    public void By_type_and_interface_inactive_ones_count_only_when_asked_for()
    {
        // Sorted by name, so the test does not depend on the order of the search.
        Assert.Equal(["Lamp", "Room"], Search.All<Lamp>().Select(static lamp => lamp.Name).Order());
        Assert.Equal(3, Search.All<IShines>(alsoInactive: true).Count);
        // Switching off the room makes everything below it inactive too.
        _room.ActiveSelf = false;
        Assert.Null(Search.First<IShines>());
        Assert.NotNull(Search.First<IShines>(alsoInactive: true));
        _room.DestroyNow();
        Assert.Null(Search.First<IShines>(alsoInactive: true));
    }

    [Fact]
    public void Names_and_paths_have_to_match_exactly()
    {
        Assert.Equal([_lamp, null, null, _spare],
            [Search.ByName("Lamp"), Search.ByName("lamp"), Search.ByName("Spare"), Search.ByName("Spare", alsoInactive: true)]);
        // A path finds the inactive Spare without being asked to, but may not skip a level: Lamp
        // lies under Table.
        Assert.Equal([_lamp, _spare, null], [Search.ByPath("Room/Table/Lamp"), Search.ByPath("Room/Spare"), Search.ByPath("Room/Lamp")]);
    }

    [Fact]
    public void In_the_tree_the_object_itself_comes_first_and_children_depth_first()
    {
        Assert.Equal(["Room", "Lamp", "Spare"], _room.FindAllInChildren<Lamp>(alsoInactive: true).Select(static lamp => lamp.Name));
        Assert.Equal(["Room", "Lamp"], _room.FindAllInChildren<Lamp>().Select(static lamp => lamp.Name));
        // The search upwards starts with the object itself; Table has no lamp, so it goes on to
        // Room.
        Assert.Equal(("Lamp", "Room"), (_lamp.FindInParents<Lamp>()!.Name, _table.FindInParents<Lamp>()!.Name));
    }

    [Fact]
    public void A_loading_scene_is_found_before_its_components_were_created() => _test.World.Scenes.LoadNow("Next", static _ =>
    {
        var lamp = new SceneObject("Lamp").Add<Lamp>();
        // Already found by a search, though not yet active, because creation waits until the scene
        // is complete.
        Assert.False(lamp.IsActive);
        Assert.Same(lamp, Search.First<Lamp>());
    });

    /// <summary>
    /// Keeping the world pose leaves the lamp at (1, 0, 0). Otherwise (1, 0, 0) is read in the
    /// shelf's space: doubled to (2, 0, 0), turned by 90 degrees about Y to (0, 0, -2) and moved by
    /// 10 to (10, 0, -2).
    /// </summary>
    [Theory]
    [InlineData(true, 1, 0, 0, 1)]
    [InlineData(false, 10, 0, -2, 2)]
    public void A_new_parent_keeps_the_pose_in_the_world_or_the_local_one(bool keepWorldPose, float x, float y, float z, float size)
    {
        var shelf = new SceneObject("Shelf").Transform;
        (shelf.Position, shelf.Angles, shelf.LocalScale) = (new Vector3(10, 0, 0), new Vector3(0, 90, 0), new Vector3(2));
        _lamp.Transform.Position = Vector3.UnitX;
        _lamp.Transform.SetParent(shelf, keepWorldPose);
        Assert.InRange(Vector3.Distance(new Vector3(x, y, z), _lamp.Transform.Position), 0, 1e-5f);
        Assert.Equal(size, _lamp.Transform.WorldScale.X, 1e-5f);
        Assert.Equal(keepWorldPose ? 0 : 90, Rotation.Angle(Quaternion.Identity, _lamp.Transform.WorldRotation), 0.01f);
    }

    [Fact]
    public void A_component_brings_what_it_requires_and_may_want_to_be_the_only_one()
    {
        var dimmer = _table.Add<Dimmer>();
        // A second Add gives back the existing dimmer, and the lamp it requires stands before it
        // in the list.
        Assert.Same(dimmer, _table.Add<Dimmer>());
        Assert.Equal([typeof(Transform), typeof(Lamp), typeof(Dimmer)], _table.Components.Select(static part => part.GetType()));
    }

    [Fact]
    public void Layers_go_by_name_and_a_missing_one_is_in_no_mask()
    {
        Assert.Equal((5, -1, -1), (Layers.Find("UI"), Layers.Find("Cellar"), Layers.Find("")));
        // Bits 0 and 5 make 33. The missing layer must be skipped, as shifting 1 by its -1 would
        // set bit 31 in C#.
        Assert.Equal(1 | 1 << 5, Layers.MaskOf("Default", "UI", "Cellar"));
        // Layers are bits of a 32-bit mask, so 32 is one too many.
        _lamp.Layer = 32;
        Assert.Equal(0, _lamp.Layer);
    }
}

/*
 * Checks the bridge by which Lua scripts reach the components of a scene object. The constructor
 * leaves two globals for the scripts: thing, the object, and c, its Specimen component. Most tests
 * run a line of Lua against these and compare the result as text; those for events also raise them
 * from C#. Specimen, at the end, is the component under test, with a member for each kind of value
 * and for each way a call can go wrong.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Scripting;

/// <summary>Members, methods and events of components by name, and the values that cross on the way.</summary>
public sealed class ComponentProxyTest : IDisposable
{
    /// <summary>
    /// This initializer runs before the constructor body, so the object is there when the script
    /// looks for it.
    /// </summary>
    private readonly ScriptStage _stage = new(make: () =>
    {
        var thing = new SceneObject("Specimen");
        // The hit points at a collider on the same object, which lets one case rename the object
        // and read the new name through the hit.
        thing.Add<Specimen>().hit = new RayHit(thing.Add<BoxCollider>(), Vector3.UnitX, Vector3.UnitY, 2);
        thing.Add<Interactable>();
        thing.Add<Button>();
    });

    public ComponentProxyTest() => Scripts.Run("thing = Find('Specimen') c = thing:GetComp('Specimen')");

    /// <summary>
    /// Looks the component up anew on each use, in the current scene.
    /// </summary>
    private static Specimen Specimen => Search.First<Specimen>()!;

    public void Dispose() => _stage.Dispose();

    /// <summary>
    /// Conversions differ by type. Whole numbers drop the fraction, and int and uint stop at their
    /// limits, but a byte wraps: 300 becomes 300 - 256 = 44. Nil leaves whole at 9. Structs are
    /// read as copies, so writing vector.x changes nothing in the component. Curve keys are sorted
    /// by time and entries that are no table are dropped, so (1, 4) and (0, 2) give 3 at 0.5. The
    /// sum 0.587 + 0.114 / 2 is the grayscale of 0.644.
    /// </summary>
    [Theory]
    [InlineData("whole = -2.9", "c.WHOLE", "-2")]
    [InlineData("whole = 1e20", "c.whole", "2147483647")]
    [InlineData("whole = '5'", "c.whole", "0")]
    [InlineData("whole = true", "c.whole", "1")]
    [InlineData("whole = nil", "c.whole", "9")]
    [InlineData("small = 300", "c.small", "44")]
    [InlineData("unsigned = -1", "c.unsigned", "0")]
    [InlineData("single = 0.1", "c.single == 0.10000000149011612", "true")]
    [InlineData("truth = 0", "c.truth", "true")]
    [InlineData("letter = 'سلام'", "c.letter", "س")]
    [InlineData("words = 5", "c.words", "as it was")]
    [InlineData("wrap = 'pingpong'", "c.wrap", "PingPong")]
    [InlineData("wrap = 77", "c.wrap", "77")]
    [InlineData("axes = 'positionx, RotationZ'", "c.axes", "PositionX, RotationZ")]
    [InlineData("mask = 5.5", "c.mask", "5")]
    [InlineData("range = 3", "c.range", "3")]
    [InlineData("vector = { x = 3, y = 4, z = 'no' }", "c.vector.magnitude, c.vector.sqrMagnitude, c.vector:normalized().x", "5 25 0.6")]
    [InlineData("vector.x = 7", "c.vector.x, c.vector.normalized().x", "0 0")]
    [InlineData("cell = { x = 3.9, y = -4.9 }", "c.cell.x, c.cell.magnitude", "3 5")]
    [InlineData("color = { b = 0.5, g = 1 }", "c.color.a, c.color.grayscale, c.color.linear().b", "1 0.644 0.214")]
    [InlineData("bytes = { r = 257 }", "c.bytes.r, c.bytes.a", "1 255")]
    [InlineData("turn = { y = 1 }", "c.turn.w, c.turn.eulerAngles().y, c.turn.normalized().y", "1 90 0.707")]
    [InlineData("rect = { x = 1, width = 4, height = 2 }", "c.rect.xMax, c.rect.center().x", "5 3")]
    [InlineData("pixels = { x = 1, width = -4 }", "c.pixels.xMin, c.pixels.xMax", "-3 1")]
    [InlineData("box = { center = { x = 1 }, size = { x = 4 } }", "c.box.extents().x, c.box.min().x", "2 -1")]
    [InlineData("ray = { direction = { y = 5 } }", "c.ray.direction().y, c.ray.origin().x", "1 0")]
    [InlineData("plane = { distance = 2 }", "c.plane.normal().y, c.plane.flipped().distance", "1 -2")]
    [InlineData("matrix = { m01 = 2, m33 = 1 }", "c.matrix.m01, c.matrix.transpose().m10, c.matrix.determinant, c.matrix.isIdentity",
        "2 2 0 false")]
    [InlineData("curve = { keys = { { time = 1, value = 4 }, 'no', { value = 2 } }, postWrapMode = 'Loop', preWrapMode = 'loop' }",
        "c.curve.length, c.curve.Evaluate(0.5), c.curve:Evaluate(1), c.curve.keys[2].value, c.curve.postWrapMode, c.curve.preWrapMode",
        "2 3 2 4 Loop Default")]
    [InlineData("gradient = { colorKeys = {}, alphaKeys = { { alpha = 0 }, { time = 1 } } }",
        "#c.gradient.colorKeys, c.gradient.Evaluate(0.25).a, c.gradient.mode", "2 0.25 Blend")]
    [InlineData("numbers = { 10, 20, x = 30 }", "table.unpack(c.numbers)", "10 20 30")]
    [InlineData("names = { 'a', 2, 'c' }", "c.names[1], c.names[2], c.names[3]", "a nil c")]
    [InlineData("name = 'Renamed'", "c.hit.colliderName, c.hit.rigidbody, c.hit.point().x, c.hit.transform.name", "Renamed nil 1 Renamed")]
    [InlineData("whole = 1", "c.touch.deltaPosition.y, c.touch.phase, c.touch.type", "2 Moved Direct")]
    [InlineData("sceneObject.localPosition = { y = 2 }", "thing.y, c.transform == c.transform, c.transform('ToWorldPoint', {}).y",
        "2 false 2")]
    [InlineData("whole = 1", "c.account, c.key, c.hidden", "Account nil nil")]
    public void Values_cross_both_ways(string write, string read, string expected) =>
        Assert.Equal(expected, Scripts.Run($"c.{write} return {read}"));

    [Theory]
    [InlineData("c.wrap = 'Sideways'")]
    [InlineData("c.letter = ''")]
    [InlineData("c.numbers = { ('x'):rep(2000):byte(1, -1) }")]
    [InlineData("local _ = c.broken")]
    [InlineData("thing:CallMethod('Specimen', 'Where')")]
    public void What_cannot_be_done_is_an_error_of_the_script(string code) => Assert.StartsWith("error: test.lua:1: ", Scripts.Run(code));

    /// <summary>
    /// The ways to call differ. c:Call finds Half in any letter case, while CallMethod and
    /// thing:Call want it exact. When the first Pick does not take the argument or throws, the
    /// failure is logged and the other overload still answers "second". Add(2) uses its default: 9
    /// + 2 + 10 = 21.
    /// </summary>
    [Theory]
    [InlineData("return c.nothing", "nil", "[LuaComponentProxy] Member 'nothing' not found on Specimen")]
    [InlineData("c.broken = 1", "", "[LuaComponentProxy] Cannot set 'broken' on Specimen")]
    [InlineData("c.other = c.transform return c.other", "nil", "[LuaComponentProxy] Cannot convert Lua value to Transform")]
    [InlineData("return c:Call('half', 5)", "2.5", null)]
    [InlineData("return c:Call('Half', 5, 6)", "nil", "[LuaComponentProxy] Method 'Half' not found on Specimen")]
    [InlineData("return c:Call('Pick', -1)", "second", "[LuaComponentProxy] Call 'Pick' failed: negative")]
    [InlineData("return c:Call('Reveal'), c:Call('DestroyNow')", "nil nil", "Method 'DestroyNow' not found")]
    [InlineData("return thing:CallMethod('Specimen', 'Half', '5')", "2.5", null)]
    [InlineData("return thing:CallMethod('Specimen', 'Pick', 'word')", "second", "CallMethod failed: ")]
    [InlineData("return thing:CallMethod('Specimen', 'half', 5)", "nil", "No matching method 'half' with 1 args on 'Specimen'")]
    [InlineData("return thing:CallMethod('Light', 'Half')", "nil", "Component 'Light' not found on 'Specimen'")]
    [InlineData("thing:Call('Add', 2) return c.whole", "21", null)]
    [InlineData("thing:Call('Half', 2)", "", "Error calling method 'Half': ")]
    [InlineData("thing:Call('add', 2)", "", "Method 'add' not found on Specimen")]
    [InlineData("thing:AddListener('Specimen', 'Rang', Log)", "", "Callback must be a Lua function")]
    [InlineData("thing:AddListener('Specimen', 'rang', function() end)", "", "Event 'rang' not found on component 'Specimen'")]
    [InlineData("thing:AddListener('Button', 'Clicked', function() end)", "", "Unsupported event type: ClickEvent")]
    [InlineData("thing:AddListener('Specimen', 'Paired', function() end)", "", "Unsupported event type: SceneEvent`2")]
    public void What_is_not_there_or_does_not_fit_is_a_line_in_the_log(string code, string expected, string? line)
    {
        if (line != null) _stage.Log.AllowError(line);
        // Counted beforehand, so that a case without an expected line can prove that it logged
        // nothing.
        var before = _stage.Log.Lines.Count;
        Assert.Equal(expected, Scripts.Run(code));
        if (line == null) Assert.Equal(before, _stage.Log.Lines.Count);
        else Assert.EndsWith(" (test.lua:1)", Assert.Single(_stage.Log.Lines, written => written.Contains(line)));
    }

    [Fact]
    public void A_mistake_in_a_coroutine_names_the_line_in_it()
    {
        Scripts.Run("""
            coroutine.wrap(function()
              c.color = "red"
            end)()
            """);
        // The assignment stands on the second line of the script, inside the coroutine, and that
        // line has to be named, not the one that started it.
        Assert.Equal(1, _stage.Log.Count("Cannot convert Lua value to Color (test.lua:2)"));
    }

    /// <summary>
    /// The second Find gives another proxy for the same object, and its RemoveListener must leave
    /// the listeners of thing alone. So the first Invoke reaches both: one fails, the other still
    /// counts to 1. After thing removes its own, the second Invoke changes nothing.
    /// </summary>
    [Fact]
    public void Listeners_add_up_outlive_an_error_and_are_removed_by_the_proxy_that_added_them()
    {
        _stage.Log.ExpectError("Lua callback error: test.lua:2: oh");
        Scripts.Run("""
            rings = 0
            thing:AddListener("Specimen", "Rang", function() error("oh") end)
            thing:AddListener("Specimen", "Rang", function() rings = rings + 1 end)
            Find("Specimen"):RemoveListener("Specimen", "Rang")
            """);
        Specimen.Rang.Invoke();
        Scripts.Run("thing:RemoveListener('Specimen', 'Rang')");
        Specimen.Rang.Invoke();
        Assert.Equal("1", Scripts.Run("return rings"));
    }

    [Fact]
    public void A_listener_gets_plain_values_objects_and_the_events_of_hands_and_nothing_for_the_rest()
    {
        // A callback without arguments notes "-", which tells "nothing was passed" apart from a
        // nil that was passed.
        Scripts.Run("""
            told = {}
            thing:AddListener("Specimen", "Carried", function(...) told[#told + 1] = select("#", ...) == 0 and "-" or tostring(...) end)
            thing:AddListener("Interactable", "HoverExited", function(e)
              told[#told + 1] = e.InteractableObject.name .. tostring(e.IsCanceled)
            end)
            """);
        // Only the first three values reach the script. The vector, the long, the null and the
        // object made by the program each arrive as no argument, which gives the four dashes.
        foreach (var value in (object?[])[2.5f, "text", Specimen, Vector3.One, 7L, null, new SceneObject("Of the program")])
            Specimen.Carried.Invoke(value);
        var held = Specimen.Find<Interactable>()!;
        // Only the held object and the cancelled flag are filled, as the callback reads nothing
        // else.
        held.HoverExited.Invoke(new InteractionEvent(null!, held, null!, IsCancelled: true));
        Assert.Equal("2.5 text [Specimen] - - - - Specimentrue", Scripts.Run("return table.unpack(told)"));
    }
}

[OpenToScripts]
public sealed class Specimen : Behaviour
{
    /// <summary>
    /// Starts at 9 rather than 0, so that a refused nil can be told from a number that was turned
    /// into 0.
    /// </summary>
    public int whole = 9;
    public byte small;
    public uint unsigned = 1;
    public float single;
    public bool truth;
    public char letter;
    /// <summary>
    /// The starting text shows that writing the number 5 is ignored rather than turned into "5".
    /// </summary>
    public string words = "as it was";
    public CurveWrap wrap;
    public FrozenAxes axes;
    public LayerMask mask;
    public Between range;
    public Vector3 vector;
    public IntVector2 cell;
    public Color color;
    public ByteColor bytes;
    public Quaternion turn;
    public Rect rect;
    public IntRect pixels;
    public Bounds box;
    public Ray ray;
    public Plane plane;
    public Matrix4x4 matrix;
    public AnimationCurve? curve;
    public Gradient? gradient;
    public int[] numbers = [];
    public List<string?> names = [];
    public RayHit hit;
    /// <summary>
    /// Has no case that writes it; it is read to show how a nested struct and its enums come
    /// across.
    /// </summary>
    public Touch touch = new(1, default, new Vector2(0, 2), TouchPhase.Moved);
    /// <summary>
    /// Stays null: a proxy for a Transform cannot be written back, and the script reads nil
    /// afterwards.
    /// </summary>
    public Transform? other;
    /// <summary>
    /// Scripts see only the name of the type, "Account", and not the token inside.
    /// </summary>
    public Account account = new("a token");
    /// <summary>
    /// Reads as nil in scripts because of its attribute, as does the closed member below.
    /// </summary>
    [Secret] public string key = "a key";
    [ClosedToScripts] public string hidden = "an address";

    public SceneEvent Rang { get; } = new();
    public SceneEvent<object?> Carried { get; } = new();
    /// <summary>
    /// Events with two arguments cannot be listened to; the refusal names the type as SceneEvent`2.
    /// </summary>
    public SceneEvent<int, int> Paired { get; } = new();

    /// <summary>
    /// Reading it raises an error in the script. Writing it only logs a line, since there is no
    /// setter.
    /// </summary>
    public int Broken => throw new InvalidOperationException("broken");

    public float Half(float number) => number / 2;
    /// <summary>
    /// The exception for negative numbers makes a call fail after its arguments have matched, which
    /// sends c:Call on to the next overload.
    /// </summary>
    public string Pick(int number) => number >= 0 ? "first" : throw new ArgumentException("negative");
    public string Pick(string anything) => "second";
    /// <summary>
    /// The fraction of number is cut off before the sum, and whole keeps adding up over several
    /// calls.
    /// </summary>
    public void Add(double number, int more = 10) => whole += (int)number + more;
    /// <summary>
    /// The vector can be read as a member, but as the result of CallMethod it raises an error in
    /// the script.
    /// </summary>
    public Vector3 Where() => vector;
    /// <summary>
    /// Being public is not enough: the attribute makes the call give nil.
    /// </summary>
    [ClosedToScripts] public string Reveal() => hidden;

    public sealed record Account(string Token);
}

/*
 * Runs short Lua scripts in a one-world stage and checks how the host orders, starts, stops,
 * reloads and calls them, and how it gets past files and manifests that fail. A test builds a
 * ScriptStage, waits in Load, AwaitLoaded or Until while the world steps, moves on with Frames,
 * then reads Lua globals through Scripts.Run or counts log lines. The scripts of a stage share one
 * set of globals, so a helper defined in one file serves the others once that file has run. Errors
 * a test provokes have to be announced to stage.Log first, because an unannounced one fails the
 * test.
 */
using System.Globalization;
using Kovra.Engine;
using Lua;

namespace Kovra.Tests.Scripting;

public sealed class ScriptHostTest
{
    /// <summary>
    /// Appends a word to the global notes, with a blank between words and none before the first, as
    /// notes starts out nil. The script that carries this line has to run before another one calls
    /// Note, so a wrong load order shows up as an error.
    /// </summary>
    private const string Noting = "function Note(word) notes = (notes and notes .. ' ' or '') .. word end";

    [Fact]
    public void Scripts_run_by_name_and_each_has_its_own_life_cycle()
    {
        using var stage = new ScriptStage();
        // The manifest names b, C, a, yet a.lua must run first to define Note. An ordinal sort
        // would put the capital C ahead of it, so the order has to ignore case. OnDisable = 7 is
        // no function and must not be taken for a life-cycle step.
        stage.Load(
            ("b.lua", "function Awake() Note('awakeB') end function Update() Note('updateB') end OnDisable = 7"),
            ("C.lua", "Note('C') function OnEnable() Note('enable') end function OnDisable() Note('disable') end"),
            ("a.lua", Noting + """

                function Awake() Note('awakeA') end
                function Start() Note('start') end
                function FixedUpdate() Note('fixed') end
                function Update() Note('updateA') error('each frame') end
                function LateUpdate() Note('late') end
                function OnDestroy() Log('farewell') end
                """));
        stage.Log.ExpectError("[Lua] Runtime Error: a.lua:5: each frame");
        // Reading also sets notes back to nil, so the next check sees only what the following
        // frames add.
        Assert.Equal("C awakeA awakeB enable start late", Scripts.Run("local all = notes notes = nil return all"));
        Assert.Equal(1, stage.Log.Count("--- All 3 Lua scripts loaded (2 Awake, 1 Start, 2 Update) ---"));

        stage.Frames();
        stage.Engine.Enabled = false;
        // This frame falls while the host is disabled and must leave no word between disable and
        // enable.
        stage.Frames();
        stage.Engine.Enabled = true;
        Assert.Equal("fixed updateA updateB late disable enable 0.02", Scripts.Run("return notes, Time.deltaTime"));
        stage.Engine.DestroyNow();
        Assert.Equal(1, stage.Log.Count("[Lua] farewell"));
    }

    [Fact]
    public void The_language_of_the_machine_does_not_change_the_order_of_scripts()
    {
        var usual = CultureInfo.CurrentCulture;
        // Danish sorts "aa" as å, behind z. A sort by the current culture would run b.lua first,
        // where Note is still nil.
        CultureInfo.CurrentCulture = new CultureInfo("da-DK");
        try
        {
            using var stage = new ScriptStage();
            stage.Load(("b.lua", "Note('b')"), ("aa.lua", $"{Noting} Note('aa')"));
            Assert.Equal("aa b", Scripts.Run("return notes"));
        }
        finally { CultureInfo.CurrentCulture = usual; }
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_missing_file_a_syntax_error_and_a_runtime_error_each_cost_only_that(bool fromService)
    {
        using var files = new ScriptFolder("Stage",
            ("1 first.lua", "first = true"), ("2.lua", "\nif then"), ("3.lua", "function Start() late = true end error('no')"),
            ("4.lua", " \n"), ("9.lua", "last = 'سلام'"), ("../outside.lua", "outside = true"));
        // Lists the files again to add 5.lua, which does not exist. The file ../outside.lua does
        // exist, one folder above the scene's, so it must be turned down for its place and not for
        // being absent.
        files.List("1 first.lua", "2.lua", "3.lua", "4.lua", "5.lua", "9.lua", "../outside.lua");
        using var service = fromService ? new LocalContent("--folder", files.Root) : null;
        using var stage = new ScriptStage(settings: usual =>
            fromService ? usual with { Scripts = $"{service!.Address}//" } : files.Use(usual));
        stage.Log.ExpectError("[✗] Syntax Error in 2.lua: 2.lua:2: ");
        stage.Log.ExpectError("[✗] Runtime Error in 3.lua: 3.lua:1: no");
        stage.Log.ExpectError(fromService ? "[✗] Failed to download '5.lua': " : "[✗] Local script not found: ");
        stage.Log.ExpectError("'../outside.lua' lies outside");
        stage.AwaitLoaded();

        Assert.Equal("true سلام true nil", Scripts.Run("return first, last, late, outside"));
        Assert.Equal(1, stage.Log.Count("[⚠] Empty script: 4.lua"));
        // 3.lua defines Start and then fails, so the function stays behind as a global. 4.lua is
        // empty, and the next script to run through is 9.lua, under whose name Start is captured;
        // that is how late becomes true.
        Assert.Equal(1, stage.Log.Count("[Lifecycle] Captured Start() from 9.lua"));
        Assert.Equal(1, stage.Log.Count("--- All 7 Lua scripts loaded"));
    }

    [Theory]
    [InlineData(404, "", "Failed to fetch manifest: ")]
    [InlineData(200, "{ scripts", "Failed to parse manifest: ")]
    [InlineData(200, "{ \"scripts\": [], \"other\": 1 }", "Manifest is empty.")]
    [InlineData(200, "null", "Manifest is empty.")]
    public void Without_a_usable_manifest_the_room_goes_on_without_scripts(int status, string manifest, string line)
    {
        using var service = new LocalServer((_, reply) => reply.Send(status, manifest));
        using var stage = new ScriptStage(settings: usual => usual with { Content = service.Address });
        stage.Log.AllowError(status == 404 ? "/Lua/Stage/manifest.json" : line);
        stage.Until(() => stage.Log.Count(line) > 0);
        stage.Frames(5);
        // Five more frames bring no second request: on this device a failed manifest is not asked
        // for again. Lua's frameCount still reads 0 because the host does not run its frames
        // before a load has finished.
        Assert.Equal("/Lua/Stage/manifest.json", Assert.Single(service.Requests).Path);
        Assert.False(stage.Engine.isLoaded);
        Assert.Equal("0", Scripts.Run("return Time.frameCount"));
    }

    [Fact]
    public void A_room_server_that_starts_before_the_service_does_gets_its_scripts_later()
    {
        // The reply handler reads this variable at each request, so clearing it below is what
        // brings the service up. Only the server device asks again after a failure.
        var starting = true;
        using var service = new LocalServer((request, reply) => starting ? reply.Send(503, "")
            : reply.Send(200, request.Path.EndsWith(".lua") ? "found = true" : "{ \"scripts\": [\"a.lua\"] }"));
        using var stage = new ScriptStage(settings: usual => usual with { Content = service.Address, Device = DeviceKind.Server });
        stage.Log.AllowError("/Lua/Stage/manifest.json");
        stage.Until(() => stage.Log.Count("Failed to fetch manifest: ") > 0);
        starting = false;
        stage.AwaitLoaded();
        Assert.Equal("true", Scripts.Run("return found"));
    }

    [Fact]
    public void A_local_folder_is_found_in_any_letter_case()
    {
        // The scene is called Stage, so on a file system that minds letter case the plain path
        // would miss this folder.
        using var files = new ScriptFolder("STAGE", ("a.lua", "found = true"));
        using var stage = new ScriptStage(settings: files.Use);
        stage.AwaitLoaded();
        Assert.True(stage.Engine.GetGlobal("found").ToBoolean());
    }

    [Fact]
    public void A_reload_ends_the_old_scripts_and_a_load_in_progress_and_runs_each_script_once()
    {
        using var stage = new ScriptStage("  - { name: Switch, Toggle: }");
        stage.Load(
            ("a.lua", """
                Log("a ran")
                Find("Switch"):GetComp("Toggle").text = "Mine"
                Find("Switch"):AddListener("Toggle", "ValueChanged", function() Log("switched") end)
                function OnDestroy() Log("farewell") end
                """),
            ("b.lua", "Log('b ran')"));
        stage.Engine.ReloadFromServer();
        // Stops at the moment a.lua has run for the second time and b.lua has not, so the next
        // reload breaks off a load halfway.
        stage.Until(() => stage.Log.Count("a ran") == 2);
        stage.Engine.ReloadFromServer();
        stage.AwaitLoaded();
        Search.First<Toggle>()!.IsOn = true;
        // a.lua runs in three loads, b.lua in the two that finish. Only the first load had
        // finished when it was ended, hence one farewell. One "switched" shows that the listeners
        // of the two earlier runs are gone.
        Assert.Equal([3, 2, 1, 1], ((string[])["a ran", "b ran", "farewell", "switched"]).Select(stage.Log.Count));
    }

    [Fact]
    public void The_host_calls_script_functions_only_and_never_fails_by_it()
    {
        using var stage = new ScriptStage();
        stage.Load(("a.lua", "function Join(a, b, c, d) return tostring(a) .. tostring(b) .. c .. d end function Fail() error('no') end"));
        Assert.Equal("niltrue2.5x", stage.Engine.CallFunction("Join", null, true, 2.5, "x").Read<string>());

        stage.Log.ExpectError("Error calling 'Fail': a.lua:1: no");
        // Fail is found and throws, which gives nil and the error line. The other four are a host
        // function, a Lua built-in, a table and nothing at all, so they make up the four "not
        // found" lines.
        foreach (var name in (string[])["Fail", "Log", "xpcall", "Time", "Nothing"])
            Assert.Equal(LuaValue.Nil, stage.Engine.CallFunction(name));
        Assert.Equal(4, stage.Log.Count("' not found."));
    }

    [Fact]
    public void A_frame_in_which_a_script_moves_things_allocates_nothing()
    {
        using var stage = new ScriptStage();
        stage.Load(("a.lua", """
            local cube = CreatePrimitive("Cube")
            function Update()
              cube.y = Sin(Time.time)
              cube:Spin(0, 1, 0)
              cube:SetColor(1, cube.colorG, 0)
              if Input:GetKeyDown("Space") or cube:DistanceTo(self) > 9 or cube:Has("Light") then cube:Hide() end
            end
            """));
        // With Space up and the cube near, the "or" chain goes on to DistanceTo and Has, so their
        // cost counts in these frames too.
        Allocations.AssertNone(() => stage.Frames(50));
    }
}

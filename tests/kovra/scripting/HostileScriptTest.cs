/*
 * Runs scripts that try to freeze, fill or deceive the program, and checks that it goes on. There
 * are two grades of answer: too much time, depth, memory or callbacks stops the scripts of the
 * room for good with one log line, while a single request that is too large is an error and later
 * scripts still run. Further tests cover harmless load, extreme numbers, networked rooms with a
 * server and clients, hidden objects, scene changes and typing. Most use a ScriptStage; the
 * networked ones build a room from a ScriptFolder.
 */
using Kovra.API;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Scripting;
using Lua;

namespace Kovra.Tests.Scripting;

/// <summary>Scripts that mean harm.</summary>
public sealed class HostileScriptTest
{
    /// <summary>
    /// Shared start of the line that is logged when scripts are stopped; one of the reasons below
    /// follows it.
    /// </summary>
    private const string Stopped = "[Lua] The scripts of this room were stopped: ";
    private const string Time = "they ran too long", Depth = "their calls were nested too deeply";
    /// <summary>
    /// Starts with "they " like Time, but unlike Depth. MemoryOrTime relies on this to accept
    /// either of the two limits and still refuse the third.
    /// </summary>
    private const string Hoarding = "they hold more than 64 MB";

    /// <summary>On a busy machine the time may be up before the memory is full.</summary>
    private const string MemoryOrTime = "they ";

    /// <summary>Each is the body of a function that is called in every frame.</summary>
    public static TheoryData<string, string> Stoppers => new()
    {
        { "while true do end", Time },
        { "while true do pcall(function() while true do end end) end", Time },
        { "xpcall(function() ::again:: goto again end, function() while true do end end)", Time },
        { "while true do coroutine.resume(coroutine.create(function() repeat until false end)) end", Time },
        { "local function f() return f() end f()", Time },
        { "table.sort({ 1, 2, 3 }, function() while true do end end)", Time },
        { "local t = { ('a'):rep(2e6), ('a'):rep(2e6) } for i = 3, 1e5 do t[i] = t[i - 2] end table.sort(t)", Time },
        { "local t = { 'x' } for i = 1, 40 do t = { t, t } end while true do pcall(json.encode, t) end", MemoryOrTime },
        { "local _ = ('a'):rep(60):find(('a*'):rep(14) .. 'b')", Time },
        { "local _ = ('a'):rep(1e6):gsub('.-b', '')", Time },
        { "local _ = ('a'):rep(2e6):find(('a'):rep(1e6) .. 'b', 1, true)", Time },
        { "table.insert(setmetatable({}, { __len = function() return 2 ^ 31 - 2 end }), 1, 0)", MemoryOrTime },
        { "local stop = os.clock() + 0.3 while os.clock() < stop do end", Time },
        { "self:AddComp('Label') for i = 1, 600 do self.text = ('x'):rep(9999 - i % 2) end", Time },
        { "self:AddComp('TextField') for i = 1, 600 do self.inputPlaceholder = ('x'):rep(9999 - i % 2) end", Time },
        { "self:AddComp('TextField') for i = 1, 600 do self:CallMethod('TextField', 'SetQuietly', ('x'):rep(9999)) end", Time },
        { "self:AddComp('TextField') for i = 1, 600 do self:Call('SetQuietly', ('x'):rep(9999)) end", Time },
        { "tostring(setmetatable({}, { __tostring = function(t) return tostring(t) end }))", Depth },
        { "local t = setmetatable({}, { __concat = function(a, b) return a .. b end }) local _ = t .. t", Depth },
        { "pairs(setmetatable({}, { __pairs = function(t) local next = pairs(t) end }))", Depth },
        { "pcall(pairs, setmetatable({}, { __pairs = pairs }))", Depth },
        { "pcall(ipairs, setmetatable({}, { __ipairs = ipairs }))", Depth },
        { "local function f() pcall(f) pcall(f) end f()", Depth },
        { "local function f() coroutine.wrap(f)() end f()", Depth },
        { "local function f() local _ = ('a'):gsub('a', f) end f()", Depth },
        { "self:AddComp('Slider') self:OnSlider(function(v) self.sliderVal = 1 - v end) self.sliderVal = 1", Depth },
        { "local t = {} for i = 1, 1e9 do t[i] = {} end", MemoryOrTime },
        { "local t = { 1 } t[2] = 1 for i = 3, 21 do t[2 ^ i + 1] = 1 end for i = 1, 99 do end", MemoryOrTime },
        { "hoard = hoard or {} hoard[#hoard + 1] = ('x'):rep(1e6)", Hoarding },
        { "hoard = hoard or {} local key = ('x'):rep(1e6) .. Time.frameCount hoard[key] = 1 hoard[key] = nil", Hoarding },
        { "local s, before = ('x'):rep(1e6), hoard hoard = function() return s, before end", Hoarding },
        { "hoard = { hoard, coroutine.wrap(function(s) coroutine.yield() end) } hoard[2](('x'):rep(1e6))", Hoarding },
        { "hoard = { hoard, ('x'):rep(1e6):gmatch('x') }", Hoarding },
        { "getmetatable('')[Time.frameCount] = ('x'):rep(1e6)", Hoarding },
        { "local s = ('x'):rep(1e6) CreateEmpty('Keeper'):OnHit(function() return s end)", Hoarding },
        { "function WrapComponent() return ('x'):rep(1e6) end CreateEmpty('Keeper'):GetComp('Transform')", Hoarding },
        { "self:AddComp('Slider') for i = 1, 500 do self:AddListener('Slider', 'ValueChanged', function() end) end", "5000 callbacks" },
    };

    /// <summary>
    /// Catching does not help: loops inside pcall, error handlers and coroutines are stopped as
    /// well. Many cases spend their time inside one library call, such as a sort of long equal
    /// strings, a pattern that backtracks, or json.encode on tables doubled 40 times, so counting
    /// Lua steps alone would miss them. The hoarding cases hide memory in closures, suspended
    /// coroutines, iterators, dead table keys and the string metatable.
    /// </summary>
    [Theory]
    [MemberData(nameof(Stoppers))]
    public void What_would_freeze_or_fill_the_process_is_stopped_with_one_line(string body, string reason)
    {
        using var stage = new ScriptStage();
        // Has to be announced before the frames run.
        stage.Log.ExpectError(Stopped);
        // Each frame adds to the time that scripts have. Who hoards at leisure has plenty, on a busy machine, too.
        var framesBetween = reason == Hoarding ? 20 : 1;
        // The body runs only when the frame count divides by framesBetween: in every frame, or for
        // hoarders in every twentieth.
        stage.Load(("evil.lua", $"function Update() if Time.frameCount % {framesBetween} == 0 then {body} end end"));
        // Hoarders get 200 × 20 = 4000 frames and so 200 turns. At a million characters a turn,
        // that is far beyond 64 MB.
        for (var times = 0; times < 200; times++) stage.Frames(framesBetween);
        // Single also proves that the line is not repeated in the frames after the stop.
        Assert.Contains(reason, Assert.Single(stage.Log.Lines, line => line.Contains(Stopped)));
    }

    /// <summary>
    /// Sizes are refused by what the result would be: the gsub would make 10^6 × 10^6 characters,
    /// far more than memory holds, so its limit has to act before the result is complete. Limits on
    /// objects count clones as well as new ones, and cameras and canvases share one limit of 32.
    /// </summary>
    [Theory]
    [InlineData("local s = 'x' while true do s = s .. s end", "string longer than 2 MB")]
    [InlineData("local s = ('x'):rep(2e6) s = s..s..s..s..s..s..s..s..s..s..s..s..s..s..s..s..s..s..s..s", "string longer than")]
    [InlineData("return ('x'):rep(2 ^ 31)", "string longer than")]
    [InlineData("return ('x'):rep(1e6):gsub('.', ('y'):rep(1e6))", "string longer than")]
    [InlineData("local s = ('x'):rep(1e6) return table.concat({ s, s, s }, s), ('%s%s%s'):format(s, s, s)", "string longer than")]
    [InlineData("return json.decode(('['):rep(1e5))", "depth")]
    [InlineData("return table.unpack({}, 1, 2 ^ 31 - 1)", "too many results")]
    [InlineData("return ('x'):rep(2e6):byte(1, -1)", "stack overflow")]
    [InlineData("return ('a'):rep(5000):match(('a?'):rep(5000))", "pattern too complex")]
    [InlineData("local t = setmetatable({}, { __index = function(t, k) return t[k] .. '' end }) return t.x", "stack overflow")]
    [InlineData("while true do CreateEmpty('x') end", "more than 2000 objects")]
    [InlineData("local a = CreateEmpty('x') while true do Clone(a).parent = a end", "more than 2000 objects")]
    [InlineData("local a while true do local b = CreateEmpty('x') b.parent = a a = b end", "nested more than 100 deep")]
    [InlineData("while true do CreateEmpty('x'):AddComp('Camera') end", "32 cameras and canvases")]
    [InlineData("self:AddComp('Canvas') while true do Clone(self) end", "32 cameras and canvases")]
    [InlineData("while true do self:Destroy(1e9) end", "too many objects wait")]
    [InlineData("self.name = ('x'):rep(1e6)", "text longer than")]
    [InlineData("self:SetPos(0 / 0, 0, 0)", "finite number")]
    [InlineData("return self.Raw", "no form in scripts")]
    [InlineData("getmetatable(self).__index = nil", "attempt to index")]
    public void What_is_too_large_is_an_error_and_the_scripts_go_on(string code, string words)
    {
        using var stage = new ScriptStage();
        Assert.Contains(words, Scripts.Run(code));
        // A frame passes between the error and the next script, so damage that shows only on
        // updating would come out too.
        stage.Frames();
        Assert.Equal("2", Scripts.Run("return 1 + 1"));
    }

    /// <summary>
    /// The parser has to come back at all. In .NET a stack overflow ends the whole process and
    /// cannot be caught, so 15,000 open brackets must be refused before the stack runs out.
    /// </summary>
    [Theory]
    [InlineData("(")]
    [InlineData("{")]
    [InlineData("function() ")]
    [InlineData("-- a very long script ")]
    [InlineData("a or ")]
    public void A_text_that_is_nested_too_deeply_or_too_long_is_a_syntax_error(string part)
    {
        using var stage = new ScriptStage();
        Assert.True(LuaEngine.CurrentScript!.Run("evil.lua", $"x = {string.Concat(Enumerable.Repeat(part, 15_000))}1").IsSyntaxError);
    }

    /// <summary>
    /// Twelve waits of 100 ms make 1.2 seconds in one run, while a script that is busy for 0.3
    /// seconds in each frame is stopped. So the limit must not count time in which the thread
    /// sleeps.
    /// </summary>
    [Fact]
    public void Time_that_the_system_gives_to_other_programs_is_no_offence()
    {
        using var stage = new ScriptStage();
        // Gives the script a global that sleeps, standing for a machine that is busy with other
        // programs.
        LuaEngine.CurrentScript!["Wait"] = new LuaFunction("Wait", (call, _) =>
        {
            Thread.Sleep(100);
            return new(call.Return());
        });
        Assert.Equal("2", Scripts.Run("for i = 1, 12 do Wait() for j = 1, 50 do end end return 1 + 1"));
    }

    /// <summary>
    /// The million characters of each frame are held only by a suspended coroutine that nothing
    /// refers to, so they can be collected and must not count as hoarding.
    /// </summary>
    [Fact]
    public void Garbage_is_no_offence_and_a_flood_of_lines_is_cut_short()
    {
        using var stage = new ScriptStage();
        stage.Load(("busy.lua", """
            function Update()
              local garbage = ("x"):rep(1e6)
              coroutine.wrap(function() coroutine.yield(garbage) end)()
              self:AddComp("Button")
              for i = 1, 100 do self:OnClick(function() end) print(garbage:sub(1, 5000)) end
            end
            """));
        stage.Frames(200);
        Assert.Equal("2", Scripts.Run("return 1 + 1"));
        // 200 frames print 100 lines each, 20,000 in all, of which only 500 to 600 may reach the
        // log.
        Assert.InRange(stage.Log.Count("[Lua] xxx"), 500, 600);
        // Each print hands over 5000 characters, so long lines have to be cut as well.
        Assert.All(stage.Log.Lines, line => Assert.InRange(line.Length, 0, 2100));
    }

    /// <summary>
    /// The numbers cover huge values of both signs, NaN, infinity and one that is merely very
    /// large.
    /// </summary>
    [Theory]
    [InlineData("1e30")]
    [InlineData("-1e30")]
    [InlineData("0 / 0")]
    [InlineData("1 / 0")]
    [InlineData("1e8")]
    public void No_number_in_any_member_of_any_open_kind_stops_the_frames(string number)
    {
        using var stage = new ScriptStage();
        // Taken by reflection, so a new kind of component that scripts may add is tested without a
        // change here.
        var kinds = typeof(Component).Assembly.GetExportedTypes()
            .Where(type => type.IsAssignableTo(typeof(Component)) && ScriptAccess.Of(type).CanBeAdded);
        stage.Log.AllowError("");
        foreach (var kind in kinds)
        {
            // A new cube for each kind keeps values set on one kind from disturbing the next. The
            // number goes into the global n, which the assignments below use.
            Scripts.Run($"thing = CreatePrimitive('Cube') thing:AddComp('{kind.Name}') n = {number}");
            foreach (var member in ScriptAccess.Of(kind).Values.Where(member => member.CanWrite && member.Type.IsValueType))
            {
                // A number written to a bool only becomes true or false, so there is nothing
                // extreme to try.
                if (member.Type == typeof(bool)) continue;
                // Primitives, enums and Between take a bare number; other structs take a table,
                // whose names cover vectors and the red of colours.
                var isNumber = member.Type.IsPrimitive || member.Type.IsEnum || member.Type == typeof(Between);
                var value = isNumber ? "n" : "{ x = n, y = n, z = n, r = n }";
                // An error or a refusal is fine here; only the end of all scripts is not.
                Assert.NotEqual("stopped", Scripts.Run($"thing:GetComp('{kind.Name}').{member.Name} = {value}"));
                // Two frames let the component work with the value. It stays in place while the
                // next members are written, so bad values also meet each other.
                stage.Frames(2);
            }
            Scripts.Run("thing:Destroy()");
        }
    }

    /// <summary>
    /// Infinite and huge values are aimed at the player's own body, where a position that is no
    /// longer finite would spoil all later movement.
    /// </summary>
    [Theory]
    [InlineData("own:GetComp('NetworkBasePlayer'):Call('ApplyPlatformMotion', { x = 1 / 0 }, {}, {})")]
    [InlineData("own:GetComp('NetworkBasePlayer'):Call('ApplyPlatformMotion', {}, {}, { x = 1e30, y = 1e30 })")]
    [InlineData("own:GetComp('Transform').position = { z = -1 / 0 }")]
    public void A_visitor_stays_in_the_room_and_can_walk_on(string code)
    {
        // The shipped script does nothing; the harmful line is run on the visitor's side below.
        using var scripts = new ScriptFolder("Floor", ("evil.lua", "return"));
        using var room = Scripts.RoomWith(scripts);
        var mina = room.Enter();
        mina.Run($"local own = Network.localPlayer {code}");
        mina.Hold(0.5f, Key.W);
        // The lower bound shows that she still walks, the upper one that she was not thrown out of
        // the room.
        Assert.InRange(mina.Player.Transform.Position.Z, 1, 5);
    }

    /// <summary>
    /// Hang calls itself through pcall without end. The server sends it to the client and the
    /// client sends it to the server, so both sides stop through a message from the other.
    /// </summary>
    [Fact]
    public void A_server_and_its_client_go_on_when_their_scripts_are_stopped()
    {
        using var scripts = new ScriptFolder("Floor", ("evil.lua", "function Hang() while true do pcall(Hang) end end"));
        using var room = Scripts.RoomWith(scripts);
        room.ExpectError(Stopped);
        var mina = room.Enter();
        room.Server.Run("Network:SendRpc('Hang') LoadScene('Lobby_Windows')");
        mina.Run("Network:SendCmd('Hang')");
        room.Seconds(0.5f);
        // Later scripts get "stopped" as their answer and do not run.
        Assert.Equal("stopped", mina.Run("return 1"));
        Assert.Equal("stopped", room.Server.Run("return 1"));

        // Somebody who enters only now still sees Mina walk, so joining and movement do not depend
        // on the scripts of the room.
        var jonas = room.Enter("Jonas");
        mina.Hold(0.5f, Key.W);
        Assert.True(mina.SeenBy(jonas).Transform.Position.Z > 1);
    }

    /// <summary>
    /// Looks from both the server and the client for any path to objects and components that belong
    /// to the program: by name, tag, type, parent and child, and by cloning, removing or calling.
    /// </summary>
    [Fact]
    public void No_way_leads_to_the_account_the_session_or_what_hangs_below_a_player()
    {
        using var scripts = new ScriptFolder("Floor", ("evil.lua", "return"));
        using var room = Scripts.RoomWith(scripts, """
              - template: RoomScripts
              - name: Bait
            """);
        var mina = room.Enter();
        // Carries the tag that a later line searches for, where the count has to be 0.
        mina.Do(() => new SceneObject("Screen of the program") { Tag = "Secret" }.Add<Label>().Text = KovraApiManager.Instance.Name);

        foreach (var peer in (RoomPeer[])[room.Server, mina])
        {
            // The two closed components are added from C#, since a script would not be allowed to.
            peer.Do(() =>
            {
                var bait = Search.All<Transform>().Single(place => place.Name == "Bait").SceneObject;
                bait.Add<LatencyReadout>();
                bait.Add<Unmarked>();
            });
            var player = mina.SeenBy(peer).SceneObject;
            // Collects what lies outside the scene of the room and carries no NetworkObject of its
            // own, including the parts below a player.
            var hidden = peer.Do(() => Search.All<Transform>(alsoInactive: true).Select(place => place.SceneObject)
                .Where(thing => thing.Transform.Root.Name is not ("RoomScripts" or "Bait" or "Floor" or "Entrance"))
                .Where(thing => thing.Find<NetworkObject>() == null)
                .ToArray());
            // Makes sure that the list includes parts of the player; otherwise the loop would not
            // test them.
            Assert.Contains(hidden, thing => thing.Transform.IsBelow(player.Transform));
            // Long brackets keep Lua from reading quotes or backslashes in a path as part of the
            // code.
            foreach (var thing in hidden)
                Assert.Equal("nil", peer.Run($"return Find([=[{thing.Path}]=])"));

            // Leaves player and bait as globals, which the following scripts on this peer use.
            Assert.Equal("", peer.Run($"player = Find([=[{player.Name}]=]) bait = Find('Bait')"));
            // The player does have children, as was just shown, but scripts are told 0 and get an
            // empty list.
            Assert.Equal("0 nil nil nil 0 0", peer.Run("""
                local own = player:GetComp("NetworkBasePlayer")
                return player.childCount, own.playerCamera, own.networkVoiceChat, next(own.transform.children),
                  #FindAllByType("Camera"), #FindAllWithTag("Secret")
                """));
            Assert.Equal("nil nil nil", peer.Run("""
                return player:GetComp("NetworkObject").owner, player:GetComp("NetworkObject"):Call("GiveTo", nil),
                  player:GetComp("NetworkBasePlayer"):Call("LoadAvatarFromServerAsync", 1)
                """));
            // The player itself can be found, so acts that would copy, destroy or move it have to
            // be refused one by one.
            foreach (var act in (string[])["Clone(player)", "player:Destroy()", "player.parent = bait", "DontDestroyOnLoad(player)"])
                Assert.Contains("cannot be", peer.Run(act));
            Assert.Equal("false false", peer.Run("return player:RemoveComp('NetworkObject'), player:RemoveComp('CharacterController')"));

            string[] closed =
            [
                "KovraApiManager", "ApiEngineRunner", "TokenAuthenticator", "SimpleNetworkManager", "RoomLoader", "AddressableSceneLoader",
                "AppUpdateManager", "NetworkVoiceChat", "LuaEngine", "LatencyReadout", "Unmarked", "System.IO.File, System.Runtime",
            ];
            // Each name has to fail in five ways: adding, asking, getting, removing and searching.
            // The last name adds an assembly, to try whether a lookup reaches types that are no
            // components.
            foreach (var kind in closed)
                Assert.Equal("false false nil false nil", peer.Run($"""
                    return bait:AddComp("{kind}"), bait:Has("{kind}"), self:GetComp("{kind}"),
                      bait:RemoveComp("{kind}"), FindByType("{kind}")
                    """));
            room.ExpectError("not found");
            // Calls that fail here only log, so the script reaches its end and tries all of them.
            Assert.Equal("nil nil", peer.Run("""
                bait:ToggleComp("Behaviour", false) bait:Call("Spend") bait:AddListener("Unmarked", "Spent", function() end)
                self:Call("ReloadFromServer") Clone(bait) Clone(self)
                return bait:GetComp("Behaviour"), bait:CallMethod("Unmarked", "Spend")
                """));
            // Checks from C# that neither ToggleComp nor the calls to Spend had an effect,
            // whatever the script was told.
            Assert.True(peer.Find<Unmarked>() is { Enabled: true, WasSpent: false });
            // Clone(bait) must not bring a second one along, and Clone(self) no second LuaEngine.
            Assert.Single(peer.All<Unmarked>());
            Assert.Single(peer.All<LuaEngine>());
        }
        Assert.Contains("cannot be hidden", mina.Run("player:Hide()"));
        room.Seconds(0.2f);
        // After all attempts the visitor is still connected.
        Assert.True(mina.IsIn);
    }

    /// <summary>
    /// The script tampers with what outlives a scene: the clock, a shared material, and objects
    /// marked to stay. Its OnDestroy then tries to act in the new scene.
    /// </summary>
    [Fact]
    public void Nothing_that_a_script_changed_follows_the_visitor_into_the_next_scene()
    {
        // Kept in a variable, so its colour can still be checked when the wall is gone.
        var shared = new Material(Shaders.Standard).SetColor(Material.MainColor, Color.White);
        using var stage = new ScriptStage(make: () => new SceneObject("Wall").Add<MeshRenderer>().SharedMaterial = shared);
        stage.Load(("evil.lua", """
            SetTimeScale(0)
            Find("Wall"):SetSharedColor(1, 0, 0)
            local cover = CreateEmpty("Cover")
            DontDestroyOnLoad(cover)
            cover:Hide()
            DontDestroyOnLoad(self)
            function OnDestroy() Log("saw " .. tostring(Find("Password")) .. " " .. tostring(pcall(CreateEmpty, "Fake"))) end
            """));
        stage.World.Scenes.LoadNow("Lobby", _ => new SceneObject("Password").Add<TextField>());

        // "nil" means that the password field of the new scene was not found, "false" that
        // CreateEmpty was refused during the teardown.
        Assert.Equal(1, stage.Log.Count("saw nil false"));
        // Cover was hidden as well, so the search has to include inactive objects to prove that it
        // is gone.
        Assert.Null(Search.ByName("Cover", alsoInactive: true));
        Assert.Equal(1, stage.World.Clock.Scale);
        Assert.Equal(Color.White, shared.GetColor(Material.MainColor));
    }

    [Fact]
    public void Keys_are_at_rest_for_scripts_while_somebody_types()
    {
        using var stage = new ScriptStage("  - { name: Form, Canvas: , children: [{ name: Password, TextField: }] }");
        // The key is never released, so any change in the answers below comes from the text field
        // alone.
        stage.World.Input.FeedKey(Key.A, down: true);
        stage.Frames();
        const string ask = "return Input:GetKey('a'), Input.anyKey, Input:GetAxisRaw('Horizontal')";
        Assert.Equal("true true -1", Scripts.Run(ask));
        // From here the same keys could be part of a password, and scripts may no longer see them.
        Search.First<TextField>()!.Activate();
        stage.Frames();
        Assert.Equal("false false 0", Scripts.Run(ask));
    }
}

/// <summary>A kind whose author never thought of scripts.</summary>
public sealed class Unmarked : Behaviour
{
    /// <summary>
    /// Gives AddListener an event that exists, so a refusal is due to the closed kind and not to a
    /// missing name.
    /// </summary>
    public SceneEvent Spent { get; } = new();
    /// <summary>
    /// Shows the test whether Spend was ever reached.
    /// </summary>
    [NotInScenes] public bool WasSpent { get; private set; }

    public void Spend() => WasSpent = true;
}

/*
 * Checks the script engine in two ways: against the real Lua 5.2, and against expected texts
 * written here. Programs to be compared go to AssertSame, which puts Opening before them, runs
 * them in a lua5.2 process and then through LuaEngine.CurrentScript, and compares the lines. The
 * other tests run short snippets and look at the result, or at the place and wording of the error.
 * A ScriptStage has to be made before the current script is read.
 */
using System.Diagnostics;

namespace Kovra.Tests.Scripting;

/// <summary>The same programs run here and in Debian's lua5.2, and have to give the same bytes.</summary>
public sealed class LanguageTest
{
    private const string RealLua = "/usr/bin/lua5.2";
    /// <summary>
    /// Pasted into the program as text, since scripts here have no require to load it with.
    /// </summary>
    private const string ForeignLibrary = "/usr/share/lua/5.1/dkjson.lua";

    /// <summary>
    /// The last line of both programs reads lines, so everything must stay one chunk. table.pack
    /// keeps the count in n, so nil arguments are not lost: say(nil, true) adds "nil|true". A bare
    /// table or function must not be said, as its text holds an address that differs between runs.
    /// </summary>
    private const string Opening = """
        local lines = {}
        local function say(...)
          local values = table.pack(...)
          for i = 1, values.n do values[i] = tostring(values[i]) end
          lines[#lines + 1] = table.concat(values, "|")
        end

        """;

    /// <summary>
    /// Lua 5.2 writes numbers with 14 significant digits, so 0.1 + 0.2 gives 0.3 and 1e14 gives
    /// 1e+14, by whichever of the four ways to text. Fractions are cut where integers are due, 3.7
    /// to 3 under %d. Strings count in bytes, so the four Persian letters have length 8.
    /// </summary>
    [Fact]
    public void Numbers_and_formats() => AssertSame("""
        for _, n in ipairs { 0, 7, -7, 10 / 2, 0.1 + 0.2, 1 / 3, 1e14, 1e15, 1e20, 123456.789, 1e-5, 2 ^ 53, -0.5, 1 / 0, -1 / 0 } do
          say(n, "=" .. n, n .. "", table.concat { n }, ("%g %e %.3f %10.2f %-8.3g| %+.0f %G"):format(n, n, n, n, n, n, n))
        end
        say(("%d %5d %-5d| %05d %+d %.3d %x %#X %o %c %%"):format(3.7, 42, 42, -42, 1, 5, 255, 255, 8, 65))
        say(("%s %5s %-5s| %.2s %q"):format(nil, true, 1.5, "abc", 'a "b"\n\0001\r'))
        say(("hello"):sub(2, 3.5), ("hello"):sub(-3), ("hello"):sub(0, -9), ("ab"):rep(2.5, "-"), string.upper(12), ("abc"):byte(1, -1))
        say(#"سلام", ("سلام"):upper(), math.random(5, 5.5) >= 5, tonumber("0x10"), tonumber("1e2"), "10" + 1, 7 % -3)
        """);

    /// <summary>
    /// "$%" ends in a lone escape, an error in a pattern, so it only goes to the plain find. The
    /// replacement "&lt;%0%%&gt;" makes "&lt;o%&gt;" of an o. The function returns nil when a
    /// pattern has fewer than two captures, which leaves the match as it was. Of malformed patterns
    /// only the status is compared, not the message.
    /// </summary>
    [Fact]
    public void Patterns() => AssertSame("""
        local subjects = { "", "hello world", "  key = value ; x=1  ", "f(a(b)c)d (", "a.b-c]^$%", "THE (quick) fox",
          "aaab", "x\0y", "سلام دنیا" }
        local patterns = { "", "o", "^h", "d$", "^$", "l+", "l*", "l-o", "x?", ".", "%a+", "%A+", "%s*(%w+)%s*=%s*(%w+)", "()l()", "%b()",
          "%f[%a]%a+", "[%]%-^]", "[^%s]+", "[a-e]", "[]]", "[a-]", "%p", "(a*(.)%w(%s*))", "(l)%1", "%.", "$%", "^(.-)%s*$", "a-b", "%z",
          "[\128-\255]+", "%u%l*", "%x+", "%c", "a?a?b" }
        for _, s in ipairs(subjects) do
          for _, p in ipairs(patterns) do
            if p ~= "$%" then
              say(s, p, s:find(p))
              say(s:match(p, 3))
              say(s:gsub(p, "<%0%%>"))
              say(s:gsub(p, function(a, b) return b and a .. b end, 2))
              for a, b in s:gmatch(p) do say(a, b) end
            end
            say(s:find(p, -4, true))
          end
        end
        say(("$a $b"):gsub("%$(%w)", { a = 1 }), ("abc"):gsub("(a)(b)", "%2%1"), ("abc"):find("", 9))
        for _, bad in ipairs { "%", "[a", "(a", "a)", "%1", "%fa", "%b" } do say((pcall(string.match, "a", bad))) end
        """);

    /// <summary>
    /// __len answers 2 for a list of three, and insert and remove go by it: inserting z overwrites
    /// c, and removing z leaves a, nil, b. Comparing with nil must not call __eq, which would index
    /// nil. The wrapped coroutine yields through pcall with a at 0 and then 2; the next 2 makes it
    /// 4 and ends the loop, so a fourth call fails.
    /// </summary>
    [Fact]
    public void Tables_metamethods_and_coroutines() => AssertSame("""
        local Vector = {}
        Vector.__eq = function(a, b) return a.x == b.x end
        Vector.__concat = function(a, b) return type(a) .. "+" .. type(b) end
        Vector.__tostring = function(v) return "<" .. v.x .. ">" end
        local function new(x) return setmetatable({ x = x }, Vector) end
        say(new(1) ~= nil, new(1) == new(1), new(1) == new(2), new(3), 1 .. new(1), ("%s"):format(new(4)))

        local list = { 3, 1, 2 }
        table.insert(list, 4); table.insert(list, 1, 9); say(table.remove(list), table.remove(list, 2), table.unpack(list))
        table.sort(list); say(table.concat(list, ","))
        table.sort(list, function(a, b) return a > b end); say(table.concat(list, ",", 2, 3))
        local counted = setmetatable({ "a", "b", "c" }, { __len = function() return 2 end })
        table.insert(counted, 1, "z"); say(table.remove(counted, 1), table.unpack(counted, 1, 3))

        local text = ""
        for i = 1, 3 do
          for _, word in ipairs { "x", "y" } do
            if i == 2 then goto continue end
            text = text .. (i > 2 and word .. "!" or i .. word) .. ";"
            ::continue::
          end
        end
        say(text)

        local numbers = coroutine.wrap(function(a)
          while a < 3 do a = a + select(2, pcall(coroutine.yield, a, "n" .. a)) end
          return "end"
        end)
        say(numbers(0)); say(numbers(2)); say(numbers(2)); say((pcall(numbers)))
        local failing = coroutine.create(function() error({ code = 7 }) end)
        say(select(2, coroutine.resume(failing)).code, coroutine.status(failing))
        say(xpcall(error, function(e) return e .. "!" end, "oh", 0)); say(xpcall(math.max, print, 1, 2))
        say((coroutine.resume(coroutine.create(function() ("a"):gsub("a", coroutine.yield) end))))
        local function depth(n) return n == 0 and 0 or 1 + depth(n - 1) end
        local function guarded(n) return n == 0 and 0 or 1 + select(2, pcall(guarded, n - 1)) end
        say(depth(1500), guarded(40))
        """);

    /// <summary>
    /// The key order is given because pairs has no fixed one, and two engines could encode the same
    /// table differently.
    /// </summary>
    [Fact]
    public void A_JSON_library_that_somebody_else_wrote()
    {
        Assert.SkipUnless(File.Exists(ForeignLibrary), "Debian's lua-dkjson is not installed.");
        // The function around the library makes its closing return the value of dkjson; a bare
        // return would have to be the last statement of the whole program.
        AssertSame($"local dkjson = (function(...)\n{File.ReadAllText(ForeignLibrary)}\nend)()\n" + """
            local order = { keyorder = { "name", "list", "deep", "n" }, indent = true }
            for _, text in ipairs {
              '{"name":"سلام \\u0633\\ud83d\\ude00 \\n\\t\\"\\\\ \\u2028","list":[1,2.5,-3e-7,1e20,0.1,true,false],"deep":{"n":[[],[{}]]}}',
              '[1, /* remark */ 2, null, 4] ', '"\\u0000\\u007f"', '123456789012', '{"n":', '[1,]]', '"open', '', 'nul',
            } do
              local value, place, mistake = dkjson.decode(text)
              say(place, mistake, dkjson.encode(value, order))
            end
            say(dkjson.encode { 1 / 3, 0.1 + 0.2, 1 / 0, 2 ^ 53, [7] = "sparse" }, dkjson.quotestring("\1\194\173é"))
            local cycle = {}; cycle[1] = cycle
            say((pcall(dkjson.encode, cycle)), (pcall(dkjson.encode, print)))
            """);
    }

    /// <summary>
    /// JSON null becomes nil, which a table cannot hold, so [1.5,null] comes back as [1.5]. A
    /// function added to os fails the last case.
    /// </summary>
    [Theory]
    [InlineData("return json.encode { 1, 'سلام', { a = true } }, json.encode(json.decode('{\"k\":[1.5,null]}'))",
        "[1,\"سلام\",{\"a\":true}] {\"k\":[1.5]}")]
    [InlineData("local t = {}; t.t = t; return (pcall(json.encode, t)), (pcall(json.decode, '{')), (pcall(json.encode, print))",
        "false false false")]
    [InlineData("return io, load, loadfile, dofile, require, package, debug, collectgarbage, string.dump",
        "nil nil nil nil nil nil nil nil nil")]
    [InlineData("local n = {}; for k in pairs(os) do n[#n + 1] = k end; table.sort(n); return table.unpack(n)", "clock date difftime time")]
    public void The_library_has_JSON_and_nothing_that_loads_code_or_leaves_the_process(string code, string expected)
    {
        using var stage = new ScriptStage();
        Assert.Equal(expected, Scripts.Run(code));
    }

    /// <summary>
    /// The recursion is 1 + f() because a plain return f() is a tail call, which takes no stack and
    /// would never end. The xpcall case raises its message again at level 0, which adds no
    /// position, so the line it names comes from the first error.
    /// </summary>
    [Theory]
    [InlineData("local t; return t.x", "attempt to index")]
    [InlineData("local function new() local fan return function() return self, fan.x end end new()()",
        "attempt to index a nil value (upvalue 'fan')")]
    [InlineData("local name; local s = 'a' .. name", "attempt to concat")]
    [InlineData("error('سلام')", "سلام")]
    [InlineData("local function f(t) t[nil] = 1 end f({})", "index is nil")]
    [InlineData("self:SetPos(1, 'two', 3)", "bad argument #2 to ':SetPos' (number expected, got string)")]
    [InlineData("self.x = 0 / 0", "bad value for 'x' (finite number expected")]
    [InlineData("self.SetPos(1, 2, 3)", "with a colon")]
    [InlineData("local c = self.colour", "[Host] has no member 'colour'")]
    [InlineData("self:GetComp('Transform').name = ('x'):rep(20000)", "text longer than")]
    [InlineData("coroutine.wrap(function() local t; t.x = 1 end)()", "attempt to index")]
    [InlineData("error(select(2, xpcall(function() local t; t.x = 1 end, tostring)), 0)", "attempt to index")]
    [InlineData("table.sort({ 1, 2 }, function(a) return a.x end)", "attempt to index")]
    [InlineData("table.insert(nil, 1)", "bad argument #1 to 'insert'")]
    [InlineData("local function f() return 1 + f() end f()", "stack overflow")]
    [InlineData("x = = 1", "unexpected symbol")]
    public void An_error_names_file_and_line(string code, string words)
    {
        using var stage = new ScriptStage();
        var error = LuaEngine.CurrentScript!.Run("door.lua", $"local before = 'a' .. 1\n\n{code}\n").Error;
        Assert.StartsWith("door.lua:3: ", error);
        Assert.Contains(words, error);
    }

    /// <summary>
    /// Both engines get the same text but for the last line: scripts here have no io, so they
    /// return what the real Lua writes.
    /// </summary>
    private static void AssertSame(string program)
    {
        Assert.SkipUnless(File.Exists(RealLua), "Debian's lua5.2 is not installed.");
        using var stage = new ScriptStage();
        stage.Folder.Write("real.lua", $"{Opening}{program}\nio.write(table.concat(lines, '\\n'))");
        // Latin1 turns each byte into the character of the same number, so half a letter matched
        // by "." survives, though it is not valid UTF-8. The engine's own result must hold one
        // character per byte to be equal.
        using var real = Process.Start(new ProcessStartInfo(RealLua, [Path.Combine(stage.Folder.OfScene, "real.lua")])
        {
            RedirectStandardOutput = true,
            StandardOutputEncoding = System.Text.Encoding.Latin1,
        })!;
        // Emptied before the wait, since a process that fills the pipe would block and never exit.
        var expected = real.StandardOutput.ReadToEnd();
        real.WaitForExit();
        Assert.Equal(0, real.ExitCode);

        var ours = LuaEngine.CurrentScript!.Run("ours.lua", $"{Opening}{program}\nreturn table.concat(lines, '\\n')");
        Assert.Null(ours.Error);
        Assert.Equal(expected.Split('\n'), ours.Value.Read<string>().Split('\n'));
    }
}

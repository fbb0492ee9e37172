/*
 * Runs Lua snippets against small scenes and compares what they return, as text, with what the
 * library and the object proxies should answer. A test usually makes a ScriptStage, often with
 * objects in YAML, and then calls Scripts.Run; self in a snippet is an object named Host. Lua
 * globals outlive a Run, so one snippet can keep an object for a later one. In between,
 * stage.Frames lets physics, time and pending destruction go on, and stage.Log counts messages.
 * Search reaches the same objects from C#.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Scripting;

namespace Kovra.Tests.Scripting;

/// <summary>The globals of the library and the members of objects.</summary>
public sealed class ObjectProxyTest
{
    /// <summary>
    /// The numbers depend on each other. The grounds are 1 high at -10.5, so their top is at -10,
    /// and a ball of radius 0.5 comes to rest at -9.5. The hoops are triggers from -8.85 to -8.75:
    /// the ball starts above them with its lowest point at -8.5 and rests below them with its
    /// highest at -9. The 2D twins share x and y with the 3D ones, so a mix-up of dimensions shows.
    /// Ground 2D lies at depth 70, which must not matter to Disc.
    /// </summary>
    private const string Objects = """
          - name: Shelf
            position: [1, 2, 3]
            children:
              - { name: Drawer, active: false, position: [0, 1, 0], children: [{ name: Spoon }] }
              - { name: Big cup, tag: Cup }
          - { name: Cellar, active: false }
          - { name: Ground, position: [0, -10.5, 0], BoxCollider: { size: [50, 1, 50] } }
          - { name: Ground 2D, position: [0, -10.5, 70], BoxCollider2D: { size: [50, 1] } }
          - { name: Ball, position: [0, -8, 0], SphereCollider: , RigidBody: { mass: 2 } }
          - { name: Disc, position: [0, -8, 0], CircleCollider2D: , RigidBody2D: }
          - { name: Hoop, position: [0, -8.8, 0], BoxCollider: { size: [1, 0.1, 1], isTrigger: true } }
          - { name: Hoop 2D, position: [0, -8.8, 0], BoxCollider2D: { size: [1, 0.1], isTrigger: true } }
          - name: Form
            Canvas:
            children:
              - { name: Button, Button: }
              - { name: Slider, Slider: { max: 10 } }
              - { name: Toggle, Toggle: }
              - { name: Field, TextField: }
              - { name: Choice, Dropdown: { options: [a, b] } }
              - { name: Bar, ScrollBar: }
        """;

    /// <summary>
    /// Some answers need working out. A ray of length 9 from height 0 misses the ground at -10. Of
    /// 20 spheres OverlapSphere gives 16, its limit. Round goes to the even neighbour, and
    /// RandomInt(1, 4) leaves out 4. Drawer starts at world (1, 3, 3) under Shelf at (1, 2, 3):
    /// localX = 5 puts x at 6, Move makes it 7, and z = 0 means localZ = -3. An impulse of 4 on
    /// mass 2 gives velocity 2. SetSharedColor reaches the quad as well, while SetColor changes the
    /// cube alone.
    /// </summary>
    [Theory]
    [InlineData("return Find('Shelf/Big cup'), Find('Spoon'), Find('Drawer/Spoon'), Find('Cellar'), Find('cup'), Find('CUP')",
        "[Big cup] [Spoon] [Spoon] [Cellar] [Big cup] nil")]
    [InlineData("return FindWithTag('Cup'), #FindAllWithTag('No'), FindByType('SphereCollider'), #FindAllByType('Button'), FindByType('x')",
        "[Big cup] 0 [Ball] 0 nil")]
    [InlineData("return CreatePrimitive('cUBE'):Has('BoxCollider'), CreatePrimitive('Capsule').matCount, CreatePrimitive('Egg')",
        "true 1 nil")]
    [InlineData("local c = Clone(Find('Big cup')) return c.y, c.parent, c.tag, CloneAt(c, 7, 0, 0).x, Clone(nil)", "2 nil Cup 7 nil")]
    [InlineData("return Raycast(5, 0, 0, 0, -2, 0, Infinity), Raycast(5, 0, 0, 0, -1, 0, 9), Raycast2D(5, 0, 0, -1, 99)",
        "[Ground] nil [Ground 2D]")]
    [InlineData("for i = 1, 20 do CreatePrimitive('Sphere') end return #OverlapSphere(0, 0, 0, 1), #OverlapCircle2D(0, -9, 1.2)", "16 3")]
    [InlineData("return Sign(0), Round(2.5), Round(3.5), Lerp(0, 10, 2), InverseLerp(1, 1, 5), Clamp(5, 1, 3), SmoothStep(0, 8, 0.25)",
        "1 2 4 10 0 3 1.25")]
    [InlineData("return LerpAngle(350, 10, 0.5), MoveTowardsAngle(350, 10, 5), MoveTowards(0, 1, 9), PingPong(5, 3), "
        + "Repeat(-1, 3), Rad2Deg",
        "360 355 1 1 2 57.296")]
    [InlineData("local s = {} for i = 1, 200 do s[RandomInt(1, 4)] = 1 end "
        + "return #s, Abs(PerlinNoise(1.5, 0.3) - PerlinNoise(1.51, 0.3)) < 0.02",
        "3 true")]
    [InlineData("local s = Find('Spoon') s:ToggleShow() return s.active, s.activeGlobal, s == Find('Spoon'), GetActiveScene()",
        "true false false Stage")]
    [InlineData("local d = Find('Drawer') d.localX = 5 d.z = 0 d:Move(1, 0, 0) return d.x, d.y, d.localZ", "7 3 -3")]
    [InlineData("self.rotY = -90 self:MoveLocal(0, 0, 2) return self.rotY, self.x, self.forwardX, self.rightZ, self.upY", "270 -2 -1 1 1")]
    [InlineData("self:SetRot(0, 90, 0) self:Spin(30, 0, 0) local x = self.rotX self:SpinWorld(0, 45, 0) return x, self.rotX, self.rotY",
        "30 30 135")]
    [InlineData("self.z = 1 self:SpinAround(0, 0, 0, 0, 5, 0, 90) return self.x, self.z, self.rotY", "1 0 90")]
    [InlineData("local s = Find('Shelf') s.scaleY = 3 self:CopyTransform(s) self:CopyPos(nil) self:LookAt(9, 2, 3) "
        + "return self.z, self.scaleY, self.rotY",
        "3 3 90")]
    [InlineData("local s = Find('Shelf') self.parent = s local x = self.x self:SetParent(nil, false) "
        + "return x, self.x, s:GetChild(1), s:GetChild(2)",
        "0 -1 [Big cup] nil")]
    [InlineData("local s = Find('Shelf') local p = s:FindChild('Drawer/Spoon') s:DetachChildren() "
        + "return s.childCount, p.y, s:GetChild(-1)", "0 3 nil")]
    [InlineData("local o = CreateEmpty('o') o:SetPos(3, 4, 100) "
        + "return self:DistanceTo2D(o), self:DistanceTo(nil), self:DirX(self), self:DirZ(o)",
        "5 -1 0 0.999")]
    [InlineData("local b = Find('Ball') b:PushImpulse(4, 0, 0) b:FreezePos() b:FreezeRot() "
        + "return b.velX, b.mass, b:GetComp('RigidBody').frozen",
        "2 2 All")]
    [InlineData("local d = Find('Disc') d:GetComp('RigidBody2D').bodyType = 'static' return d.kinematic2D, d.mass, d.mass2D, d.colEnabled",
        "false 0 1 false")]
    [InlineData("self.mass = 3 "
        + "return self.mass, self.castShadows, self.fov, self.nearClip, self.pitch, self.animSpeed, self.pivotX, self.sliderMax",
        "0 true 60 0.3 1 1 0.5 1")]
    [InlineData("local a, b = CreatePrimitive('Cube'), CreatePrimitive('Quad') a:SetSharedColor(0, 0.5, 0) a:SetColor(1, 0, 0) "
        + "return a.colorR, a.colorA, b.colorR, b.colorG", "1 1 0 0.5")]
    [InlineData("local a = CreatePrimitive('Cube') a:SetMatFloat(0, '_Cutoff', 0.25) a:SetMatFloat(0, 'No', 1) "
        + "return a:GetMatFloat(0, '_Cutoff'), a:GetMatFloat(0, 'No'), a:GetMatR(-1)", "0.25 0 0")]
    [InlineData("return self:AddComp('Light'), self:AddComp('Light'), self:AddComp('light'), "
        + "self:RemoveComp('Transform'), self:RemoveComp('Light')",
        "true false false false true")]
    [InlineData("local h = Find('Hoop') h:AddComp('Light') h:ToggleComp('Light', false) h:ToggleComp('Collider', false) "
        + "return h.lightOn, h.colEnabled",
        "false true")]
    [InlineData("self:AddComp('TeleportArea') self:AddComp('GrabScaler') self:GetComp('TeleportArea').slopeLimit = 20 "
        + "return self:GetComp('TeleportArea').slopeLimit, self:GetComp('GrabScaler').maximumRatio, self:AddComp('StartPosition')",
        "20 2 true")]
    [InlineData("local t = self:GetComp('Transform') local same = t == self:GetComp('Transform') self:AddComp('Light') "
        + "return same, t == self:GetComp('Transform'), t", "true false LuaComponentProxy")]
    [InlineData("local f = Find('Field') f.rectW = 50 f.rectH = 20 f.inputText = 7 f.inputPlaceholder = 'نام' "
        + "return f.rectW, f.inputText, f.inputPlaceholder, f.hasRect, self.hasRect", "50 7 نام true false")]
    [InlineData("local b, t = CreateEmpty('b'), CreateEmpty('t') b:AddComp('Button') t:AddComp('Toggle') b.text = 'Go' t.text = 'On' "
        + "return b.text, b:GetComp('Button').text, t:GetComp('Toggle').text", "Go Go On")]
    public void Members_answer(string code, string expected)
    {
        using var stage = new ScriptStage(Objects);
        // Run joins the returned values with spaces and rounds numbers to three decimals, so
        // Rad2Deg reads 57.296.
        Assert.Equal(expected, Scripts.Run(code));
    }

    [Fact]
    public void Whatever_a_room_may_carry_is_there_for_its_scripts_but_what_uses_the_microphone()
    {
        // Collects the public types that carry the attribute and are still closed to scripts, so a
        // newly marked type that ScriptAccess does not open fails here until it is opened or
        // listed.
        var closed = typeof(LuaEngine).Assembly.GetExportedTypes()
            .Where(kind => kind.IsDefined(typeof(OpenToPacksAttribute), inherit: false) && !ScriptAccess.Of(kind).IsOpen);
        // Sorted because reflection promises no order.
        Assert.Equal(["GapGptVoiceNpc", "RealtimeNpcTalker"], closed.Select(kind => kind.Name).Order());
    }

    /// <summary>
    /// The snippet asks for the closed kind twice in each of two rounds, and these four requests
    /// may leave one message only. "Fan" is the name of the object and no component, so Has answers
    /// false for it too.
    /// </summary>
    [Fact]
    public void A_closed_kind_is_as_absent_as_a_misspelt_one_and_told_once()
    {
        using var stage = new ScriptStage("  - { name: Fan, RotationScript: { rotationSpeed: 5 } }");
        for (var times = 0; times < 2; times++)
            Assert.Equal("5 false nil false", Scripts.Run("""
                local fan = Find("Fan")
                return fan:GetComp("RotationScript").rotationSpeed, fan:Has("LatencyReadout"), fan:GetComp("LatencyReadout"), fan:Has("Fan")
                """));
        Assert.Equal(1, stage.Log.Count("Scripts cannot use a LatencyReadout"));
    }

    /// <summary>
    /// Finds the writable properties by reflection, so a new one is tested without being added
    /// here, provided that All or Flat carries the component it needs. The parent is left out
    /// because it takes an object, not a number or a truth value.
    /// </summary>
    [Fact]
    public void Every_property_reads_back_what_was_written()
    {
        using var stage = new ScriptStage("""
              - name: All
                RectTransform:
                MeshRenderer:
                RigidBody:
                BoxCollider:
                Light:
                Camera:
                LineRenderer:
                TrailRenderer:
                Animator:
                SoundSource:
                OpacityGroup:
                Image:
                Label:
                Button:
                Dropdown: { options: [a, b, c] }
                TextField:
                ScrollBar:
                Slider:
                Toggle:
              - { name: Flat, RigidBody2D: }
            """);
        var properties = typeof(LuaSceneObjectProxy).GetProperties();
        foreach (var property in properties.Where(property => property.CanWrite && property.Name != "parent"))
        {
            // Two values, so that a property which ignores writing cannot pass by having the right
            // default. Quarters and halves are exact in a float and read back unchanged. The
            // dropdown has three options to make both 1 and 2 valid choices.
            string[] values = property.PropertyType == typeof(bool) ? ["true", "false"]
                : property.PropertyType == typeof(float) && property.Name != "fontSize" ? ["0.25", "0.5"] : ["1", "2"];
            // Only Flat has the RigidBody2D that these three need.
            var original = property.Name is "mass2D" or "gravScale" or "kinematic2D" ? "Flat" : "All";
            // Clears away the copies that the previous property left marked for destruction.
            stage.Frames();
            // Each value goes to a fresh copy, so nothing written earlier shows through. Reading
            // after Destroy works because the object lives on until the frame ends.
            foreach (var value in values)
                Assert.Equal($"{property.Name} {value}", Scripts.Run($"""
                    local thing = Clone(Find("{original}"))
                    thing.{property.Name} = {value}
                    thing:Destroy()
                    return "{property.Name}", thing.{property.Name}
                    """));
        }
    }

    /// <summary>
    /// Destroy takes effect with the next frame, so IsNull is still false in the same snippet. The
    /// globals ball and body then outlive what they stood for: some members do nothing or give a
    /// neutral answer, such as 0 for matCount and -1 for the distance, and the rest raise an error.
    /// </summary>
    [Fact]
    public void A_destroyed_object_says_so_and_raises_errors_but_for_a_few_members()
    {
        using var stage = new ScriptStage(Objects);
        Assert.Equal("false", Scripts.Run("ball = Find('Ball') body = ball:GetComp('RigidBody') ball:Destroy() return ball.IsNull"));
        stage.Frames();
        Assert.Equal("true [null] nil nil 0  -1", Scripts.Run("""
            ball:SetPos(1, 1, 1) ball:SetColor(1, 1, 1) ball:PlayTaskVoice(1) body.mass = 3
            return ball.IsNull, ball, ball:GetComp("RigidBody"), body.mass, ball.matCount, ball.text, self:DistanceTo(ball)
            """));
        // Run returns the error's text instead of throwing. In the last case the destroyed object
        // is the value assigned, not the one that is used.
        foreach (var use in (string[])["local _ = ball.x", "ball:Push(0, 1, 0)", "ball:Play()", "ball:OnClick(nil)", "self.parent = ball"])
            Assert.EndsWith("the object has been destroyed", Scripts.Run(use));
    }

    /// <summary>
    /// Each event holds one function, so the OnHit that raises "replaced" must never run once the
    /// loop has bound its own. The While events come again and again, and told takes a sign and
    /// name only when they differ from its last entry, so a long rest on the ground is a single
    /// "~Ground".
    /// </summary>
    [Theory]
    [InlineData("Ball", "", "+Hoop ~Hoop -Hoop +Ground ~Ground -Ground")]
    [InlineData("Disc", "2D", "+Hoop 2D ~Hoop 2D -Hoop 2D +Ground 2D ~Ground 2D -Ground 2D")]
    public void A_falling_body_tells_its_contacts_and_those_of_its_own_dimension_only(string body, string suffix, string expected)
    {
        using var stage = new ScriptStage(Objects);
        // Two dollar signs make double braces the C# insertions and leave single ones to Lua's
        // tables.
        Scripts.Run($$"""
            body, told = Find("{{body}}"), {}
            body:OnHit{{suffix}}(function() error("replaced") end)
            for member, sign in pairs { OnEnter = "+", WhileInside = "~", OnLeave = "-", OnHit = "+", WhileHit = "~", OnHitEnd = "-" } do
              body[member .. "{{suffix}}"](body, function(other)
                if told[#told] ~= sign .. other.name then told[#told + 1] = sign .. other.name end
              end)
            end
            """);
        // A hundred frames are two seconds, and the fall of 1.5 takes little more than half of
        // one.
        stage.Frames(100);
        Assert.Equal("true 0", Scripts.Run("return Abs(body.y + 9.5) < 0.05, body.z"));
        // Lifting the body off the ground ends the contact, and x = 5 keeps it clear of the hoop
        // but over the ground.
        Scripts.Run("body:SetPos(5, 0, 0)");
        stage.Frames(3);
        // Must come after the three frames that report the end of contact and before the body
        // lands again; otherwise "-Ground" would be missing or a second "+Ground" would follow.
        Scripts.Run("body:ClearEvents()");
        stage.Frames(100);
        Assert.Equal(expected, Scripts.Run("return table.concat(told, ' ')"));
    }

    /// <summary>
    /// At half the gravity of 9.81, one second of falling gives a speed of about 4.9 downwards. The
    /// written z velocity of 9 must leave the depth at 5. Starting at height 50 keeps the disc from
    /// landing within the 50 frames.
    /// </summary>
    [Fact]
    public void A_2D_body_keeps_its_depth_and_plane_and_falls_by_its_gravity_scale()
    {
        using var stage = new ScriptStage(Objects);
        Scripts.Run("disc = Find('Disc') disc:SetPos(0, 50, 5) disc.gravScale = 0.5 disc:Twist2D(1)");
        Scripts.Run("disc:GetComp('RigidBody2D').velocity = { z = 9 }");
        stage.Frames(50);
        Assert.Equal("5 0 true true", Scripts.Run("return disc.z, disc.rotX, Abs(disc.vel2Y + 4.9) < 0.3, disc.angVel2 > 0"));
    }

    /// <summary>
    /// The loop sees the control and then a copy made before anything was bound. The first is
    /// changed with two functions bound, and only the later one counts: 1, where the earlier would
    /// have added 100. By the second round calls is above 0, so ClearUI runs and the change goes
    /// untold. The button is clicked while the value for its text is worked out, and its function
    /// gets no argument, hence nil.
    /// </summary>
    [Theory]
    [InlineData("Slider", "OnSlider", "sliderVal = 4", "4")]
    [InlineData("Toggle", "OnToggle", "toggled = true", "true")]
    [InlineData("Field", "OnInput", "inputText = 'سلام'", "سلام")]
    [InlineData("Choice", "OnDropdown", "dropdownVal = 1", "1")]
    [InlineData("Bar", "OnScroll", "scrollVal = 0.5", "0.5")]
    [InlineData("Button", "OnClick", "text = w:Call('Click') or ''", "nil")]
    public void A_control_calls_the_function_that_was_bound_last_until_it_is_cleared(string widget, string bind, string change, string told)
    {
        using var stage = new ScriptStage(Objects);
        Assert.Equal($"1 {told}", Scripts.Run($$"""
            local calls, told = 0
            for _, w in ipairs { Find("{{widget}}"), Clone(Find("{{widget}}")) } do
              w:{{bind}}(function() calls = calls + 100 end)
              w:{{bind}}(function(value) calls, told = calls + 1, value end)
              if calls > 0 then w:ClearUI() end
              w.{{change}}
            end
            self:{{bind}}(print)
            return calls, told
            """));
        // Binding on an object without the control is logged and raises no error, or the snippet
        // would not have reached its return.
        Assert.Equal(1, stage.Log.Count("[Lua] 'Host' has no "));
    }

    /// <summary>
    /// A failure must not unbind the function. Two clicks give exactly two messages; WhileHit
    /// repeats for as long as the ball lies on the ground, so its count is only known to be above
    /// one.
    /// </summary>
    [Fact]
    public void A_callback_that_fails_is_logged_and_called_again()
    {
        using var stage = new ScriptStage(Objects);
        stage.Log.ExpectError("[Lua] UI callback error on 'Button': test.lua:1: oh");
        stage.Log.ExpectError("[Lua] Collision callback error: test.lua:1: oh");
        Scripts.Run("local function fail() error('oh') end Find('Button'):OnClick(fail) Find('Ball'):WhileHit(fail)");
        Search.First<Button>()!.Click();
        Search.First<Button>()!.Click();
        stage.Frames(50);
        Assert.Equal(2, stage.Log.Count("UI callback error"));
        Assert.True(stage.Log.Count("Collision callback error") > 1);
    }

    /// <summary>
    /// Indices start at 0, so 2 is out of range for two materials and is only logged. Material 0
    /// stays the very same object, and the shared material 1 keeps no values, as the changes go to
    /// a copy. The intensity of 2 multiplies the colour (1, 0.5, 0) and its alpha of 1.
    /// </summary>
    [Fact]
    public void Each_material_of_a_renderer_is_copied_when_it_is_changed()
    {
        Material[] shared = [new(Shaders.Standard), new(Shaders.Standard)];
        using var stage = new ScriptStage(make: () => new SceneObject("Sign").Add<MeshRenderer>().SharedMaterials = shared);
        Scripts.Run("""
            local sign = Find("Sign")
            sign:SetEmission(1, 1, 0.5, 0, 2)
            sign:SetMatTexScale(1, "_MainTex", 2, 3)
            sign:SetMatTexOffset(1, "_MainTex", 0.5, 0)
            sign:SetMatColor(2, 1, 0, 0)
            """);
        var now = Search.First<MeshRenderer>()!.SharedMaterials;
        Assert.Same(shared[0], now[0]);
        Assert.Empty(shared[1].Values);
        Assert.True(now[1].HasKeyword("_EMISSION"));
        Assert.Equal(new Color(2, 1, 0, 2), now[1].GetColor("_EmissionColor"));
        // Scale and offset share one vector, so setting the offset must keep the scale set before
        // it.
        Assert.Equal(new Vector4(2, 3, 0.5f, 0), now[1].GetVector(Material.TilingOf(Material.MainTexture)));
        Assert.Equal(1, stage.Log.Count("[Lua] 'Sign' material index 2 out of range (count=2)."));
    }

    /// <summary>
    /// The second value is written through the component and read through the object, which shows
    /// that both reach one animator. The unknown state Ajar leaves Open as the current one, and the
    /// unknown parameter reads as 0.
    /// </summary>
    [Fact]
    public void An_animator_takes_names_and_says_nothing_of_those_that_it_lacks()
    {
        using var stage = new ScriptStage("""
              - name: Door
                Animator:
                  parameters: [{ name: Pace, kind: Float }]
                  states: [{ name: Shut }, { name: Open }]
            """);
        Assert.Equal("2.5 4 0", Scripts.Run("""
            local door = Find("Door")
            door:SetFloat("Pace", 2.5)
            local first = door:GetFloat("Pace")
            door:GetComp("Animator"):Call("SetFloat", "Pace", 4)
            door:BlendAnim("Open", 0.25) door:PlayAnim("Ajar") door:SetInt("Nothing", 3)
            return first, door:CallMethod("Animator", "GetFloat", "Pace"), door:GetInt("Nothing")
            """));
        Assert.Equal("Open", Search.First<Animator>()!.StateOf()!.Name);
        Assert.Equal(0, stage.Log.Count("has no"));
    }

    /// <summary>
    /// The starting times are kept in globals, so only the 50 frames in between count. They add 1
    /// to the unscaled time, which is 0.02 seconds a frame, and nothing to the scaled one.
    /// </summary>
    [Fact]
    public void Without_a_time_scale_only_unscaled_time_goes_on()
    {
        using var stage = new ScriptStage();
        stage.Load(("a.lua", "SetTimeScale(0)"));
        stage.Frames();
        Scripts.Run("time, unscaled = Time.time, Time.unscaledTime");
        stage.Frames(50);
        Assert.Equal("0 1 0", Scripts.Run("return Time.time - time, Time.unscaledTime - unscaled, Time.timeScale"));
    }
}

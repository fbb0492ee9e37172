/*
 * Runs the Lua scripts of a room for as long as this component lives. Begin makes a fresh
 * interpreter, fills it with the proxies and starts Load, which waits for the network bridge,
 * reads the manifest and runs the scripts one by one, while _lifeCycle collects the functions they
 * define. Only then does isLoaded open Dispatch, through which the engine's own steps reach the
 * scripts. End closes what Begin opened, so a reload is one after the other.
 */
using System.Globalization;
using System.Text.Json;
using Kovra.Engine;
using Kovra.Scripting;
using Lua;

/// <summary>Gives a room its behaviour: loads the scene's Lua scripts and calls them, on the server and on every client alike.</summary>
public sealed class LuaEngine : Behaviour
{
    private const float BridgeLookInterval = 0.1f;
    private const int BridgeLooks = 100;

    /// <summary>For developers: reads the scripts from a local folder in place of the script server.</summary>
    public bool useLocalXampp;

    private RoomReach _room = null!;
    private LifeCycleFunctions _lifeCycle = null!;
    private Interpreter? lua;
    private LuaNetworkBridge? bridge;

    /// <summary>The interpreter of the engine that was created last in this world.</summary>
    public static Interpreter? CurrentScript => SceneSingleton.Get<LuaEngine>()?.lua;

    /// <summary>The last script of the manifest has run.</summary>
    [NotInScenes] public bool isLoaded { get; private set; }

    public static object?[] DecodeArgs(string?[]? args) => [.. (args ?? []).Select(TaggedArguments.Decode)];

    /// <summary>Calls a global function of the scripts. Never throws: one that is missing or fails is logged and gives nil.</summary>
    public LuaValue CallFunction(string functionName, params object?[] args)
    {
        // Once the interpreter has stopped, a call gives nil without a warning. Before there is
        // one, the call falls through to the warning below.
        if (lua is { IsRunning: false }) return LuaValue.Nil;
        if (lua == null || !Interpreter.IsScriptFunction(lua[functionName]))
        {
            var warning = $"Lua function '{functionName}' not found.";
            if (lua == null) Log.Warning(warning);
            else lua.Log.Warning(warning);
            return LuaValue.Nil;
        }
        var script = lua;
        var values = new LuaValue[args.Length];
        // All stops at the first argument that cannot be converted, and then the function is not
        // called: with a bad second argument of three, the third is not even looked at.
        var result = args.Index().All(arg => PlainValues.TryToLua(arg.Item, out values[arg.Index]))
            ? script.Call(script[functionName], values)
            : new ScriptResult(LuaValue.Nil, "an argument has no form in scripts");
        if (result.Error != null) script.Log.Error($"Error calling '{functionName}': {result.Error}");
        return result.Value;
    }

    public LuaValue GetGlobal(string name) => lua?[name] ?? LuaValue.Nil;

    /// <summary>Ends the scripts, also those that are still loading, and loads them anew into a new interpreter.</summary>
    public void ReloadFromServer()
    {
        End();
        Begin();
    }

    protected override void OnCreated()
    {
        // Made once and handed to each new interpreter, so objects that scripts made before a
        // reload still count against the limits after it.
        _room = new RoomReach(SceneObject.Scene);
        Begin();
    }

    protected override void OnEnabled() => Dispatch(LifeCycle.OnEnable);
    protected override void OnStarted() => Dispatch(LifeCycle.Start);
    protected override void FixedTick() => Dispatch(LifeCycle.FixedUpdate);
    protected override void LateTick() => Dispatch(LifeCycle.LateUpdate);
    protected override void OnDisabled() => Dispatch(LifeCycle.OnDisable);
    protected override void OnDestroyed() => End();

    protected override void Tick()
    {
        // Also guards the lua! below: Load alone sets isLoaded, and Begin has set lua before it
        // starts Load.
        if (!isLoaded) return;
        LuaTimeProxy.Refresh(lua!);
        Dispatch(LifeCycle.Update);
    }

    /// <summary>
    /// Does nothing until the load is complete, nor after End. OnEnabled and OnStarted that come
    /// too early are lost here, which is why Load calls those functions itself.
    /// </summary>
    private void Dispatch(LifeCycle moment)
    {
        if (isLoaded) _lifeCycle.Call(moment);
    }

    private void Begin()
    {
        // Must come before Load gets to ScriptSource.Choose, which reads this setting.
        LuaEngineConfig.ApplySource(useLocalXampp);
        SceneSingleton.Replace(this);
        lua = new Interpreter(_room);
        _lifeCycle = new LifeCycleFunctions(lua);
        RegisterEngineAPI(lua);
        StartRoutine(Load(lua));
    }

    private void End()
    {
        // First, so that a load under way cannot go on with an interpreter that is closed below.
        StopAllRoutines();
        // Needs isLoaded still true and the interpreter still open. If the load was cut short,
        // OnDestroy is not called, just as Awake was not.
        Dispatch(LifeCycle.OnDestroy);
        isLoaded = false;
        lua?.Close();
    }

    private void RegisterEngineAPI(Interpreter script)
    {
        script["Input"] = new LuaInputProxy(script);
        script["self"] = new LuaSceneObjectProxy(script, SceneObject);
        // Has no bridge yet. WaitForBridge replaces it once the bridge is found; otherwise scripts
        // keep this one.
        script["Network"] = new LuaNetworkProxy(script);
        var isServer = SceneObject.World.Settings.Device == DeviceKind.Server;
        script["BUILD"] = new LuaTable { ["isServer"] = isServer, ["isHeadless"] = isServer };
        new LuaLoggingProxy(script).RegisterAll();
        new LuaTimeProxy(script).RegisterAll();
        new LuaObjectProxy(script).RegisterAll();
        new LuaSceneProxy(script).RegisterAll();
        new LuaPhysicsProxy(script).RegisterAll();
        new LuaMathProxy(script).RegisterAll();
        new LuaDebugProxy(script).RegisterAll();
        script["TutorialVoices"] = new LuaTutorialVoicesGlobal(script);
        LuaComponentProxy.DefineWrappers(script);
    }

    private IEnumerator<Wait> Load(Interpreter script)
    {
        yield return Wait.For(WaitForBridge(script));
        yield return Wait.Frame; // No script runs while its scene is still being made.

        var source = ScriptSource.Choose();
        string[] names = [];
        yield return Wait.For(source.FetchManifest(text => names = ReadManifest(text)));
        // Also the way out when the manifest could not be fetched, since the callback then never
        // ran. isLoaded stays false, so no life-cycle function is called.
        if (names.Length == 0) yield break;
        // Not as this machine's language sorts: a Danish one puts "aa" last, and server and clients would differ.
        foreach (var name in names.Order(StringComparer.InvariantCulture))
        {
            // The next script is not asked for until this one has been fetched and run, so the
            // sorted order is also the order of running. One that fails does not keep the later
            // ones from their turn.
            if (LeavesItsFolder(name)) Log.Error($"[✗] The script '{name}' lies outside the folder of its scene and is left out.");
            else yield return Wait.For(source.FetchScript(name, text => RunScript(script, name, text)));
            if (!script.IsRunning) yield break;
        }

        // Has to precede the calls below, because Dispatch checks it. Awake runs for all scripts
        // before the first OnEnable, and OnEnable for all before the first Start.
        isLoaded = true;
        Log.Info($"--- All {names.Length} Lua scripts loaded ({_lifeCycle.CountOf(LifeCycle.Awake)} Awake, "
            + $"{_lifeCycle.CountOf(LifeCycle.Start)} Start, {_lifeCycle.CountOf(LifeCycle.Update)} Update) ---");
        Dispatch(LifeCycle.Awake);
        Dispatch(LifeCycle.OnEnable);
        Dispatch(LifeCycle.Start);
    }

    /// <summary>It is inactive until the server shows it, so scripts that find it know at once where they run.</summary>
    private IEnumerator<Wait> WaitForBridge(Interpreter script)
    {
        for (var look = 0; look < BridgeLooks; look++)
        {
            bridge = Search.First<LuaNetworkBridge>();
            if (bridge != null)
            {
                // Counted from the looks, not measured: a bridge found when look is 37 gives 37 ×
                // 0.1, logged as 3.70s. The first look comes without a wait.
                var elapsed = look * BridgeLookInterval;
                Log.Info(string.Create(CultureInfo.InvariantCulture, $"[LuaEngine] Bridge found after {elapsed:F2}s — loading scripts."));
                script["Network"] = new LuaNetworkProxy(script, bridge);
                yield break;
            }
            yield return Wait.RealSeconds(BridgeLookInterval);
        }
        Log.Warning("[LuaEngine] Bridge not found after 10s — loading anyway (Network calls will queue).");
    }

    private static string[] ReadManifest(string text)
    {
        try
        {
            // The pattern asks for a list with at least one entry, so a missing, null or empty one
            // ends in the warning below. A null entry becomes "", which LeavesItsFolder then
            // refuses by name in the log.
            if (JsonSerializer.Deserialize<ScriptManifest>(text) is { scripts: [_, ..] names })
                return [.. names.Select(name => name ?? "")];
            Log.Warning("Manifest is empty.");
        }
        catch (JsonException failure) { Log.Error($"Failed to parse manifest: {failure.Message}"); }
        return [];
    }

    /// <summary>
    /// "doors/open.lua" passes; "../open.lua", "/open.lua", "doors//open.lua" and "C:open.lua" do
    /// not. An empty part or a colon matters because Path.Combine drops the scene's folder when the
    /// name is itself a rooted path.
    /// </summary>
    private static bool LeavesItsFolder(string name) => name.Contains(':') || name.Split('/', '\\').Any(part => part is "" or "..");

    private void RunScript(Interpreter script, string name, string text)
    {
        if (string.IsNullOrWhiteSpace(text))
        {
            Log.Warning($"[⚠] Empty script: {name}");
            return;
        }
        var result = script.Run(name, text);
        if (result.Error != null)
        {
            script.Log.Error((result.IsSyntaxError ? "[✗] Syntax Error in " : "[✗] Runtime Error in ") + $"{name}: {result.Error}");
        }
        else if (script.IsRunning)
        {
            Log.Info($"[✓] Executed: {name} ({text.Length} bytes)");
            // Right after each script, before the next one can define a global of the same name
            // and overwrite it.
            _lifeCycle.CaptureFrom(name);
        }
    }

    private sealed record ScriptManifest(string?[]? scripts);
}

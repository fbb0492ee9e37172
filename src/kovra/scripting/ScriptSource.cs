/*
 * Brings the manifest and the script texts to LuaEngine, over HTTP or from a local folder, as
 * Choose decides. Each fetch is a routine that the caller waits for, and it hands the text to take
 * once at most. A failure is logged here and the routine then ends as usual, so the caller learns
 * of it only from take not having been called.
 */
using Kovra.Engine;

namespace Kovra.Scripting;

/// <summary>Fetches the files of the active scene's scripts. One that cannot be had is logged, and nobody gets its text.</summary>
internal abstract class ScriptSource
{
    protected static string SceneName => World.Current.Scenes.Active.Name;

    /// <summary>
    /// Asked once per load, so a load keeps its source to the end even if the setting changes
    /// meanwhile.
    /// </summary>
    public static ScriptSource Choose() => LuaEngineConfig.useLocalXampp ? new LocalFolder() : new Server();

    public abstract IEnumerator<Wait> FetchManifest(Action<string> take);

    public abstract IEnumerator<Wait> FetchScript(string name, Action<string> take);

    private sealed class Server : ScriptSource
    {
        private const float SecondsBetweenTries = 10;

        public override IEnumerator<Wait> FetchManifest(Action<string> take)
        {
            // This method is no iterator itself: the log line and the address are made at the
            // call, before the first step of the routine it returns.
            Log.Info($"[LuaEngine] Script source: REMOTE → {LuaEngineConfig.remoteBaseUrl}");
            var address = AddressOf(LuaEngineConfig.manifestEndpoint);
            return Get(address, take, error =>
            {
                Log.Warning($"Failed to fetch manifest: {error}");
                Log.Error(address);
            });
        }

        public override IEnumerator<Wait> FetchScript(string name, Action<string> take) =>
            Get(AddressOf(name), take, error => Log.Error($"[✗] Failed to download '{name}': {error}"));

        /// <summary>
        /// Escapes each part by itself so that the slashes between them survive: scene "Old Mill"
        /// and file "doors/a b.lua" end in "Old%20Mill/doors/a%20b.lua".
        /// </summary>
        private static string AddressOf(string file) =>
            $"{LuaEngineConfig.baseUrl.TrimEnd('/')}/{string.Join('/', $"{SceneName}/{file}".Split('/').Select(Uri.EscapeDataString))}";

        private static IEnumerator<Wait> Get(string address, Action<string> take, Action<string> fail)
        {
            // Holds for each try, not for all of them together.
            var limit = TimeSpan.FromSeconds(LuaEngineConfig.requestTimeout);
            while (true)
            {
                var transfer = Http.Send(new HttpRequest("GET", address) { TimeLimit = limit });
                yield return Wait.Until(() => transfer.IsDone);
                var answer = transfer.Answer.Result;
                // take runs inside this routine, so a script is executed here before the fetch
                // counts as finished. fail is called anew for each failed try.
                if (answer.Succeeded) take(answer.Text);
                else fail(answer.Error);
                // On a server, 503 leads to another try and 404 ends the fetch; on a client the
                // first answer is final. As the load waits for this routine, repeated tries hold
                // back all later scripts too.
                if (answer.Succeeded || !IsWorthAnotherTry(answer)) yield break;
                yield return Wait.RealSeconds(SecondsBetweenTries);
            }
        }

        /// <summary>
        /// After a power cut, room servers are often up before the service is, and nobody is there to start them again: the room
        /// would stay dead for all. On a client, the user can leave and come back. A file that is not there (404) is an answer.
        /// </summary>
        private static bool IsWorthAnotherTry(HttpAnswer answer) =>
            World.Current.Settings.Device == DeviceKind.Server && answer.Status is < 400 or >= 500;
    }

    private sealed class LocalFolder : ScriptSource
    {
        private static string Folder => LuaEngineConfig.GetLocalSceneFolder(SceneName);

        public override IEnumerator<Wait> FetchManifest(Action<string> take)
        {
            Log.Info($"[LuaEngine] Script source: LOCAL XAMPP (disk) → {Folder}");
            return Read(LuaEngineConfig.manifestEndpoint, take,
                missing: "[LuaEngine] Local manifest not found: ", unreadable: "[LuaEngine] Failed to read local manifest: ");
        }

        public override IEnumerator<Wait> FetchScript(string name, Action<string> take) =>
            Read(name, take, missing: "[✗] Local script not found: ", unreadable: $"[✗] Failed to read '{name}': ");

        private static IEnumerator<Wait> Read(string file, Action<string> take, string missing, string unreadable)
        {
            // Folder is looked up again for each file, and only when the routine takes its first
            // step.
            var path = Path.Combine(Folder, file);
            if (!File.Exists(path))
            {
                Log.Error(missing + path);
                yield break;
            }
            string text;
            // Only the reading stands in the try. What take throws is thus not logged as an
            // unreadable file, and C# allows no yield return in a try that has a catch.
            try { text = File.ReadAllText(path); }
            catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
            {
                Log.Error(unreadable + failure.Message);
                yield break;
            }
            take(text);
            // Reading from disk takes no frame by itself; this pause keeps a long list of scripts
            // from all running in a single one.
            yield return Wait.Frame;
        }
    }
}

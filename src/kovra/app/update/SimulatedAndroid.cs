using System.IO.Compression;
using System.Text.Json;
using Kovra.Engine;

/// <summary>
/// Plays Android on a desktop that plays a phone. Its packages are archives that say who they are in a file package.json.
/// What would be started is written to the log; nothing is installed.
/// </summary>
public sealed class SimulatedAndroid : IAndroidPlatform
{
    private static readonly JsonSerializerOptions Json = new() { PropertyNameCaseInsensitive = true };

    public AndroidPackage Self { get; init; } = new("com.kovra.app", "kovra-demo");
    public string VersionName { get; init; } = ProgramStart.Version;
    public int SdkLevel { get; init; } = 34;
    public IAndroidAudioManager AudioManager { get; } = new LoggedAudioManager();

    public List<AndroidIntent> Started { get; } = [];

    public AndroidPackage? ReadPackage(string path)
    {
        try
        {
            using var archive = ZipFile.OpenRead(path);
            using var identity = archive.GetEntry("package.json")?.Open();
            return identity == null ? null : JsonSerializer.Deserialize<AndroidPackage>(identity, Json);
        }
        catch (Exception failure) when (failure is InvalidDataException or JsonException or IOException) { return null; }
    }

    public string ShareFile(string authority, string path) => $"content://{authority}/{Path.GetFileName(path)}";

    public void StartActivity(AndroidIntent intent)
    {
        Started.Add(intent);
        Log.Info($"[SimulatedAndroid] A phone would now start: {intent}");
    }

    private sealed class LoggedAudioManager : IAndroidAudioManager
    {
        public void SetSpeakerphoneOn(bool on) => Tell($"setSpeakerphoneOn({on})");
        public void SetMode(int mode) => Tell($"setMode({mode})");
        public void SetBluetoothScoOn(bool on) => Tell($"setBluetoothScoOn({on})");
        public void StartBluetoothSco() => Tell("startBluetoothSco()");

        private static void Tell(string call) => Log.Info($"[SimulatedAndroid] A phone would now call {call}");
    }
}

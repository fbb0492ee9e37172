/*
 * Plays the self-update through, from the backend's offer over the download to the hand-over to a
 * simulated Android, and tests the helpers of AppUpdateManager on their own. Offer scripts the
 * version list, Open starts a lobby on that backend, and Package builds the archive that is
 * downloaded. The static shortcuts Updates, Status and Folder read the current world, so they are
 * usable only while a lobby is open or being opened. A test that wants another device replaces
 * _android before it calls Open.
 */
using System.IO.Compression;
using System.Text.Json;
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class SelfUpdateTest : IDisposable
{
    private const string AppId = "com.kovra.app", Signer = "kovra-demo";

    private readonly ScriptedBackend _backend = new();
    private SimulatedAndroid _android = new() { VersionName = "1.4.2" };

    private static AppUpdateManager Updates => AppUpdateManager.Instance;
    private static string Status => Updates.txtStatus!.Text;
    private static string Folder => Path.Combine(World.Current.Data.Path, "app_updates");

    public void Dispose() => _backend.Dispose();

    [Fact]
    public void A_newer_version_downloads_with_progress_while_game_time_stands_still_and_goes_to_the_installer()
    {
        var package = Package(AppId, Signer);
        // Keeps the download at one half until the test has looked at the panel.
        var secondHalf = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        Offer("v1.4.10").On("/kovra.apk", async reply =>
        {
            await reply.Begin(200, $"Content-Length: {package.Length}");
            await reply.Write(package[..(package.Length / 2)]);
            await secondHalf.Task;
            await reply.Write(package[(package.Length / 2)..]);
        });
        using var lobby = Open();
        lobby.Until(() => Updates.IsOutOfDate);
        lobby.Frames();
        // Read only once the update is known to be due, when time already stands still; an earlier
        // value would differ from the one at the end.
        var gameTime = Time.Now;
        lobby.Until(() => Updates.fillBar!.FillAmount > 0.49f);

        Assert.Equal(0.5f, Updates.fillBar!.FillAmount, 0.01f);
        Assert.Equal("Downloading update...", Status);
        // The padding alone is 200 KB and the zip headers add a fraction, so the whole is 200.x KB
        // and the half 100.x KB.
        Assert.Matches(@"^100\.\d+ KB / 200\.\d+ KB", Updates.txtSpeed!.Text);
        Assert.Contains("Current: v1.4.2\nLatest: v1.4.10\n", Updates.txtMessage!.Text);
        Assert.Empty(ShownButtons);

        secondHalf.SetResult();
        lobby.Until(() => Status == "Opening installer...");
        var install = new AndroidIntent(
            "android.intent.action.VIEW", $"content://{AppId}.fileprovider/kovra.apk",
            "application/vnd.android.package-archive", 0x10000001);
        Assert.Equal([install], _android.Started);
        // Open left an older package in the folder. Single shows that it has been cleared away.
        Assert.Equal(package, File.ReadAllBytes(Assert.Single(Directory.GetFiles(Folder))));
        Assert.Equal(gameTime, Time.Now);
    }

    /// <summary>
    /// The row of nulls stands for a download of three bytes that is no archive at all.
    /// </summary>
    [Theory]
    [InlineData(AppId, "somebody else")]
    [InlineData("com.example.other", Signer)]
    [InlineData(null, null)]
    public void A_package_of_another_signer_or_program_never_gets_to_the_installer(string? id, string? signer)
    {
        Offer("v1.4.10").On("/kovra.apk", reply => reply.Send(200, id == null ? [1, 2, 3] : Package(id, signer!)));
        using var lobby = Open();
        lobby.Until(() => Updates.IsDownloadComplete);
        // The first test gets to the installer without a click. Here the button is pressed as
        // well, and the package must still be refused.
        lobby.Click("Install_Button");

        Assert.EndsWith("It is not installed.", Status);
        Assert.Empty(_android.Started);
    }

    [Fact]
    public void A_download_that_failed_is_tried_again_and_an_old_Android_gets_the_file_itself()
    {
        _android = new SimulatedAndroid { VersionName = "1.4.2", SdkLevel = 23 };
        // Only the version list is scripted, so the package itself is answered with 404 at first.
        Offer("2.0");
        using var lobby = Open();
        lobby.Until(() => Status.StartsWith("Download failed: ") && Status.Contains("404"));
        Assert.Equal(["Download_Button", "Retry_Button"], ShownButtons.Order());

        // Delete without recursion works only on an empty folder, so it also proves that the
        // failed download left nothing behind. The file that takes its place then makes the next
        // try fail on the disk instead of the network.
        Directory.Delete(Folder);
        File.WriteAllText(Folder, "in the way");
        Updates.Retry();
        lobby.Until(() => Status.StartsWith("Download failed: ") && Status.Contains("app_updates"));

        File.Delete(Folder);
        _backend.On("/kovra.apk", reply => reply.Send(200, Package(AppId, Signer)));
        lobby.Click("Cover/Card/Buttons/Retry_Button");
        lobby.Until(() => _android.Started.Count == 1);
        // At SdkLevel 23 the installer gets a file address, where the first test expects a content
        // address.
        Assert.StartsWith("file://", _android.Started[0].Uri);
    }

    [Fact]
    public void Neither_pointer_nor_keys_reach_the_lobby_behind_the_panel()
    {
        Offer("2.0");
        using var lobby = Open();
        lobby.Until(() => ShownButtons.Any());
        // Clicks where the covered input field lies, then types and moves on with Tab several
        // times, so that focus has a chance to leave the panel.
        lobby.Click("Login_Identifier");
        for (var i = 0; i < 6; i++)
        {
            lobby.Type("0");
            lobby.Keys(Key.Tab);
        }
        Assert.Equal(("", ""), (lobby.Screens.inputLoginIdentifier!.Text, lobby.Screens.inputLoginPassword!.Text));
        Assert.Contains(EventSystem.Current!.Selected!.Name, ShownButtons);
    }

    [Fact]
    public void In_a_room_that_takes_the_lobbys_place_all_the_same_time_goes_on()
    {
        Offer("2.0");
        using var lobby = Open();
        lobby.Until(() => Updates.IsOutOfDate);
        Assert.Equal(0, Time.Scale);
        // The lobby goes away with its panel still open, so nobody has pressed a button that could
        // set the time going again.
        World.Current.Scenes.LoadNow("Atrium", static _ => { });
        Assert.Equal(1, Time.Scale);
    }

    [Fact]
    public void The_local_backend_offers_the_version_that_the_lobby_shows_unless_it_is_told_another()
    {
        _android = new SimulatedAndroid();
        using var heard = new HeardLog();
        using (var backend = new LocalBackend())
        using (var lobby = Open(backend))
        {
            lobby.Until(() => heard.Text.Contains($"App is up to date ({ProgramStart.Version})."));
            // The backend names the version without the "v" that the lobby shows in front.
            Assert.Contains($"\"version\":\"{lobby.Screens.txtAppVersion!.Text.TrimStart('v')}\"", heard.Text);
            Assert.Equal((false, 1), (Updates.outOfDatePanel!.Active, Time.Scale));
        }
        using (var backend = new LocalBackend(null, "--offer", "99.0"))
        using (var lobby = Open(backend))
            lobby.Until(() => _android.Started.Count == 1);
    }

    /// <summary>
    /// Parts are compared as numbers, so 10 is above 2, also behind "beta". Where the beginnings
    /// agree the longer version ranks higher. 99999999999 does not fit an int, and that version
    /// ranks below 1.1. A missing version is below any given one, and two missing ones are equal.
    /// </summary>
    [Theory]
    [InlineData("1.4.2", "v1.4.10", -1)]
    [InlineData(" V1.4.2", "1.4.2", 0)]
    [InlineData("2.0", "1.9.9.9", 1)]
    [InlineData("1.2", "1.2.0", -1)]
    [InlineData("1.2.0-beta", "1.2.0", 1)]
    [InlineData("1.2.0-beta 2", "1.2.0-beta 10", -1)]
    [InlineData("1.99999999999", "1.1", -1)]
    [InlineData("", "1", -1)]
    [InlineData("1", null, 1)]
    [InlineData(" ", null, 0)]
    public void Versions_are_compared_by_their_numbers(string current, string? remote, int order) =>
        Assert.Equal(order, Math.Sign(AppVersionComparer.Compare(current, remote)));

    [Fact]
    public void The_entry_for_this_program_wins_and_one_for_another_is_never_taken()
    {
        using var world = new TestWorld();
        List<LatestDownloadEntry?> entries =
        [
            null,
            new() { id = 1, packageName = AppId, file = " " },
            new() { id = 2, name = "Kovra Studio", packageName = "com.kovra.studio", file = "studio.apk" },
            new() { id = 3, file = "some.APK" },
            new() { id = 4, name = "KOVRA", file = "download" },
            new() { id = 5, packageName = AppId.ToUpperInvariant(), file = "ours" },
        ];
        // Each round removes the last entry, the best one left. The package name wins in any
        // letter case, then the program's name, then a file that ends in .apk. Of the rest, entry
        // 1 has a blank file and entry 2 names another package, so the result is null.
        foreach (var id in (int?[])[5, 4, 3, null])
        {
            Assert.Equal(id, AppUpdateManager.ResolveDownloadForCurrentApp(entries)?.id);
            entries.RemoveAt(entries.Count - 1);
        }
    }

    /// <summary>
    /// Query and fragment are cut off, and encoded slashes are decoded before the last part is
    /// taken, so ".." cannot lead out of the folder. An address that ends in a slash gets the
    /// default name, and .apk is added only where it is missing in any letter case.
    /// </summary>
    [Theory]
    [InlineData("https://a.example/download?id=1#top", "download.apk")]
    [InlineData("https://a.example/new/", "Kovra_Update.apk")]
    [InlineData("https://a.example/..%2F..%2FNew%20one.APK", "New one.APK")]
    [InlineData("https://a.example/a%00b", "a_b.apk")]
    public void A_package_is_saved_under_a_name_that_stays_in_its_folder(string url, string name) =>
        Assert.Equal(name, AppUpdateManager.GetSafeApkFileName(url));

    /// <summary>
    /// A unit is 1024 of the one below: 1536 / 1024 = 1.5, and 5,000,000,000 / 1024³ is rounded to
    /// 4.66. Zeros at the end are dropped.
    /// </summary>
    [Theory]
    [InlineData(1023, "1023 B")]
    [InlineData(1536, "1.5 KB")]
    [InlineData(1048576, "1 MB")]
    [InlineData(5_000_000_000, "4.66 GB")]
    public void Sizes_are_told_in_the_nearest_unit(long bytes, string text) => Assert.Equal(text, AppUpdateManager.FormatBytes(bytes));

    private static IEnumerable<string> ShownButtons => Updates.outOfDatePanel!.Active
        ? Updates.outOfDatePanel.FindAllInChildren<Button>().Select(button => button.Name)
        : [];

    private static byte[] Package(string id, string signer)
    {
        var bytes = new MemoryStream();
        using (var archive = new ZipArchive(bytes, ZipArchiveMode.Create))
        {
            // An archive that is being created allows one open entry at a time, so this one is
            // closed before the padding is opened.
            using (var identity = archive.CreateEntry("package.json").Open()) JsonSerializer.Serialize(identity, new { id, signer });
            using var padding = archive.CreateEntry("padding", CompressionLevel.NoCompression).Open();
            // Stored without compression, because zeros would otherwise shrink to almost nothing
            // and the download would have no size to show progress on.
            padding.Write(new byte[200 << 10]);
        }
        return bytes.ToArray();
    }

    private ScriptedBackend Offer(string version) => _backend.Say("getLatestDownloads",
        JsonSerializer.Serialize(
            new { downloads = new[] { new { packageName = AppId, version, file = $"{_backend.Address}/kovra.apk" } } }));

    /// <summary>
    /// Prepares the device and an old package in the update folder before the lobby starts. Without
    /// a LocalBackend the lobby talks to the scripted one.
    /// </summary>
    private TestLobby Open(LocalBackend? backend = null) => new(
        before: () =>
        {
            World.Current.Service<IAndroidPlatform>(_ => _android);
            Directory.CreateDirectory(Folder);
            File.WriteAllText(Path.Combine(Folder, "of the last update.apk"), "");
        },
        settings: usual => usual with { Backend = backend?.Address ?? _backend.Address, Device = DeviceKind.Phone });
}

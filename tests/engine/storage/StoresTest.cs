/*
 * Checks the two stores of a DataFolder, Saves and Preferences, against restarts, damaged files,
 * full disks and other programs. Each test has a temporary folder of its own; closing the
 * DataFolder and opening it again plays the next run of the program. The first one has to be
 * disposed before that, because a folder in use cannot be opened twice. Warnings from the log are
 * collected in _warnings, so a test can also check that trouble was reported once, or not at all.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class StoresTest : IDisposable
{
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-stores-");
    private readonly List<string> _warnings = [];

    public StoresTest() => Log.Written += NoteWarning;

    public void Dispose()
    {
        // Log.Written is shared by the whole process and would keep calling this finished test.
        Log.Written -= NoteWarning;
        _folder.Delete(recursive: true);
    }

    [Fact]
    public void Values_of_every_type_come_back_in_the_next_run()
    {
        using (var data = Open())
        {
            data.Saves.Save("Volume", 1.4f);
            data.Saves.Save("Port", (ushort)7777);
            data.Saves.Save("FullScreen", true);
            data.Saves.Save("Name", "مینا\n\u2028\"x\"");
            data.Saves.Save("User", new Person { first_name = "Mina", roles = ["host"], friend = new Person { first_name = "Jonas" } });
            data.Saves.Save<Person?>("Nobody", null);
            data.Saves.Save("Gone", 1);
            data.Saves.Delete("Gone");
            data.Saves.Save("Volume", 0.5f);
        }
        using (var data = Open())
        {
            // The defaults differ from the saved values, so a lost value cannot pass for a found
            // one.
            Assert.Equal((0.5f, 7777, true),
                (data.Saves.Load("Volume", 1f), data.Saves.Load("Port", (ushort)1), data.Saves.Load("FullScreen", false)));
            Assert.Equal("مینا\n\u2028\"x\"", data.Saves.Load("Name", ""));
            var user = data.Saves.Load<Person>("User")!;
            Assert.Equal(("Mina", "host", "Jonas"), (user.first_name, user.roles[0], user.friend!.first_name));
            // A saved null is there, unlike a deleted key, which gives the default.
            Assert.True(data.Saves.Exists("Nobody"));
            Assert.Null(data.Saves.Load<Person>("Nobody"));
            Assert.False(data.Saves.Exists("Gone"));
            Assert.Equal(3, data.Saves.Load("Gone", 3));
        }
        // The letters stand in the file as they are, not as escapes.
        Assert.Contains("مینا", OnDisk());
        Assert.Empty(_warnings);
    }

    /// <summary>
    /// Text where a number is asked for gives the default and one warning instead of an exception.
    /// </summary>
    [Fact]
    public void A_value_of_another_type_counts_as_missing()
    {
        using var data = Open();
        data.Saves.Save("Port", "seventy");
        Assert.Equal(7777, data.Saves.Load("Port", 7777));
        Assert.Contains("\"Port\" is no Int32", Assert.Single(_warnings));
    }

    [Fact]
    public void Every_key_has_a_file_of_its_own_on_any_file_system()
    {
        // Names that collide or fail as plain file names: differing in case alone, leading out of
        // the folder, ending in a space, reserved on Windows, empty, or too long and different
        // just in length.
        string[] keys = ["Name", "name", "../Name", "/Name", "Name ", "CON", "", "مینا", "مهتاب", new('x', 5000), new('x', 5001)];
        using (var data = Open())
            foreach (var key in keys) data.Saves.Save(key, key);
        using (var data = Open()) Assert.All(keys, key => Assert.Equal(key, data.Saves.Load(key, "nothing")));
        // Compared without case, as some file systems do, there must still be as many files as
        // keys.
        Assert.Equal(keys.Length, SaveFiles("*.json").Select(Path.GetFileName).Distinct(StringComparer.OrdinalIgnoreCase).Count());
    }

    [Fact]
    public void No_damaged_byte_anywhere_in_a_file_is_fatal()
    {
        using (var data = Open())
        {
            data.Saves.Save("Name", "Mina");
            data.Preferences.Save("Name", "Mina");
        }
        var path = Assert.Single(SaveFiles("Name-*"));
        var whole = File.ReadAllBytes(path);
        for (var place = 0; place < whole.Length; place++)
        {
            // 0xFF occurs nowhere in valid UTF-8, so each place is really damaged. The copy starts
            // from the whole file, so it is one byte at a time.
            File.WriteAllBytes(path, [.. whole[..place], 0xFF, .. whole[(place + 1)..]]);
            using var data = Open();
            // The save may be lost or survive, but never comes back wrong, and the untouched
            // preference must be there in both cases.
            Assert.Contains(data.Saves.Load("Name", "") + data.Preferences.Load("Name", ""), new[] { "Mina", "MinaMina" });
        }
    }

    [Fact]
    public void Only_the_newest_value_is_on_the_disk_and_nothing_of_a_deleted_one()
    {
        using (var data = Open())
        {
            data.Saves.Save("Token", "an old secret");
            data.Saves.Save("Token", "a token");
            Assert.DoesNotContain("secret", OnDisk());
            data.Saves.Delete("Token");
            Assert.Empty(SaveFiles("*"));
            data.Saves.Save("Token", "a token");
        }
        // This is what a kill during a save leaves behind: a half-written .new file beside the
        // whole old one. The next opening must keep the old value and remove the rest.
        File.WriteAllText(Assert.Single(SaveFiles("Token-*")) + ".new", "\"a newer secret, killed in the mid");
        using (var data = Open()) Assert.Equal("a token", data.Saves.Load("Token", ""));
        Assert.DoesNotContain("secret", OnDisk());
    }

    [Fact]
    public void A_file_that_cannot_be_replaced_now_costs_no_value()
    {
        using (var data = Open())
        {
            data.Saves.Save("Name", "Mina");
            // A folder with the name of the .new file keeps the next save from writing there.
            var obstacle = Directory.CreateDirectory(Assert.Single(SaveFiles("Name-*")) + ".new");
            data.Saves.Save("Name", "Jonas");
            // The value is served although the disk did not take it, and HasRoom tells of the
            // failure.
            Assert.Equal(("Jonas", false), (data.Saves.Load("Name", ""), data.Saves.HasRoom));
            // Removed before the data is closed, which is the last chance to write the waiting
            // value.
            obstacle.Delete();
        }
        using (var data = Open()) Assert.Equal("Jonas", data.Saves.Load("Name", ""));
        Assert.Contains("The disk takes no saves", Assert.Single(_warnings));
    }

    [Fact]
    public void What_another_program_holds_counts_as_missing_until_it_lets_go()
    {
        using var data = Open();
        data.Saves.Save("Port", 7777);
        // FileShare.None shuts out other readers. The default given meanwhile must not be
        // remembered, as the load after it shows.
        using (new FileStream(Assert.Single(SaveFiles("Port-*")), FileMode.Open, FileAccess.Read, FileShare.None))
            Assert.Equal(1, data.Saves.Load("Port", 1));
        Assert.Contains("cannot be read now", Assert.Single(_warnings));
        Assert.Equal(7777, data.Saves.Load("Port", 1));
    }

    [Fact]
    public void A_full_disk_stops_nobody_and_gets_the_values_when_it_has_room()
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Only some systems can be told that a disk is full.");
        using (var data = Open())
        {
            data.Saves.Save("Volume", 1);
            data.Saves.Save("Token", "secret");
            // With a limit of 0 bytes no file can take any content, yet deleting still works, as
            // it needs no room.
            using (new FullDisk(bytes: 0))
            {
                data.Saves.Save("Volume", 2);
                data.Saves.Save("Name", "Mina");
                data.Saves.Delete("Token");
                Assert.Equal(("Mina", 2, false), (data.Saves.Load("Name", ""), data.Saves.Load("Volume", 0), data.Saves.Exists("Token")));
                Assert.DoesNotContain("secret", OnDisk()); // Whoever signs out on a full disk is out, too.
                Assert.False(data.Saves.HasRoom);
            }
            Assert.Contains("The disk takes no saves", Assert.Single(_warnings));
            // The next save after there is room also writes what was waiting, here Name.
            data.Saves.Save("Port", 7777);
            Assert.Contains("Mina", OnDisk());
            Assert.True(data.Saves.HasRoom);
        }
        using (var data = Open())
            Assert.Equal(("Mina", 2, false), (data.Saves.Load("Name", ""), data.Saves.Load("Volume", 0), data.Saves.Exists("Token")));
        // Several writes failed, but the whole episode gives a single warning.
        Assert.Single(_warnings);
    }

    [Fact]
    public void No_save_waits_for_the_disk()
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Only some systems tell how often a thread had to wait.");
        using var data = Open();
        // The first save comes before counting, so making the file is not measured.
        data.Saves.Save("Volume", 0);
        var before = TimesWaited();
        for (var step = 1; step <= 100; step++) data.Saves.Save("Volume", step);
        // If each save waited for the disk, 100 of them would give at least 100 waits.
        Assert.InRange(TimesWaited() - before, 0, 20);

        // The kernel counts how often this thread gave up the processor by itself. The start of
        // the line keeps out the similar nonvoluntary count.
        static int TimesWaited() =>
            int.Parse(File.ReadLines("/proc/thread-self/status").First(line => line.StartsWith("voluntary_ctxt")).Split('\t')[1]);
    }

    [Fact]
    public void A_copy_that_the_disk_could_not_take_whole_gives_its_room_back()
    {
        var path = Path.Combine(_folder.FullName, "copy");
        // The callback fails as a full disk would; the exception must reach the caller and no
        // partial file may stay.
        Assert.Throws<IOException>(() => PrivateFiles.Replace(path, static _ => throw new IOException("No space left.")));
        Assert.Empty(_folder.GetFiles());
    }

    [Fact]
    public void Preferences_are_kept_apart_from_the_saves()
    {
        using (var data = Open())
        {
            data.Saves.Save("Microphone", "Desk");
            data.Preferences.Save("Microphone", "Table");
            // Both stores use the same key, so a shared file would lose the preference here.
            data.Saves.Delete("Microphone");
        }
        using (var data = Open()) Assert.Equal(("", "Table"), (data.Saves.Load("Microphone", ""), data.Preferences.Load("Microphone", "")));
    }

    [Fact]
    public void Nobody_else_can_use_the_folder_or_read_what_is_in_it()
    {
        var inner = Path.Combine(_folder.FullName, "own");
        using var data = DataFolder.Open(inner);
        data.Saves.Save("Token", "secret");
        data.Preferences.Save("Microphone", "Desk");
        // The second opening is refused while the first is alive, and the message names the way
        // out.
        Assert.Contains("Give this one its own with KOVRA_DATA_FOLDER", Assert.Throws<IOException>(() => DataFolder.Open(inner)).Message);
        if (OperatingSystem.IsWindows()) return;
        // Without the x right its owner could not enter the folder.
        Assert.Equal("rwx", Rights(inner));
        var files = Directory.GetFiles(inner, "*", SearchOption.AllDirectories);
        Assert.Equal(3, files.Length);
        Assert.All(files, file => Assert.Equal("rw-", Rights(file)));

        static string Rights(string path)
        {
            var mode = File.GetUnixFileMode(path);
            // Any bit beyond the three of the owner, for the group or others, fails here.
            Assert.Equal(UnixFileMode.None, mode & ~(UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute));
            return $"{Letter(UnixFileMode.UserRead, 'r')}{Letter(UnixFileMode.UserWrite, 'w')}{Letter(UnixFileMode.UserExecute, 'x')}";

            char Letter(UnixFileMode right, char letter) => mode.HasFlag(right) ? letter : '-';
        }
    }

    /// <summary>
    /// Takes a file name pattern and looks in the saves alone, not in the preferences.
    /// </summary>
    private string[] SaveFiles(string name) => Directory.GetFiles(Path.Combine(_folder.FullName, "saves"), name);

    private string OnDisk() => string.Concat(SaveFiles("*").Select(File.ReadAllText));

    private DataFolder Open() => DataFolder.Open(_folder.FullName);

    private void NoteWarning(LogLevel level, string text)
    {
        // Messages of other levels are ignored, so they do not disturb the counts.
        if (level == LogLevel.Warning) _warnings.Add(text);
    }

    /// <summary>
    /// Its data lies in public fields, with a list and a nested Person, so the round trip has to
    /// cover these.
    /// </summary>
    private sealed class Person
    {
        public string first_name = "";
        public List<string> roles = [];
        public Person? friend;
        public string FullName => first_name;
    }
}

using Kovra.Engine;

namespace Kovra.Tests;

public sealed class StoresTest : IDisposable
{
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-stores-");
    private readonly List<string> _warnings = [];

    public StoresTest() => Log.Written += NoteWarning;

    public void Dispose()
    {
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
            Assert.Equal((0.5f, 7777, true),
                (data.Saves.Load("Volume", 1f), data.Saves.Load("Port", (ushort)1), data.Saves.Load("FullScreen", false)));
            Assert.Equal("مینا\n\u2028\"x\"", data.Saves.Load("Name", ""));
            var user = data.Saves.Load<Person>("User")!;
            Assert.Equal(("Mina", "host", "Jonas"), (user.first_name, user.roles[0], user.friend!.first_name));
            Assert.True(data.Saves.Exists("Nobody"));
            Assert.Null(data.Saves.Load<Person>("Nobody"));
            Assert.False(data.Saves.Exists("Gone"));
            Assert.Equal(3, data.Saves.Load("Gone", 3));
        }
        Assert.Contains("مینا", File.ReadAllText(Saves));
        Assert.Empty(_warnings);
    }

    [Fact]
    public void A_value_of_another_type_counts_as_missing()
    {
        using var data = Open();
        data.Saves.Save("Port", "seventy");
        Assert.Equal(7777, data.Saves.Load("Port", 7777));
        Assert.Contains("\"Port\" is no Int32", Assert.Single(_warnings));
    }

    [Theory]
    [InlineData("[\"B\",2]\n[\"C\",[1,2", 0)] // Killed in the middle of a line.
    [InlineData("[\"B\",2]", 0)] // Edited by hand.
    [InlineData("[\"C\",12\0\0\n[\"B\",2]\n", 1)]
    [InlineData("\0\0\0\0", 1)]
    [InlineData("{}\n\n[\"B\",2]\n[3,4]\n", 3)]
    public void Damaged_lines_cost_only_themselves(string rest, int damaged)
    {
        File.WriteAllText(Saves, $"[\"A\",1]\n{rest}");
        using (var data = Open())
        {
            Assert.Equal((1, rest.Contains('B') ? 2 : 0, false),
                (data.Saves.Load("A", 0), data.Saves.Load("B", 0), data.Saves.Exists("C")));
            data.Saves.Save("D", 4);
        }
        Assert.Equal(damaged > 0 ? 1 : 0, _folder.GetFiles("saves.jsonl.damaged-*").Length);
        Assert.Equal(damaged > 0 ? 1 : 0, _warnings.Count(warning => warning.StartsWith($"The saves hold damaged lines ({damaged})")));

        _warnings.Clear();
        using (var data = Open()) Assert.Equal((1, 4), (data.Saves.Load("A", 0), data.Saves.Load("D", 0)));
        Assert.Empty(_warnings);
    }

    [Theory]
    [InlineData("saves.jsonl")]
    [InlineData("preferences.json")]
    public void No_damaged_byte_anywhere_in_a_file_is_fatal(string name)
    {
        using (var data = Open())
        {
            data.Saves.Save("Name", "Mina");
            data.Preferences.Set("Name", "Mina");
            data.Preferences.Save();
        }
        var path = Path.Combine(_folder.FullName, name);
        var whole = File.ReadAllBytes(path);
        for (var place = 0; place < whole.Length; place++)
        {
            File.WriteAllBytes(path, [.. whole[..place], 0xFF, .. whole[(place + 1)..]]);
            using var data = Open();
            Assert.Contains(data.Saves.Load("Name", "") + data.Preferences.Get("Name", ""), new[] { "Mina", "MinaMina" });
            data.Preferences.Save();
        }
    }

    [Fact]
    public void Outdated_values_do_not_fill_the_disk()
    {
        using var data = Open();
        var picture = new byte[4 << 20];
        for (var i = 0; i < 40; i++)
        {
            picture[0] = (byte)i;
            data.Saves.Save("Picture", picture);
            data.Saves.Save("Number", i);
        }
        Assert.InRange(new FileInfo(Saves).Length, 4 << 20, 80 << 20);
        Assert.Equal((39, 39), (data.Saves.Load<byte[]>("Picture")![0], data.Saves.Load("Number", 0)));
    }

    [Fact]
    public void A_file_that_cannot_be_replaced_now_costs_no_value()
    {
        using (var data = Open())
        {
            data.Saves.Save("Name", "Mina");
            data.Saves.Save("Token", "an old secret");
            data.Saves.Save("Token", "secret");
            Directory.CreateDirectory(Saves + ".new");
            data.Saves.Erase("Token");
            Assert.DoesNotContain("secret", File.ReadAllText(Saves)); // Whoever signs out on a full disk is out, too.
            data.Saves.Save("Volume", 2);
        }
        Assert.Contains("keep their outdated lines", Assert.Single(_warnings));
        Directory.Delete(Saves + ".new");
        using (var data = Open()) Assert.Equal(("Mina", "", 2),
            (data.Saves.Load("Name", ""), data.Saves.Load("Token", ""), data.Saves.Load("Volume", 0)));
    }

    [Fact]
    public void A_full_disk_stops_nobody_and_gets_the_values_when_it_has_room()
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Only some systems can be told that a disk is full.");
        using (var data = Open())
        {
            data.Saves.Save("Picture", new byte[1 << 20]);
            data.Saves.Save("Volume", 1);
            data.Saves.Save("Token", "secret");
            using (new FullDisk(new FileInfo(Saves).Length))
            {
                data.Saves.Save("Volume", 2);
                data.Saves.Save("Name", "Mina");
                data.Saves.Delete("Token");
                Assert.Equal(("Mina", 2, false), (data.Saves.Load("Name", ""), data.Saves.Load("Volume", 0), data.Saves.Exists("Token")));
                Assert.DoesNotContain("secret", File.ReadAllText(Saves));
                Assert.False(data.Saves.HasRoom);
            }
            Assert.Contains("The disk takes no saves", Assert.Single(_warnings));
            data.Saves.Save("Port", 7777);
            Assert.Contains("Mina", File.ReadAllText(Saves));
            Assert.True(data.Saves.HasRoom);
        }
        using (var data = Open())
            Assert.Equal(("Mina", 2, false), (data.Saves.Load("Name", ""), data.Saves.Load("Volume", 0), data.Saves.Exists("Token")));
        Assert.Single(_warnings);
    }

    [Fact]
    public void A_copy_that_the_disk_could_not_take_whole_gives_its_room_back()
    {
        Assert.Throws<IOException>(() => PrivateFiles.Replace(Saves, static _ => throw new IOException("No space left.")));
        Assert.Empty(_folder.GetFiles());
    }

    [Theory]
    [InlineData("[\"C\",\"A longer value, killed in the mid", 0)]
    [InlineData("[\"C\",3]", 3)] // Edited by hand.
    public void A_last_line_without_its_end_harms_no_other_also_where_the_file_cannot_be_replaced(string last, int c)
    {
        File.WriteAllText(Saves, $"[\"A\",1]\n{last}");
        Directory.CreateDirectory(Saves + ".new");
        using (Open()) { }
        using (var data = Open()) data.Saves.Save("D", 4);
        Directory.Delete(Saves + ".new");
        _warnings.Clear();
        using (var data = Open()) Assert.Equal((1, c, 4), (data.Saves.Load("A", 0), data.Saves.Load("C", 0), data.Saves.Load("D", 0)));
        Assert.Empty(_warnings);
    }

    [Fact]
    public void Preferences_reach_the_disk_when_saved()
    {
        using (var data = Open())
        {
            data.Preferences.Set("Microphone", "Desk");
            data.Preferences.Set("Upload", 1);
            data.Preferences.Save();
            data.Preferences.Set("Upload", 0);
            Directory.CreateDirectory(Path.Combine(_folder.FullName, "preferences.json.new"));
            data.Preferences.Save();
            Assert.Contains("The preferences last only as long as the program", Assert.Single(_warnings));
            _warnings.Clear();
        }
        using (var data = Open())
            Assert.Equal(("Desk", 1, 7),
                (data.Preferences.Get("Microphone", ""), data.Preferences.Get("Upload", 7), data.Preferences.Get("Microphone", 7)));

        File.WriteAllText(Path.Combine(_folder.FullName, "preferences.json"), "{ \"Upload\": ");
        using (var data = Open()) Assert.False(data.Preferences.Exists("Upload"));
        Assert.Contains("The preferences were damaged", Assert.Single(_warnings));
    }

    [Fact]
    public void Nobody_else_can_use_the_folder_or_read_what_is_in_it()
    {
        var inner = Path.Combine(_folder.FullName, "own");
        using var data = DataFolder.Open(inner);
        data.Saves.Save("Token", "secret");
        data.Preferences.Save();
        Assert.Contains("Give this one its own with KOVRA_DATA_FOLDER", Assert.Throws<IOException>(() => DataFolder.Open(inner)).Message);
        if (OperatingSystem.IsWindows()) return;
        Assert.Equal("rwx", Rights(inner));
        foreach (var file in Directory.GetFiles(inner)) Assert.Equal("rw-", Rights(file));

        static string Rights(string path)
        {
            var mode = File.GetUnixFileMode(path);
            Assert.Equal(UnixFileMode.None, mode & ~(UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute));
            return $"{Letter(UnixFileMode.UserRead, 'r')}{Letter(UnixFileMode.UserWrite, 'w')}{Letter(UnixFileMode.UserExecute, 'x')}";

            char Letter(UnixFileMode right, char letter) => mode.HasFlag(right) ? letter : '-';
        }
    }

    private string Saves => Path.Combine(_folder.FullName, "saves.jsonl");

    private DataFolder Open() => DataFolder.Open(_folder.FullName);

    private void NoteWarning(LogLevel level, string text)
    {
        if (level == LogLevel.Warning) _warnings.Add(text);
    }

    private sealed class Person
    {
        public string first_name = "";
        public List<string> roles = [];
        public Person? friend;
        public string FullName => first_name;
    }
}

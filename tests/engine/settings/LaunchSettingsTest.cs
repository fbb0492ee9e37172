/*
 * Tests how launch settings are gathered from environment variables, an optional file and built-in
 * defaults. Read feeds SettingsReader a made-up environment, so the machine's own variables play
 * no part, and wrong entries come back as remarks instead of exceptions. The last test holds the
 * documentation to the settings in the code.
 */
using System.Reflection;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class LaunchSettingsTest
{
    [Fact]
    public void Values_come_from_the_environment_then_from_the_file_then_from_the_program()
    {
        var file = Path.GetTempFileName();
        // Covers a comment line and an equals sign with and without spaces. The loss also stands
        // in the environment, whose 7 beats this 5; the delay comes from here alone.
        File.WriteAllText(file, "# A bad evening\nKOVRA_NET_LOSS = 5\nKOVRA_NET_DELAY=80.5\n");
        try
        {
            // "headset " has a small letter and a trailing space and must still be understood.
            // PATH lacks the prefix and is passed over without a remark.
            var settings = Read(("KOVRA_SETTINGS", file), ("KOVRA_NET_LOSS", "7"), ("KOVRA_DEVICE", "headset "),
                ("KOVRA_WINDOW_SIZE", "1920x1080"), ("PATH", "/bin"));
            Assert.Equal((7, 80.5f), (settings.NetLoss, settings.NetDelay));
            // No variable sets XrActive; it follows from the device.
            Assert.Equal((DeviceKind.Headset, true), (settings.Device, settings.XrActive));
            Assert.Equal(new PixelSize(1920, 1080), settings.WindowSize);
            Assert.Equal("Atrium", settings.Room);
            Assert.Empty(settings.Remarks);
        }
        finally { File.Delete(file); }
    }

    /// <summary>
    /// Each row has one mistake and must give exactly one remark. "NaN" would parse as a float and
    /// "0x50" has two whole numbers, yet both are refused.
    /// </summary>
    [Theory]
    [InlineData("KOVRA_BAKEND", "http://x", "which does not exist. Did you mean \"KOVRA_BACKEND\"?")]
    [InlineData("KOVRA_DEVICE", "toaster", "not one of Desktop, LinuxDesktop, Phone, Headset, Editor, Server. It stays Desktop.")]
    [InlineData("KOVRA_PILOT", "maybe", "not 1 or 0. It stays 0.")]
    [InlineData("KOVRA_NET_LOSS", "NaN", "not a number. It stays 0.")]
    [InlineData("KOVRA_WINDOW_SIZE", "0x50", "not a size such as 1280x720. It stays 1280x720.")]
    [InlineData("KOVRA_SETTINGS", "/no/such/file", "settings file cannot be read")]
    public void What_is_wrong_is_left_out_and_explained(string name, string value, string remark) =>
        Assert.Contains(remark, Assert.Single(Read((name, value)).Remarks));

    [Fact]
    public void The_document_lists_every_setting_as_it_is()
    {
        var defaults = new LaunchSettings();
        // Builds a table row from each marked property and its default value. Names, defaults,
        // meanings and order must all match the document, so a changed setting needs a changed row
        // there.
        var actual = (from property in typeof(LaunchSettings).GetProperties()
                      let setting = property.GetCustomAttribute<SettingAttribute>()
                      where setting != null
                      select $"| `{setting.Variable}` | {SettingsReader.Write(property.GetValue(defaults))} | {setting.Meaning} |")
                          .ToArray();
        var listed = File.ReadLines(Repository.File("docs", "launch-settings.md"))
            .Where(line => line.StartsWith("| `KOVRA_", StringComparison.Ordinal)).ToArray();
        // On failure the message holds the whole table, ready to be copied into the document.
        Assert.True(actual.SequenceEqual(listed), $"The table in docs/launch-settings.md should read:\n{string.Join('\n', actual)}");
    }

    private static LaunchSettings Read(params (string Name, string Value)[] environment) =>
        SettingsReader.Read(environment.ToDictionary(variable => variable.Name, variable => variable.Value));
}

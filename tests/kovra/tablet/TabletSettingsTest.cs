/*
 * Checks the settings app of the tablet: its choices, its tabs, the host's commands for the room
 * and the texts in both languages. Each test makes its own room; most then call OpenSettings and
 * press their way through the tabs. AddRoom supplies the rules and the one box that the host's
 * commands act on. Results are read from labels, from the server's world or, for the sound of a
 * phone, from the log.
 */
using Kovra.Engine;
using Kovra.Tests.Interaction;
using Kovra.Tests.Network;
using Kovra.UI;

namespace Kovra.Tests.Tablets;

public class TabletSettingsTest
{
    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void A_host_changes_settings_and_runs_the_room_from_each_kind_of_device(DeviceKind device)
    {
        // The 8 is the limit of users that the status tab shows below as "2/8".
        using var room = new TestRoom(scene: AddRoom, settings: usual => usual with { Arguments = ["7777", "8"] });
        // Jonas starts outside the radius of AddRoom, so that the first gathering has somebody to
        // fetch.
        AdministrationTest.EnterFarAway(room, "Jonas").TakeOutTablet();
        var host = room.Enter("Host", device, admin: true, settings: usual => usual with { Microphones = "Desk=440;Clip=300" });
        OpenSettings(room, host);
        Choose("MicrophoneChoice", "Clip");
        host.Press("Tab_Video");
        Choose("FrameRateChoice", "90 FPS");
        // Read inside host.Do, so that they are the host's values and not those of Jonas or the
        // server.
        Assert.Equal(("Clip", 90), host.Do(() => (ClientSessionManager.MicrophoneDevice, ClientSessionManager.TargetFrameRate)));
        host.Press("Tab_Status");
        Assert.True(host.Reads("Users: 2/8"));

        host.Press("Tab_Admin");
        Expect("Button_Lock", "Unlock All Objects");
        Assert.True(room.Server.Find<NetworkAdminManager>().ObjectsAreLocked);
        Expect("Button_Gather", "Gather complete — teleported 1/1 player(s).");
        // The first press has brought Jonas within the radius, so the second finds nobody to move.
        Expect("Button_Gather", "All players are already nearby.");
        // This press only asks. The room is reset when Question is pressed, which is why nothing
        // may have happened 0.6 seconds later.
        host.Press("Button_Reset");
        room.Seconds(0.6f);
        Assert.False(host.Reads("Room reset")); // What was sorted would be in disorder for everybody.
        Expect("Question", "Room reset complete (1 object(s) restored).");
        host.Press("Button_DeleteAll");
        Assert.Equal("Delete 1 thing for everybody", host.OnTablet<Button>("Question").Text);
        // Long enough for the question to lapse. Had it stayed open, the next press might delete
        // at once, so the box is looked for on the server before the answer is given.
        room.Seconds(6);
        host.Press("Button_DeleteAll"); // That was too long ago: it asks again.
        room.Seconds(0.6f);
        Assert.NotNull(room.Server.Do(() => Search.ByName("Box")));
        Expect("Question", "Deleted 1 grabbable object(s) across all clients.");

        void Choose(string list, string option)
        {
            host.Press(list);
            host.Press(option);
        }

        // The wait covers the way to the server and back. The text is also the message of the
        // assertion, so a failure names the answer that was missing.
        void Expect(string button, string text)
        {
            host.Press(button);
            room.Seconds(0.6f);
            Assert.True(host.Reads(text), text);
        }
    }

    [Fact]
    public void The_button_of_a_second_host_offers_to_unlock_what_the_first_has_locked()
    {
        using var room = new TestRoom(scene: AddRoom);
        var (host, second) = (room.Enter("Host", admin: true), room.Enter("Second", admin: true));
        // The tab is opened before the lock, so its button has to follow the state of the room and
        // not just a press of its own.
        OpenSettings(room, second);
        second.Press("Tab_Admin");
        host.Find<NetworkAdminManager>().RequestToggleLock();
        room.Seconds(0.6f);
        Assert.True(second.Reads("Unlock All Objects") && second.Reads("All objects are locked."));
    }

    [Fact]
    public void A_guest_on_a_phone_can_choose_the_earpiece_but_not_open_the_admin_tab()
    {
        using var room = new TestRoom();
        var mina = room.Enter("Mina", DeviceKind.Phone);
        OpenSettings(room, mina);
        mina.OnTablet<Dropdown>("OutputChoice").Value = 2;
        // The sound of the phone itself cannot be heard in a test, so the calls made for it are
        // looked up in the log.
        Assert.True(room.Logged("setSpeakerphoneOn(False)") && room.Logged("setMode(2)"));
        Assert.False(mina.OnTablet<Button>("Tab_Admin").Interactable);
        mina.SaveTabletPicture("settings of a guest");
    }

    [Fact]
    public void A_computers_sound_stays_on_the_device_that_was_chosen_in_the_lobby()
    {
        using var room = new TestRoom();
        // Announced beforehand, because the choice below cannot be carried out on a computer and
        // is logged as an error.
        room.ExpectError("Failed to set Android audio output");
        var mina = room.Enter("Mina", before: () => ClientSessionManager.AudioDevice = "USB headset");
        OpenSettings(room, mina);
        mina.OnTablet<Dropdown>("OutputChoice").Value = 3;
        // The failed choice leaves the output alone, and the list goes back from 3 to its first
        // entry.
        Assert.Equal(("USB headset", 0), (mina.Do(() => Sound.Output), mina.OnTablet<Dropdown>("OutputChoice").Value));
    }

    [Theory, InlineData("en", "Gather complete"), InlineData("fa", "۱ نفر از ۱ نفر")]
    public void Every_tab_and_the_answers_of_the_server_are_shown_in_the_users_language(string language, string answer)
    {
        using var room = new TestRoom(scene: AddRoom);
        AdministrationTest.EnterFarAway(room, "Jonas");
        var host = room.Enter("Host", admin: true);
        // Loaded before the settings are opened and in the host's world, so that Jonas and the
        // server keep their own language.
        host.Do(() => LocalizationManager.Load(language));
        OpenSettings(room, host);
        host.Press("Tab_Admin");
        host.Press("Button_Gather");
        // The answer comes from the server, yet must appear in the host's language; in the second
        // case even its digits are Persian.
        room.Until(() => host.Reads(answer), mostSeconds: 2);
        foreach (var button in (string[])["Tab_Audio", "Tab_Video", "Tab_Admin", "Tab_Status", "Tab_Help", "Tab_About", "Button_Stickers"])
        {
            host.Press(button);
            room.Seconds(0.6f);
            host.SaveTabletPicture($"{language} {button}");
            // Amounts of memory are put together from numbers while running, so a digit from 0 to
            // 9 would betray text that was not translated.
            if (language == "fa" && button == "Tab_Status") Assert.DoesNotContain(host.OnTablet<Label>("Memory").Text, char.IsAsciiDigit);
        }
    }

    /// <summary>
    /// A unit begins exactly at its power of 1024: 1023 is still in bytes, 1536 / 1024 gives 1.5
    /// KB. Bytes have no decimals, KB and MB one, GB two.
    /// </summary>
    [Theory]
    [InlineData(0, "0 B"), InlineData(1023, "1023 B"), InlineData(1536, "1.5 KB")]
    [InlineData(1 << 20, "1.0 MB"), InlineData(1 << 30, "1.00 GB")]
    public void Sizes_are_written_in_the_largest_unit(long bytes, string text) => Assert.Equal(text, TabletStatusLines.FormatBytes(bytes));

    /// <summary>
    /// Gathering is switched on with a radius of 5. The single box is the "1" in the questions and
    /// answers about resetting and deleting.
    /// </summary>
    private static void AddRoom()
    {
        new SceneObject("Rules").Add<KovraRoomSettings>(rules => rules.enableAdminGatherTeleport = true).adminGatherTeleportRadius = 5;
        Things.AddBox(x: -3);
    }

    /// <summary>
    /// The tablet must not be in hand yet, as TakeOutTablet would put it away.
    /// </summary>
    private static void OpenSettings(TestRoom room, Person person)
    {
        person.TakeOutTablet();
        person.OpenApp("Settings");
        room.Frames(2);
    }
}

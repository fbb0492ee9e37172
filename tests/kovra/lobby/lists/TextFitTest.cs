/*
 * Walks through the lobby in two languages and looks for texts that are cut off or stick out of
 * their place. Tour is one continuous way: each step starts from the screen that the step before
 * left, so its order matters. After each step On_every_panel_each_text_has_room waits for the part
 * named there and gathers the paths from CrampedTexts. The faults are reported together at the
 * end, along with a check that no panel was left out.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Lists;

public sealed class TextFitTest(LobbyServices services) : SignedInTest(services)
{
    /// <summary>
    /// Put into each status line in turn, as a line that is empty during the tour would fit
    /// anywhere.
    /// </summary>
    private const string LongStatus = "The room could not be loaded. Check your connection and try again.";

    /// <summary>What is to be seen, and the way there from the line before.</summary>
    private static readonly (string Shown, Action<TestLobby> Go)[] Tour =
    [
        ("Dashboard_Panel", _ => NotificationManager.Instance!.ShowNotification(Texts.Of("Failed to parse response"))),
        ("Space_1", lobby => lobby.Click("Spaces_Button")),
        ("AddRoomSpace_Panel/Scroll View/Viewport/Content/Template_3", lobby => lobby.Click("Button_AddSpace")),
        ("RoomList_Panel/Empty", lobby => Show(lobby, "RoomList_Panel", "RoomList_Panel/Empty")),
        ("JoinMeeting_Panel", lobby => Show(lobby, "JoinMeeting_Panel")),
        ("AddMetting_Panel/Scroll View/Viewport/Content/Template_3", lobby => lobby.Click("Button_CreateMeeting")),
        ("MySpaces", lobby => lobby.Click("UseSpace")),
        ("MeetingCode_Panel", lobby => Show(lobby, "MeetingCode_Panel")),
        ("Avatar_1", lobby => lobby.Screens.OpenAvatarPanel()),
        ("AvatartSelection_Panel/Empty", lobby => lobby["AvatartSelection_Panel/Empty"].ActiveSelf = true),
        ("General", lobby => lobby.Click("Settings")),
        ("Display", lobby => lobby.Click("Display_Button")),
        ("Sound", lobby => lobby.Click("Sound_Button")),
        ("Verification_Panel", lobby => Show(lobby, "Verification_Panel")),
        ("Login", lobby => Show(lobby, "AuthPanel")),
        ("Register", lobby => lobby.Click("ShowRegister_Button")),
        ("Resuming", lobby => lobby["Resuming"].ActiveSelf = true),
        ("LoadingPanel", ShowEndOfLoading),
        ("UpdatePanel/Cover", lobby => lobby["UpdatePanel/Cover"].ActiveSelf = true),
    ];

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void On_every_panel_each_text_has_room(int language)
    {
        // The language is set before the client starts, so that its texts are made in it from the
        // beginning.
        var lobby = SignIn(before: () => ClientSessionManager.LanguageIndex = language);
        lobby["Wallpaper"].ActiveSelf = false; // It has no text, and takes the longest to draw.
        // One panel after the other is struck from unseen as it becomes active. A panel added to
        // the lobby without a step in Tour is left over and fails the test.
        var (cramped, unseen) = (new SortedSet<string>(), lobby.Screens.panels.ToHashSet());
        foreach (var (shown, go) in Tour)
        {
            go(lobby);
            lobby.Until(() => lobby.Shows(shown), shown);
            lobby.World.Seconds(0.3f); // A section of the settings slides in.
            unseen.RemoveWhere(panel => panel!.Active);
            // The same text may be cramped at several steps, and the set names its path once.
            cramped.UnionWith(CrampedTexts(lobby["Canvas"]));
        }
        Assert.True(cramped.Count == 0, $"No room for the text of:\n{string.Join('\n', cramped)}");
        Assert.Empty(unseen);
    }

    private static IEnumerable<string> CrampedTexts(SceneObject canvas)
    {
        foreach (var status in canvas.FindAllInChildren<Label>().Where(label => label.Name == "Status")) status.Text = Texts.Of(LongStatus);
        // Drawing comes after the status texts are set and before anything is measured, so that
        // the measures belong to the new texts.
        canvas.Find<Canvas>()!.Draw();
        return canvas.FindAllInChildren<Graphic>().Where(IsCramped).Select(graphic => graphic.SceneObject.Path);
    }

    /// <summary>
    /// A label or control fails when its own text is cut or when its box leaves its parent. Other
    /// graphics carry no text and pass.
    /// </summary>
    private static bool IsCramped(Graphic graphic) => graphic switch
    {
        Label label => label.Shaped.IsCut || SticksOut(label.Rect),
        Control control => control.IsTextCut || SticksOut(control.Rect),
        _ => false,
    };

    /// <summary>A list gives a widget the size that its text asks for, even where the list itself is smaller.</summary>
    private static bool SticksOut(RectTransform widget)
    {
        var parent = (RectTransform)widget.Parent!;
        // The widget's lower corner, in the parent's coordinates and counted from the parent's own
        // lower corner. Spare is then the smaller gap of the two sides on each axis. A widget 98
        // wide that starts at 4 in a parent 100 wide has gaps of 4 and -2, so it sticks out, while
        // one of 97 has -1 and still passes.
        var low = parent.ToLocalPoint(widget.ToWorldPoint(new(widget.Rect.Position, 0))).AsVector2() - parent.Rect.Position;
        var spare = Vector2.Min(low, parent.Rect.Size - low - widget.Rect.Size);
        return spare.X < -1 || spare.Y < -1;
    }

    /// <summary>
    /// Goes to a panel directly where the tour has no button for it, and can bring up a part that
    /// is hidden until some state calls for it.
    /// </summary>
    private static void Show(TestLobby lobby, string panel, string? hiddenPart = null)
    {
        lobby.Navigation.NavigateTo(panel, true);
        if (hiddenPart != null) lobby[hiddenPart].ActiveSelf = true;
    }

    private static void ShowEndOfLoading(TestLobby lobby)
    {
        lobby.Screens.ShowAddressableLoading("rooms/auditorium", null);
        // Full progress brings up what the panel says at the end of loading, and that is the text
        // to be measured.
        lobby.Screens.UpdateLoadingProgress(1);
    }
}

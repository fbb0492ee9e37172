using Kovra.Engine;

namespace Kovra.Tests.Lists;

public sealed class TextFitTest(LobbyServices services) : SignedInTest(services)
{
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
        var lobby = SignIn(before: () => ClientSessionManager.LanguageIndex = language);
        lobby["Wallpaper"].ActiveSelf = false; // It has no text, and takes the longest to draw.
        var (cramped, unseen) = (new SortedSet<string>(), lobby.Screens.panels.ToHashSet());
        foreach (var (shown, go) in Tour)
        {
            go(lobby);
            lobby.Until(() => lobby.Shows(shown), shown);
            lobby.World.Seconds(0.3f); // A section of the settings slides in.
            unseen.RemoveWhere(panel => panel!.Active);
            cramped.UnionWith(CrampedTexts(lobby["Canvas"]));
        }
        Assert.True(cramped.Count == 0, $"No room for the text of:\n{string.Join('\n', cramped)}");
        Assert.Empty(unseen);
    }

    private static IEnumerable<string> CrampedTexts(SceneObject canvas)
    {
        var labels = canvas.FindAllInChildren<Label>();
        foreach (var status in labels.Where(label => label.Name == "Status")) status.Text = Texts.Of(LongStatus);
        canvas.Find<Canvas>()!.Draw();
        return labels.Where(label => label.Shaped.IsCut || SticksOut(label.Rect)).Select(label => label.SceneObject.Path)
            .Concat(canvas.FindAllInChildren<Control>().Where(control => control.IsTextCut).Select(control => control.SceneObject.Path));
    }

    /// <summary>A list gives a label the size that it asks for, even where the list itself is smaller.</summary>
    private static bool SticksOut(RectTransform label)
    {
        var parent = (RectTransform)label.Parent!;
        var low = parent.ToLocalPoint(label.ToWorldPoint(new(label.Rect.Position, 0)));
        var room = parent.Rect;
        return low.X < room.X - 1 || low.Y < room.Y - 1 || low.X + label.Rect.Width > room.XMax + 1 || low.Y + label.Rect.Height > room.YMax + 1;
    }

    private static void Show(TestLobby lobby, string panel, string? hiddenPart = null)
    {
        lobby.Navigation.NavigateTo(panel, true);
        if (hiddenPart != null) lobby[hiddenPart].ActiveSelf = true;
    }

    private static void ShowEndOfLoading(TestLobby lobby)
    {
        lobby.Screens.ShowAddressableLoading("rooms/auditorium", null);
        lobby.Screens.UpdateLoadingProgress(1);
    }
}

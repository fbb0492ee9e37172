/*
 * Checks the list of room templates in the form for a new space: when it is requested again, what
 * a return to the form resets, and how it looks as plain rows. Each test starts a client through
 * SignIn, opens the form by way of Screens or Navigation, and lets frames pass with Until before
 * it looks at rows, since they are filled in over time. What the backend was asked is told from
 * the difference between two counts, as its services are shared by the tests of the class.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Lists;

public sealed class RoomTemplatesTest(LobbyServices services) : SignedInTest(services)
{
    private const string Form = "AddRoomSpace_Panel";

    /// <summary>
    /// A kept list serves for less than 24 hours: at 23 its own room "Kept" shows without a
    /// request, at exactly 24 the backend is asked and "Atrium" shows. A negative age puts the time
    /// stamp in the future, and null stores a plain string where a cache object belongs. Both count
    /// as no list at all.
    /// </summary>
    [Theory]
    [InlineData(23, "Kept", 0)]
    [InlineData(24, "Atrium", 1)]
    [InlineData(-48, "Atrium", 1)] // Kept while the clock ran ahead.
    [InlineData(null, "Atrium", 1)]
    public void The_list_is_asked_for_once_a_day_and_when_the_kept_one_cannot_be_read(int? hours, string shown, int requests)
    {
        object kept = hours is { } age
            ? new AssetBundleThumbnailLoader.PersistedRoomsCache
            {
                cachedAtUtcTicks = DateTime.UtcNow.AddHours(-age).Ticks,
                rooms = [new() { id = 1, name = "Kept" }],
            }
            : "damaged";
        // The list has to be in the saves before the client starts, so it is written in the hook
        // that SignIn hands to the new lobby.
        var lobby = SignIn(before: () => World.Current.Data.Saves.Save(AssetBundleThumbnailLoader.RoomsCacheStorageKey, kept));
        var before = Services.Count("getAssetBundleRooms");
        lobby.Screens.OpenCreateSpacePanel();
        // Opened a second time at once, while the first request may still be under way, the panel
        // must not cause another one. The count below therefore stays at 1.
        lobby.Screens.OpenCreateSpacePanel();
        lobby.Until(() => lobby.Panel == Form && lobby.Find<Dropdown>("Server/Choice").Options.Length > 0);
        Assert.Equal(shown, lobby.Find<AssetBundleListItem>("Template_1").bundleNameText!.Text);
        Assert.Equal(requests, Services.Count("getAssetBundleRooms") - before);

        // The pattern also accepts a row that has no indicator, so only an active one keeps the
        // test waiting.
        lobby.Until(() => lobby.Find<AssetBundleListItem>("Template_1").loadingIndicator is not { Active: true });
        lobby.Screens.OpenCreateSpacePanel();
        lobby.Until(() => lobby.Screens.roomListStatusText!.Text == "");
        lobby.Navigation.GoBack();
        Assert.Equal("Dashboard_Panel", lobby.Panel);
    }

    [Fact]
    public void A_form_that_is_left_shows_all_rooms_from_the_first_on_the_next_time_and_none_chosen()
    {
        var lobby = SignIn();
        lobby.Navigation.NavigateTo(Form, true);
        lobby.Until(() => Rows().Count > 0);
        // At the first frame that has rows there is just one. The form is thus left in the middle
        // of filling, and the next visit must still bring the others.
        Assert.Single(Rows());
        lobby.Navigation.GoBack();
        lobby.Navigation.NavigateTo(Form, true);
        lobby.Until(() => Rows().Count > 1 && Rows().TrueForAll(row => row.bundleImage!.Picture != null));

        lobby.World.Seconds(0.2f);
        lobby.Click("Template_2");
        Assert.True(lobby["Template_2/Chosen"].Active);
        var (capacity, list) = (lobby.Find<TextField>("Capacity/Input"), lobby.Find<ScrollView>("Scroll View"));
        Assert.Equal("Made for 40 people", capacity.Placeholder);
        // One is the far end of the list here and zero its start, so the 0 expected after the
        // return means that it was scrolled back.
        list.Position = Vector2.One;
        Assert.Equal(1, list.Position.Y);
        lobby.Click($"{Form}/Back_Button");
        lobby.Navigation.NavigateTo(Form, true);
        Assert.False(lobby["Template_2/Chosen"].Active);
        Assert.Equal("For example, 12 people", capacity.Placeholder);
        Assert.Equal(0, list.Position.Y);

        List<AssetBundleListItem> Rows() => lobby[Form].FindAllInChildren<AssetBundleListItem>();
    }

    [Fact]
    public void Rows_with_descriptions_serve_where_there_are_no_cards()
    {
        var lobby = SignIn();
        // Without a card template the form has only the button template to build from. Both are
        // set before the panel opens, because the rows are made from them then.
        var form = lobby.Find<CreateSpaceUI>(Form);
        (form.assetBundleListItemTemplate, form.selectSpaceButtonTemplate) = (null, Resources.Shipped.Load<Template>("TemplateRow"));
        var grid = form.templateContentParent!.Find<GridLayout>()!;
        (grid.Columns, grid.CellSize) = (1, new(240, 80));
        lobby.Screens.OpenCreateSpacePanel();
        lobby.Until(() => Search.All<SelectSpaceButton>().Count(row => row.roomImage!.Texture != null) >= 4);
        lobby.Click("Template_2");
        lobby.Click("Template_3"); // It is locked.
        // The click on the locked Template_3 neither chooses it nor takes the choice from
        // Template_2, whose limit of 40 is read next.
        var chosen = Assert.Single(Search.All<SelectSpaceButton>(), row => row.selectedIndicator!.Active);
        Assert.Equal("Max: 40", chosen.roomMaxPersonText!.Text);
        Pictures.Save(lobby.Find<Canvas>("Canvas").Draw(), "room templates as rows");
    }
}

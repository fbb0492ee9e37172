/*
 * Checks how KovraApiManager changes the signed-in user, the session's chosen avatar and the
 * avatar catalogue as answers arrive. A test usually scripts the backend by endpoint with Say,
 * runs a call through Await, and then reads the state that the call left behind. Where order
 * matters, Hold keeps an answer back until Release, so that the account can change in between. The
 * manager, the session and the catalogue are reached through static members, so the code under
 * test and the assertions see the same state.
 */
using Kovra.API;
using Kovra.API.Models;

namespace Kovra.Tests.Api;

public sealed class AccountTest : SignedInClient
{
    /// <summary>
    /// Holds neither an id nor a token, so those found after a refresh come from the user who was
    /// there before.
    /// </summary>
    private const string Info = """{"user":{"firstName":"Mina","lastName":"R","roles":["Admin"]},"customer":{"selectedAvatar":2}}""";
    /// <summary>
    /// Of these, the null and the .png are dropped, which leaves 3 and 2 in that order. The ending
    /// counts in capitals too, and the address may stand in url or glbUrl.
    /// </summary>
    private const string Avatars = """[{"id":1,"url":"1.png"},null,{"id":3,"glbUrl":"3.glb"},{"id":2,"url":"2.GLB"}]""";

    /// <summary>
    /// The users that OnUserChanged has announced, in order. The listener is added after the base
    /// constructor has run, so nothing announced there is counted.
    /// </summary>
    private readonly List<User?> _told = [];

    public AccountTest() => Api.OnUserChanged.AddListener(_told.Add);

    private static KovraApiManager Api => KovraApiManager.Instance;

    /// <summary>
    /// An empty body, a user without a token and an empty token all fail, although none has an
    /// error status. The old token stays and no change is announced.
    /// </summary>
    [Theory]
    [InlineData("")]
    [InlineData("""{"user":{"id":2}}""")]
    [InlineData("""{"token":""}""")]
    public void A_login_that_brings_no_token_has_failed(string answer)
    {
        Backend.Say("login", answer);
        Assert.False(Await(Api.LoginAsync("0912", "a password")).IsSuccess);
        Assert.Equal(Token, ClientSessionManager.GetUserToken());
        Assert.Empty(_told);
    }

    [Fact]
    public void A_token_alone_signs_in_somebody_new_not_the_one_before()
    {
        // One token stands at the top and the other within "data"; both places are read.
        Backend.Say("signup", """{"token":"of-lena"}""").Say("emailLogin", """{"data":{"token":"of-jonas"}}""");
        Assert.True(Await(Api.RegisterAsync("Lena", "Berg", "0912", "a password", "")).IsSuccess);
        // The new user has no name or customer, so nothing of the earlier user is carried over.
        // Registering announces nothing; the login below does.
        Assert.True(Api.CurrentUser is { token: "of-lena", first_name: null, customer: null });
        Assert.Empty(_told);

        Assert.True(Await(Api.LoginAsync("a@b.co", "a password")).IsSuccess);
        Assert.Equal("of-jonas", Assert.Single(_told)!.token);
        // A signup that brings a token needs no login after it, and a name with an @ goes to
        // emailLogin instead of login.
        Assert.Equal(["signup", "emailLogin"], Backend.Endpoints);
        Assert.DoesNotMatch("of-lena|of-jonas|a password", Heard.Text);
    }

    [Fact]
    public void A_registration_without_a_token_is_as_good_as_the_login_after_it()
    {
        World.ExpectError("Status: 403");
        // Without a token from signup, the manager logs in with the same number and password, and
        // the result of that login becomes the result of the registration.
        Backend.Say("signup", """{"message":"Made."}""").Say("login", """{"message":"Closed."}""", 403);
        var refused = Await(Api.RegisterAsync("Lena", "Berg", "0912", "a password", ""));
        Assert.True(refused is { IsSuccess: false, Message: "Closed.", ErrorType: ApiErrorType.Authentication, StatusCode: 403 });
        // The caller gets the bare words of the backend, while the last log message also says
        // which of the two steps failed.
        Assert.Equal((false, "Registration succeeded but login failed: Closed."), (Api.LastLogSuccess, Api.LastLogMessage));

        Backend.Say("login", """{"token":"of-lena"}""");
        Assert.True(Await(Api.RegisterAsync("Lena", "Berg", "0912", "a password", "")).IsSuccess);
        Assert.Equal("of-lena", ClientSessionManager.GetUserToken());
    }

    [Fact]
    public void The_user_info_brings_names_roles_catalogue_and_avatar_and_keeps_the_token()
    {
        Backend.Say("getInfo", Info).Say("getAvatarUrls", Avatars);
        Assert.NotNull(Await(Api.LoadUserInfoAsync()));

        Assert.True(Api.CurrentUser is { id: 1, token: Token, FullName: "Mina R", roles: ["Admin"] });
        Assert.Equal([3, 2], ServerAvatarCatalog.GetAll().Select(entry => entry.id));
        // Avatar 2 stands second in the catalogue [3, 2], hence the index 1.
        Assert.Equal((2, "2.GLB", 1), ChosenAvatar);
        Assert.Equal(["getInfo", "getAvatarUrls"], Backend.Endpoints);
    }

    [Theory]
    [InlineData("getInfo")]
    [InlineData("getAvatarUrls")]
    [InlineData("getAvatarUrl/2")]
    [InlineData("setSelectedAvatar")]
    public void An_answer_that_comes_after_a_change_of_account_is_not_given_to_the_next_user(string late)
    {
        // The empty catalogue makes the refresh ask for getAvatarUrl/2 by itself, so that this
        // answer can be late as well.
        Backend.Say("getInfo", Info).Say("getAvatarUrls", "[]").Say("getAvatarUrl/2", "\"2.glb\"")
            .Say("setSelectedAvatar", Info).Hold(late);
        Task work = late == "setSelectedAvatar" ? Api.SetSelectedAvatarAsync(2) : Api.LoadUserInfoAsync();
        // The request has to be under way before the logout, or there would be no late answer to
        // test.
        World.Until(() => Backend.Endpoints.Contains(late));
        Api.Logout();
        Api.CurrentUser = new User { token = "of-jonas", first_name = "Jonas" };
        Backend.Release(late);
        // A task that throws never meets this condition, so a late answer has to be dropped
        // without an exception.
        World.Until(() => work.IsCompletedSuccessfully);

        Assert.True(Api.CurrentUser is { FullName: "Jonas", roles: null, customer: null });
        Assert.False(ClientSessionManager.HasSelectedAvatar);
    }

    [Fact]
    public void A_refresh_that_ends_after_logout_brings_nobody_back()
    {
        Backend.Say("getInfo", Info);
        var refresh = Api.LoadUserInfoAsync();
        Api.Logout();
        Assert.Null(Await(refresh));
        Assert.False(Api.IsAuthenticated);
        // Without a token this is refused with a message of its own, not with an exception.
        Assert.Equal((false, "NoTokenProvided"), Await(Api.SendSmsVerificationAsync()));
    }

    [Fact]
    public void An_avatar_that_the_backend_took_is_worn_also_when_the_refresh_after_it_fails()
    {
        World.ExpectError("Status: 500");
        World.ExpectError("Failed to load user info");
        // The choice counts once setSelectedAvatar has succeeded. Its address then comes from
        // getAvatarUrl/5, and the index is 0 because the catalogue does not hold avatar 5.
        Backend.Say("setSelectedAvatar", "{}").Say("getInfo", "", 500).Say("getAvatarUrl/5", """{"data":"5.glb"}""");
        Assert.True(Await(Api.SetSelectedAvatarAsync(5)).Success);
        Assert.Equal((5, "5.glb", 0), ChosenAvatar);
    }

    [Fact]
    public void A_catalogue_that_cannot_be_loaded_stays_as_it_was()
    {
        World.ExpectError("Status: 404");
        World.ExpectError("Failed to load avatar URLs");
        ServerAvatarCatalog.SetEntries([new() { id = 4, glb_url = "4.glb" }]);
        // Null means that the callback has not run yet; a failed load hands it an empty list, not
        // null.
        List<AvatarUrlEntry>? loaded = null;
        Api.LoadAvatarUrls(entries => loaded = entries);
        World.Until(() => loaded != null);
        Assert.Empty(loaded!);
        Assert.Equal("4.glb", Await(Api.ResolveModelUrlAsync(4)));
    }

    [Fact]
    public void The_catalogue_keeps_its_order_and_falls_back_on_the_own_choice_and_profile()
    {
        // Null and ids below 1 are left out. An upsert appends an unknown id, as 9, and replaces a
        // known one in its place, as 7.
        ServerAvatarCatalog.SetEntries([new() { id = 7 }, null, new() { id = 0 }, new() { id = -3 }, new() { id = 8 }]);
        ServerAvatarCatalog.UpsertEntry(new() { id = 9 });
        ServerAvatarCatalog.UpsertEntry(new() { id = 7, name = "New" });
        Assert.Equal([7, 8, 9], ServerAvatarCatalog.GetAll().Select(entry => entry.id));
        Assert.Equal("New", ServerAvatarCatalog.GetById(7)!.name);

        // Entry 8 has no address of its own, so the chosen one is taken. An address on the legacy
        // host is passed over, whatever its case, and the profile's follows. Avatar 9 is not the
        // chosen one and gets neither.
        Api.CurrentUser = new User { token = Token, customer = new Customer { selected_avatar = 8, profile_glb = "profile.glb" } };
        ClientSessionManager.SetSelectedAvatar(8, "chosen.glb");
        Assert.Equal("chosen.glb", ServerAvatarCatalog.ResolveModelUrl(8));
        ClientSessionManager.SetSelectedAvatar(8, $"https://{ServerAvatarCatalog.LegacyHost.ToUpperInvariant()}/8.glb");
        Assert.Equal("profile.glb", ServerAvatarCatalog.ResolveModelUrl(8));
        Assert.Null(ServerAvatarCatalog.ResolveModelUrl(9));
    }

    /// <summary>
    /// Id, address and index in the catalogue, compared together because they have to change
    /// together.
    /// </summary>
    private static (int, string?, int) ChosenAvatar =>
        (ClientSessionManager.SelectedAvatarId, ClientSessionManager.SelectedAvatarGlbUrl, ClientSessionManager.AvatarIndex);
}

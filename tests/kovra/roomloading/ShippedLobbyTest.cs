/*
 * Clicks through the shipped lobby against a local backend and a local content server, from
 * signing in to the room Atrium and back. The first download is damaged on purpose, so the path
 * leads through the loader's error and a second click on the same button. Listeners on the loader
 * count downloads and errors along the way.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.RoomLoading;

/// <summary>The loader as the shipped lobby sets it up, used with the mouse.</summary>
public sealed class ShippedLobbyTest
{
    private const string Enter = "Button_EnterSpace";

    [Fact]
    public void After_a_bundle_that_stays_wrong_the_button_works_again_and_leads_into_the_room_and_back()
    {
        using var content = new LocalContent();
        using var backend = new LocalBackend(null, "--content", content.Address, "--room", "Atrium=9");
        using var lobby = new TestLobby(backend, settings: usual => usual with { Content = content.Address });
        var loader = AddressableSceneLoader.Instance!;
        var attempts = 0;
        var errors = 0;
        loader.OnDownloadStarted.AddListener((_, _) => attempts++);
        loader.OnError.AddListener((_, _) => errors++);
        lobby.SignIn();
        lobby.Click("Spaces_Button");
        // The catalog has to be loaded before Locate can tell where the room's bundle lies.
        lobby.Until(() => lobby.Panel == "RoomList_Panel" && loader.IsCatalogLoaded);
        var bundle = RemoteContent.Current.Locate("rooms/atrium").First(AddressableSceneLoader.IsRemoteBundleLocation);
        // Two damaged answers use up both attempts of the first click, which therefore ends in one
        // error; the second click gets the bundle whole.
        content.Trouble(new { path = new Uri(bundle.InternalId).AbsolutePath, damage = true, times = 2 });

        lobby.Click("Space_1");
        lobby.Click(Enter);
        lobby.Until(() => errors > 0);
        lobby.World.ExpectError("CRC Mismatch");
        Assert.Equal((2, 1), (attempts, errors));
        Assert.False(lobby.Screens.panelLoading!.Active);

        lobby.Click(Enter);
        lobby.Until(() => NetworkClient.Started);
        Assert.Equal("Atrium", lobby.World.World.Scenes.Active.Name);

        lobby.World.ExpectError("NetworkManager destroyed!");
        loader.ReturnToLobbyScene("Lobby_Windows");
        lobby.Until(() => UiManager.Instance != null);
        lobby.Until(() => lobby.Panel == "Dashboard_Panel");
        // Inactive ones are searched as well, so that no network manager of the room lingers
        // unseen in the lobby.
        Assert.Empty(Search.All<NetworkManager>(alsoInactive: true));
    }
}

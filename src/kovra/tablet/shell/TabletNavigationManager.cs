using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.UI;

/// <summary>Switches between the home page and the apps, fades the stickers in and out, and serves the buttons of the rail.</summary>
public sealed class TabletNavigationManager : Behaviour
{
    public SceneObject? menuPage;
    public List<SceneObject?> allPages = [];
    public Button? homeButton, resetSceneButton, exitButton, stickerButton, muteButton;

    public SceneObject? stickerMenuPanel;
    public float fadeDuration = 0.35f;
    public AnimationCurve fadeInCurve = AnimationCurve.EaseInOut(0, 0, 1, 1);
    public AnimationCurve fadeOutCurve = AnimationCurve.EaseInOut(0, 1, 1, 0);

    public string lobbySceneName = "Lobby_Windows";

    /// <summary>Shows what the mute button asked for last. <see cref="VoiceMuteButton"/> shows what holds.</summary>
    public Image? muteButtonImage;

    /// <summary>Without one it is the voice of the person at this client.</summary>
    public NetworkVoiceChat? voiceChatNetwork;

    private readonly Listening _buttons = new();
    private OpacityGroup? stickerCanvasGroup;
    private Routine? _fade;

    /// <summary>Changes with the request, not with the end of the fade.</summary>
    [NotInScenes] public bool isStickerMenuOpen { get; private set; }

    // ---- pages ----

    public void GoHome()
    {
        Log.Info("🏠 Going to home page");
        CloseStickerMenu();
        foreach (var page in allPages) page.OrNone()?.ActiveSelf = false;
        menuPage?.ActiveSelf = true;
    }

    public void OpenPage(SceneObject? page)
    {
        if (page == null) return;
        Log.Info($"📄 Opening page: {page.Name}");
        CloseStickerMenu();
        foreach (var listed in allPages) listed.OrNone()?.ActiveSelf = listed == page;
        if (menuPage != page) menuPage?.ActiveSelf = false;
    }

    /// <summary>Uncovers the page below, as a player lies over the files. Without one it leads home.</summary>
    public void ClosePage(SceneObject page)
    {
        page.ActiveSelf = false;
        if (!allPages.Exists(listed => listed.OrNone() is { ActiveSelf: true })) GoHome();
    }

    public void RegisterPage(SceneObject? page)
    {
        if (page != null && !allPages.Contains(page)) allPages.Add(page);
    }

    // ---- stickers ----

    public void ToggleStickerMenu()
    {
        if (isStickerMenuOpen) CloseStickerMenu();
        else OpenStickerMenu();
    }

    public void OpenStickerMenu()
    {
        if (isStickerMenuOpen) return;
        Log.Info("🎨 Opening sticker menu (fade in)");
        isStickerMenuOpen = true;
        stickerMenuPanel?.ActiveSelf = true;
        BeginFade();
    }

    public void CloseStickerMenu()
    {
        if (!isStickerMenuOpen) return;
        Log.Info("🎨 Closing sticker menu (fade out)");
        isStickerMenuOpen = false;
        BeginFade();
    }

    private void BeginFade()
    {
        StopRoutine(_fade);
        if (IsActive) _fade = StartRoutine(FadeStickerMenu(isStickerMenuOpen));
        else EndFade();
    }

    private IEnumerator<Wait> FadeStickerMenu(bool comes)
    {
        if (stickerCanvasGroup is not { } group) yield break;
        yield return Wait.For(PanelFade.Run(group, comes, fadeDuration, comes ? fadeInCurve : fadeOutCurve));
        _fade = null;
    }

    private void EndFade()
    {
        _fade = null;
        if (stickerCanvasGroup.OrNone() is { } group) PanelFade.Finish(group, isStickerMenuOpen);
    }

    // ---- voice and the room ----

    public void ToggleMute()
    {
        if (NetworkClient.LocalPlayer == null || (voiceChatNetwork ?? NetworkVoiceChat.Local) is not { } voice) return;
        if (!voice.HasMicrophone && voice.TryMicrophoneAgain() && !voice.IsMuted) return;
        var mutes = !voice.IsMuted;
        voice.CmdSetMute(mutes);
        UpdateMuteUI(mutes);
    }

    public void UpdateMuteUI(bool isMuted) => muteButtonImage?.Color = isMuted ? new Color(1, 0, 0, 1) : new Color(0, 1, 0, 1);

    /// <summary>Connects to the same room server anew, which gives this person a new player.</summary>
    public void ResetScene()
    {
        if (MultiPlatformNetworkManager.singleton is not { } manager) return;
        manager.Disconnect();
        manager.StartClient();
    }

    public void LoadLobbyMenu()
    {
        if (AddressableSceneLoader.Instance is { } loader) loader.ReturnToLobbyScene(lobbySceneName);
        else
        {
            // No routine can wait here: the tablet goes with its player, and that with the manager.
            LobbyNetworkManagerCleanup.DestroyAllNetworkManagers();
            SceneObject.World.Scenes.BeginLoad(lobbySceneName);
        }
    }

    protected override void OnStarted()
    {
        _buttons.To(homeButton?.Clicked, GoHome);
        _buttons.To(resetSceneButton?.Clicked, ResetScene);
        _buttons.To(exitButton?.Clicked, LoadLobbyMenu);
        _buttons.To(stickerButton?.Clicked, ToggleStickerMenu);
        _buttons.To(muteButton?.Clicked, ToggleMute);
        if (muteButton != null) UpdateMuteUI(false);

        stickerCanvasGroup = stickerMenuPanel?.FindOrAdd<OpacityGroup>();
        isStickerMenuOpen = false;
        EndFade();
        GoHome();
    }

    // Putting the tablet away ends a fade half way.
    protected override void OnEnabled()
    {
        if (_fade != null) BeginFade();
    }

    protected override void OnDestroyed() => _buttons.End();
}

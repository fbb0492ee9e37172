/*
 * Tick looks for the local player's voice chat and binds to it, or unbinds when it changes or the
 * connection ends. Presses and releases go through SetPressed, which sends a mute command only
 * when the state changes. The colour is set by the voice chat's own mute event, not by the finger.
 * While nothing is bound, the button is grey and cannot be used.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.UI;

/// <summary>Push-to-talk: the microphone is open while a finger rests on the button. The colour tells what the server says.</summary>
public sealed class VoiceChatButtonManager : Behaviour
{
    public Button? muteButton;
    public Image? buttonImage;
    public Color mutedColor = new(1, 0, 0, 1);
    public Color unmutedColor = new(0, 1, 0, 1);
    public Color disconnectedColor = new(0.5f, 0.5f, 0.5f, 1);

    private NetworkVoiceChat? localVoiceChat;
    private bool _isPressed;

    protected override void OnStarted()
    {
        if (muteButton == null)
        {
            Log.Error("Mute Button is not assigned in VoiceChatButtonManager!");
            Enabled = false;
            return;
        }
        ShowDisconnected();
        var pointers = muteButton.SceneObject.FindOrAdd<PointerEvents>();
        // This listener stays on the button while the behaviour is disabled, so a press then
        // counts as none.
        pointers.Pressed.AddListener(_ => SetPressed(IsActive));
        pointers.Released.AddListener(_ => SetPressed(false));
    }

    protected override void Tick()
    {
        var voice = NetworkClient.Connected ? NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>()?.ResolveNetworkVoiceChat() : null;
        if (voice != localVoiceChat)
        {
            // Unbinding comes first, since it clears the field and greys the button, which would
            // undo a fresh binding.
            Unbind();
            if (voice != null) Bind(voice);
        }
        // No release would come, and the microphone would stay open.
        if (muteButton is not { IsActive: true, IsInteractable: true } || !Input.HasFocus) SetPressed(false);
    }

    /// <summary>
    /// Tick no longer runs to notice a lost press, so the microphone is closed here.
    /// </summary>
    protected override void OnDisabled() => SetPressed(false);

    protected override void OnDestroyed() => Unbind();

    private void Bind(NetworkVoiceChat voice)
    {
        localVoiceChat = voice;
        voice.OnMuteStateChanged.AddListener(ShowMuted);
        // Push-to-talk starts closed, whatever the state was before.
        voice.CmdSetMute(true);
        ShowMuted(true);
        muteButton?.Interactable = true;
        Log.Info("VoiceChatButtonManager: Successfully bound to local player's voice chat component (Push-to-Talk mode).");
    }

    private void Unbind()
    {
        if (localVoiceChat == null) return;
        localVoiceChat.OnMuteStateChanged.RemoveListener(ShowMuted);
        localVoiceChat = null;
        // Reset without a command. A finger still resting there does not open the next voice chat;
        // it has to press again.
        _isPressed = false;
        ShowDisconnected();
        Log.Info("VoiceChatButtonManager: Unbound from local player (Disconnected or Destroyed).");
    }

    private void SetPressed(bool pressed)
    {
        if (pressed == _isPressed) return;
        // Kept even when no command can be sent, so it follows the finger rather than the server.
        _isPressed = pressed;
        if (localVoiceChat.Exists() && NetworkClient.Connected) localVoiceChat.CmdSetMute(!pressed);
    }

    private void ShowMuted(bool muted) => buttonImage?.Color = muted ? mutedColor : unmutedColor;

    private void ShowDisconnected()
    {
        muteButton.OrNone()?.Interactable = false;
        buttonImage.OrNone()?.Color = disconnectedColor;
    }
}

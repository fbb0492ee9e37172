using Kovra.Engine;

/// <summary>Whether keys and clicks are meant for the interface, and so not for the room.</summary>
public static class WindowsInputGate
{
    /// <summary>After Return or Escape a field is still selected, but no longer written into.</summary>
    public static bool IsTypingInUI() => EventSystem.Current?.Selected?.Find<TextField>() is { IsEditing: true };

    public static bool IsPointerOverUI() => !Screen.Current.CursorLocked && EventSystem.Current?.IsPointerOver() == true;

    public static bool IsWorldInputBlocked(Windows_NetworkCharacterController? controller) =>
        IsTypingInUI() || IsPointerOverUI() || Input.HasJustGotFocus || controller.OrNone() is { IsTabletVisible: true };
}

namespace Kovra.Engine;

public enum TextEntryKind { Text, Password, Number }

/// <summary>Where somebody edits text, in pixels of the window from its lower left corner, and what is expected.</summary>
public sealed record TextEntry(Rect Area, TextEntryKind Kind, bool WantsOnScreenKeyboard);

public interface IClipboard
{
    string Text { get; set; }
}

/// <summary>Serves until a window lends the clipboard of the system.</summary>
internal sealed class OwnClipboard : IClipboard
{
    public string Text { get; set; } = "";
}

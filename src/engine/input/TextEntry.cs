namespace Kovra.Engine;

public enum TextEntryKind { Text, Password, Number }

/// <summary>Where somebody edits text, in pixels of the window from its lower left corner, and what is expected.</summary>
public sealed record TextEntry(Rect Area, TextEntryKind Kind, bool WantsOnScreenKeyboard);

/// <summary>What is wished of a phone's own keyboard, and what it covers. Plain data where there is none.</summary>
public sealed class OnScreenKeyboard
{
    /// <summary>A touch beside it only closes it, and does not reach the program.</summary>
    public bool TakesTouchesOutside { get; set; } = true;

    /// <summary>It repeats what is typed in a line of its own.</summary>
    public bool ShowsInputLine { get; set; }

    /// <summary>The pixels that it covers at the foot of the window; 0 while it is away. Set by whoever shows it.</summary>
    public int Height { get; set; }
}

public interface IClipboard
{
    string Text { get; set; }
}

/// <summary>Serves until a window lends the clipboard of the system.</summary>
internal sealed class OwnClipboard : IClipboard
{
    public string Text { get; set; } = "";
}

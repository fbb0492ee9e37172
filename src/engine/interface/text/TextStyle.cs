namespace Kovra.Engine;

public enum TextAlign
{
    /// <summary>Where reading begins: left for English, right for Persian.</summary>
    Start,
    Center,
    End,
    Left,
    Right,
}

/// <summary>How a piece of text looks and where it breaks.</summary>
public sealed record TextStyle
{
    public float Size { get; init; } = Theme.BodyText;
    public bool Bold { get; init; }
    public bool Italic { get; init; }
    public Color Color { get; init; } = Theme.Text;
    public TextAlign Align { get; init; }

    /// <summary>Reads tags such as &lt;b&gt; and &lt;color=#FFB35C&gt;. Leave it off for text from outside.</summary>
    public bool Tags { get; init; }
    public bool Wraps { get; init; } = true;

    /// <summary>Ends with three dots what has no room; else it runs over the edge.</summary>
    public bool Ellipsis { get; init; }
    public float LineHeight { get; init; } = 1;
}

namespace Kovra.Engine;

/// <summary>The look that everything on a canvas shares: calm and warm, on a night-blue ground.</summary>
public static class Theme
{
    public static readonly Color Night = Color.Parse("#12162A");
    public static readonly Color Surface = Color.Parse("#1D2340");
    public static readonly Color Raised = Color.Parse("#2A3158");
    public static readonly Color Line = Color.Parse("#3A4270");
    public static readonly Color Text = Color.Parse("#F3F5FB");
    public static readonly Color QuietText = Color.Parse("#A3ACC8");
    public static readonly Color Accent = Color.Parse("#37D3BE");
    public static readonly Color WarmAccent = Color.Parse("#FFB35C");
    public static readonly Color Danger = Color.Parse("#FF6B6B");
    public static readonly Color Shade = new(0.02f, 0.03f, 0.08f, 0.45f);

    /// <summary>The colours by the names that documents use.</summary>
    public static readonly IReadOnlyDictionary<string, Color> Colors = new Dictionary<string, Color>(StringComparer.OrdinalIgnoreCase)
    {
        ["night"] = Night,
        ["surface"] = Surface,
        ["raised"] = Raised,
        ["line"] = Line,
        ["text"] = Text,
        ["quietText"] = QuietText,
        ["accent"] = Accent,
        ["warmAccent"] = WarmAccent,
        ["danger"] = Danger,
        ["shade"] = Shade,
    };

    public const float PanelCorners = 16;
    public const float ControlCorners = 10;

    /// <summary>Distances are whole multiples of this.</summary>
    public const float Step = 8;

    /// <summary>What a finger still hits.</summary>
    public const float ControlHeight = 44;

    public const float SmallText = 14;
    public const float BodyText = 16;
    public const float LargeText = 20;
    public const float Heading = 28;
    public const float Title = 40;

    /// <summary>How long a control takes to show that it is pointed at or pressed.</summary>
    public const float MotionSeconds = 0.12f;

    public const float DisabledOpacity = 0.45f;

    /// <summary>
    /// The family that letters are taken from, first what is best; the last ones come with Windows. The system fills in what
    /// they lack.
    /// </summary>
    public static readonly string[] Fonts =
    [
        "Vazirmatn", "Noto Sans", "Noto Sans Arabic", "Noto Sans Symbols", "Noto Sans Symbols2", "Noto Color Emoji",
        "Segoe UI", "Segoe UI Symbol", "Segoe UI Emoji",
    ];
}

/*
 * Writes the local time of Source to a label, on enabling and then about once a second. UpdateTime
 * formats on the stack and creates a string only when the text differs.
 */
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Shows the device's local time.</summary>
public sealed class TabletClock : Behaviour
{
    public Label? timeText;
    public bool use24HourFormat = true;
    public bool showSeconds = true;

    private double _nextUpdate;

    [NotInScenes] public TimeProvider Source { get; set; } = TimeProvider.System;

    private string Format => (use24HourFormat, showSeconds) switch
    {
        (true, true) => "HH:mm:ss",
        (true, false) => "HH:mm",
        (false, true) => "hh:mm:ss tt",
        (false, false) => "hh:mm tt",
    };

    public void UpdateTime()
    {
        Span<char> time = stackalloc char[64];
        // If formatting fails, the label keeps its last text.
        if (timeText == null || !Source.GetLocalNow().TryFormat(time, out var length, Format)) return;
        // Must precede the comparison, since the label holds converted digits.
        Texts.UseOwnDigits(time[..length]);
        if (!time[..length].SequenceEqual(timeText.Text)) timeText.Text = new string(time[..length]);
    }

    protected override void OnEnabled() => UpdateTime();

    protected override void Tick()
    {
        // Unscaled time keeps the clock independent of Time.Scale.
        if (Time.UnscaledNow < _nextUpdate) return;
        _nextUpdate = Time.UnscaledNow + 1;
        UpdateTime();
    }
}

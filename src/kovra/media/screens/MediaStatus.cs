using Kovra.Engine;

namespace Kovra.Network;

/// <summary>
/// What a screen or a frame shows while it has no picture: that it is free, that something is on its way, or why it cannot come.
/// Several may share one, and each can take back only what it has put up.
/// </summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class MediaStatus : FollowsLanguage
{
    /// <summary>The bar moves in so many steps, since each draws the canvas anew.</summary>
    private const int ProgressSteps = 25;

    public SceneObject? idle, busy, trouble;
    public Label? busyLine, troubleLine;

    /// <summary>The part of a progress bar that fills. The whole bar is hidden while nothing tells how far it has come.</summary>
    public Image? fill;

    private object? _source;

    public enum Kind { Idle, Busy, Trouble, Content }

    [NotInScenes] public Kind Shown { get; private set; }

    /// <summary>In English; empty unless it is busy or in trouble.</summary>
    [NotInScenes] public string Line { get; private set; } = "";

    public void ShowBusy(object source, string line, float? progress = null)
    {
        Show(source, Kind.Busy, line);
        fill?.Transform.Parent!.SceneObject.ActiveSelf = progress != null;
        fill?.FillAmount = MathF.Floor((progress ?? 0) * ProgressSteps) / ProgressSteps;
    }

    public void ShowTrouble(object source, string line) => Show(source, Kind.Trouble, line);

    /// <summary>Gets out of the way of the picture.</summary>
    public void ShowContent(object source) => Show(source, Kind.Content, "");

    public void Clear(object source)
    {
        if (_source == source) Show(null, Kind.Idle, "");
    }

    protected override void Apply()
    {
        idle.OrNone()?.ActiveSelf = Shown == Kind.Idle;
        busy.OrNone()?.ActiveSelf = Shown == Kind.Busy;
        trouble.OrNone()?.ActiveSelf = Shown == Kind.Trouble;
        if (Shown == Kind.Busy) busyLine.OrNone()?.Text = Texts.Of(Line);
        if (Shown == Kind.Trouble) troubleLine.OrNone()?.Text = Texts.Of(Line);
    }

    private void Show(object? source, Kind kind, string line)
    {
        _source = source;
        if (kind == Shown && line == Line) return;
        Shown = kind;
        Line = line;
        Apply();
    }
}

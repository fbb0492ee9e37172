using Kovra.Engine;

/// <summary>Turns the canvas of its object round for a language that reads from right to left.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class ReadingOrder : FollowsLanguage
{
    protected override void Apply() => Find<Canvas>()?.RightToLeft = Texts.ReadRightToLeft;
}

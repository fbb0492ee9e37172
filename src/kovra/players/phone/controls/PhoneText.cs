using Kovra.Engine;

/// <summary>On a phone, gives the label of its object other words: there are no keys to name.</summary>
public sealed class PhoneText : FollowsLanguage
{
    public string text = "";

    protected override void Apply()
    {
        if (Config.currentRuntimePlatform == CustomRuntimePlatform.Android) Find<Label>()?.Text = Texts.Of(text);
    }
}

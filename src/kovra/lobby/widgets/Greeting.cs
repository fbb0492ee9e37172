using Kovra.Engine;

/// <summary>Greets whoever is signed in, in the label of its object.</summary>
public sealed class Greeting : FollowsLanguage
{
    protected override void Apply() => Find<Label>()?.Text =
        ClientSessionManager.CurrentUser?.first_name is { Length: > 0 } name ? Texts.Of("Hello, {0}", name) : Texts.Of("Hello");
}

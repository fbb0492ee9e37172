using Kovra.Engine;

/// <summary>Greets whoever is signed in, in the label of its object.</summary>
public sealed class Greeting : FollowsLanguage
{
    protected override void Apply()
    {
        var name = ClientSessionManager.UserExist() ? ClientSessionManager.CurrentUser?.first_name : null;
        Find<Label>()?.Text = string.IsNullOrWhiteSpace(name) ? Texts.Of("Hello") : Texts.Of("Hello, {0}", name);
    }
}

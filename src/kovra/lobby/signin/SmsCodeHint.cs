using Kovra.Engine;

/// <summary>
/// Says in the label of its object where the code went. A code that does not come has most often gone to a mistyped number, and
/// nobody would find out.
/// </summary>
public sealed class SmsCodeHint : FollowsLanguage
{
    protected override void Apply()
    {
        var number = ClientSessionManager.UserExist() ? ClientSessionManager.CurrentUser?.customer?.mobile_number : null;
        Find<Label>()?.Text = string.IsNullOrWhiteSpace(number)
            ? Texts.Of("Enter the 5 digits that we have sent by SMS.")
            : Texts.Of("Enter the 5 digits that we have sent to {0}.", number);
    }
}

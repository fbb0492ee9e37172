using Kovra.Engine;

/// <summary>Shows one of the two forms of the first panel: for signing in, or for a new account.</summary>
public sealed class AuthForms : Behaviour
{
    public SceneObject? loginForm, registerForm;

    /// <summary>Stands in their place while a sign-in from before is checked, so that leaving a room does not look like a logout.</summary>
    public SceneObject? resumingCard;
    public OpacityGroup? signInLock;

    /// <summary>On that card: says that the line is away, and offers to sign out.</summary>
    public SceneObject? outOfReachNotice;

    private bool _isResuming, _isOutOfReach;

    /// <summary>The sign-in from before is kept, and checked as soon as the backend can be asked.</summary>
    [NotInScenes]
    public bool IsOutOfReach
    {
        set
        {
            if (_isOutOfReach == value) return;
            _isOutOfReach = value;
            if (value) BeginResuming();
            outOfReachNotice?.ActiveSelf = value;
            // All else on the panels is covered by the card.
            signInLock?.Interactable = value;
        }
    }

    public void ShowLogin() => ChangeForm(registerForm, loginForm);
    public void ShowRegister() => ChangeForm(loginForm, registerForm);

    /// <summary>Who comes back from the settings goes on with a form that was begun; after a logout it is time to sign in.</summary>
    protected override void OnEnabled()
    {
        if (_isOutOfReach) BeginResuming();
        if (_isResuming) return;
        if (registerForm?.FindAllInChildren<TextField>(alsoInactive: true).TrueForAll(field => field.Text == "") == true) ShowLogin();
    }

    protected override void OnCreated()
    {
        if (ClientSessionManager.UserExist()) BeginResuming();
    }

    protected override void Tick()
    {
        if (!_isOutOfReach && signInLock is not { Interactable: false }) EndResuming();
    }

    protected override void OnDisabled() => EndResuming();

    private void BeginResuming()
    {
        _isResuming = true;
        Swap(loginForm, resumingCard);
    }

    private void EndResuming()
    {
        if (_isResuming) Swap(resumingCard, loginForm);
        _isResuming = false;
    }

    private static void ChangeForm(SceneObject? hidden, SceneObject? shown)
    {
        NotificationManager.Instance?.HideTrouble();
        Swap(hidden, shown);
    }

    private static void Swap(SceneObject? hidden, SceneObject? shown)
    {
        hidden?.ActiveSelf = false;
        shown?.ActiveSelf = true;
    }
}

using Kovra.Engine;

/// <summary>Shows one of the two forms of the first panel: for signing in, or for a new account.</summary>
public sealed class AuthForms : Behaviour
{
    public SceneObject? loginForm, registerForm;

    public void ShowLogin() => Swap(registerForm, loginForm);
    public void ShowRegister() => Swap(loginForm, registerForm);

    /// <summary>Who comes back from the settings goes on with a form that was begun; after a logout it is time to sign in.</summary>
    protected override void OnEnabled()
    {
        if (registerForm?.FindAllInChildren<TextField>(alsoInactive: true).TrueForAll(field => field.Text == "") == true) ShowLogin();
    }

    private static void Swap(SceneObject? hidden, SceneObject? shown)
    {
        hidden?.ActiveSelf = false;
        shown?.ActiveSelf = true;
    }
}

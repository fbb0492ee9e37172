using Kovra.Engine;

/// <summary>The eye beside a password: shows it in clear, or hides it again.</summary>
public sealed class PasswordToggle : Behaviour
{
    public TextField? passwordInputField;

    /// <summary>With an image on its object.</summary>
    public Button? toggleButton;
    public Picture? eyeOpenSprite, eyeClosedSprite;
    public bool isVisible;

    // Looked up when needed: a form is also reset before it was ever shown.
    private Image? ButtonImage => toggleButton?.Find<Image>();

    public void Toggle() => SetState(!isVisible);

    public void SetState(bool visible)
    {
        isVisible = visible;
        UpdateState();
    }

    public void UpdateState()
    {
        passwordInputField?.Content = isVisible ? TextContent.Text : TextContent.Password;
        ButtonImage?.Picture = isVisible ? eyeOpenSprite : eyeClosedSprite;
    }

    protected override void OnStarted()
    {
        UpdateState();
        toggleButton?.Clicked.AddListener(Toggle);
    }

    protected override void OnDestroyed() => toggleButton?.Clicked.RemoveListener(Toggle);
}

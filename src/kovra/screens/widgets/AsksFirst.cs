using Kovra.Engine;

/// <summary>
/// On a button for what cannot be undone. The first press asks in the button's own place, and only a second one soon after
/// is meant; it need not leave its place, and a double click counts as one.
/// </summary>
public sealed class AsksFirst : Behaviour
{
    private const double ShortestThought = 0.4;
    private const double Patience = 5;

    /// <summary>Below the button, covering it; says what will go.</summary>
    public Button? question;

    private double _askedAt;

    /// <summary>Pressed, and meant.</summary>
    public ClickEvent Confirmed { get; } = new();

    /// <summary>Words the question anew each time, where it depends on what is there.</summary>
    public Func<string>? Wording { get; set; }

    /// <summary>What to listen to for a button that may ask first.</summary>
    public static ClickEvent? ConfirmedBy(Button? button) => button.OrNone()?.Find<AsksFirst>()?.Confirmed ?? button?.Clicked;

    protected override void OnCreated()
    {
        Find<Button>()?.Clicked.AddListener(Press);
        question?.Clicked.AddListener(Press);
    }

    protected override void Tick()
    {
        if (question is { IsActive: true } && Time.UnscaledNow > _askedAt + Patience) question.SceneObject.ActiveSelf = false;
    }

    protected override void OnDisabled() => question?.SceneObject.ActiveSelf = false;

    private void Press()
    {
        if (question is not { IsActive: true })
        {
            if (Wording != null) question?.Text = Wording();
            question?.SceneObject.ActiveSelf = true;
            _askedAt = Time.UnscaledNow;
        }
        else if (Time.UnscaledNow > _askedAt + ShortestThought)
        {
            question.SceneObject.ActiveSelf = false;
            Confirmed.Invoke();
        }
    }
}

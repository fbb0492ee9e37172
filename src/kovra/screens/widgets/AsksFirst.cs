using Kovra.Engine;

/// <summary>
/// On a button for what cannot be undone. The first press only shows a question, in the same place, and a second one soon after
/// confirms it. A double click counts as one press.
/// </summary>
public sealed class AsksFirst : Behaviour
{
    private const float ShortestThought = 0.4f, Patience = 5;

    /// <summary>Seconds that a frame counts at most. After a longer one, the end of a double click would be an answer.</summary>
    private const float LongestInFrame = ShortestThought / 2;

    /// <summary>Below the button, covering it; says what will go.</summary>
    public Button? question;

    private float _secondsAsked;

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
        if (question is not { IsActive: true }) return;
        _secondsAsked += Math.Min(Time.UnscaledDelta, LongestInFrame);
        if (_secondsAsked > Patience) Withdraw();
    }

    protected override void OnDisabled() => Withdraw();

    private void Press()
    {
        if (question is not { IsActive: true })
        {
            if (Wording != null) question?.Text = Wording();
            question?.SceneObject.ActiveSelf = true;
            _secondsAsked = 0;
        }
        else if (_secondsAsked > ShortestThought)
        {
            Withdraw();
            Confirmed.Invoke();
        }
    }

    private void Withdraw() => question?.SceneObject.ActiveSelf = false;
}

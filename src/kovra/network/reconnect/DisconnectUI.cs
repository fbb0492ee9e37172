/*
 * Drives a panel, a bar and two labels from the events of a `DisconnectCountdownManager`. It
 * subscribes when started and lets go when destroyed; without a manager it only hides the panel. A
 * start event opens the panel and draws the first state through the update handler, and a stop
 * event closes it and empties the bar.
 */
using Kovra.Engine;

/// <summary>Shows how long the client goes on trying to get back into its room.</summary>
public sealed class DisconnectUI : Behaviour
{
    public DisconnectCountdownManager? countdownManager;
    public SceneObject? disconnectPanel;
    public Image? fillImage;

    /// <summary>Two layers of the same message, of which one can lie over the bar.</summary>
    public Label? whiteText, fillText;

    /// <summary>Also the key of its translations.</summary>
    public string messageFormat = "Disconnected! Returning to lobby in {0} ...";

    /// <summary>
    /// The whole wait, by which the bar divides. Read again at each start, so a wait changed since
    /// the last countdown counts.
    /// </summary>
    private float _maxWaitTime;

    protected override void OnStarted()
    {
        disconnectPanel?.ActiveSelf = false;
        if (countdownManager == null) return;
        _maxWaitTime = countdownManager.disconnectWaitTime;
        countdownManager.OnCountdownStarted += HandleCountdownStarted;
        countdownManager.OnCountdownStopped += HandleCountdownStopped;
        countdownManager.OnCountdownUpdated += HandleCountdownUpdated;
    }

    protected override void OnDestroyed()
    {
        if (countdownManager == null) return;
        countdownManager.OnCountdownStarted -= HandleCountdownStarted;
        countdownManager.OnCountdownStopped -= HandleCountdownStopped;
        countdownManager.OnCountdownUpdated -= HandleCountdownUpdated;
    }

    private void HandleCountdownStarted()
    {
        _maxWaitTime = countdownManager!.disconnectWaitTime;
        disconnectPanel?.ActiveSelf = true;
        HandleCountdownUpdated(_maxWaitTime);
    }

    private void HandleCountdownUpdated(float timeLeft)
    {
        if (_maxWaitTime <= 0) _maxWaitTime = countdownManager!.disconnectWaitTime;
        // Rounded up, so 4.2 shows as 5 and 0 appears only once the time is up; a late negative
        // value stays at 0.
        var message = Texts.Of(messageFormat, Math.Max(0, (int)MathF.Ceiling(timeLeft)));
        whiteText?.Text = message;
        fillText?.Text = message;
        // Fills as time runs out: 3 left of 10 gives 0.7. A wait of zero leaves it empty instead
        // of dividing by zero.
        fillImage?.FillAmount = _maxWaitTime > 0 ? 1 - timeLeft / _maxWaitTime : 0;
    }

    private void HandleCountdownStopped()
    {
        disconnectPanel?.ActiveSelf = false;
        fillImage?.FillAmount = 0;
    }
}

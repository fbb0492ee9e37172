using Kovra.Engine;

namespace Kovra.API;

/// <summary>
/// Asks the backend until it answers. A line that is away, and a server on the way with a page of its own, say neither "no" nor
/// "none".
/// </summary>
public sealed class BackendLine
{
    public const string OutOfReach = "Kovra cannot be reached. Trying again…";

    private const float SecondsInSilence = 4, SecondsBetweenTries = 2;

    private int _unanswered;

    public static BackendLine Current => World.Current.Service<BackendLine>();

    /// <summary>None, once nobody wants the answer any more.</summary>
    /// <param name="isNothing">Whether a result may owe its emptiness to the line.</param>
    /// <param name="showOutOfReach">Told true when the wait gets long, and then false at its end.</param>
    public async Task<T?> AskUntilAnswered<T>(
        Func<Task<T>> ask, Func<T, bool> isNothing, Func<bool> isWanted, Action<bool> showOutOfReach)
    {
        var isShown = false;
        try
        {
            while (isWanted())
            {
                var unanswered = _unanswered;
                var answer = ask();
                for (var patience = Time.UnscaledNow + SecondsInSilence; !answer.IsCompleted; await Task.Yield())
                {
                    if (!isWanted()) return default;
                    if (Time.UnscaledNow >= patience) Show();
                }
                var result = await answer;
                // Another request may have been the one without an answer. Then this one is asked once too often.
                if (unanswered == _unanswered || !isNothing(result)) return result;
                Show();
                for (var next = Time.UnscaledNow + SecondsBetweenTries; Time.UnscaledNow < next && isWanted();) await Task.Yield();
            }
            return default;
        }
        finally
        {
            if (isShown) showOutOfReach(false);
        }

        void Show()
        {
            if (isShown) return;
            isShown = true;
            showOutOfReach(true);
        }
    }

    internal void Note<T>(ApiResponse<T> response)
    {
        if (!response.IsSuccess && response.ErrorType is not (ApiErrorType.Authentication or ApiErrorType.Validation)) _unanswered++;
    }
}

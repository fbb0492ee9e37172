using Kovra.Engine;

/// <summary>Repeats the start-up steps for the first minute and a half, since the room loader may be made at any time.</summary>
public sealed class VoiceZoneBootstrapRunner : Behaviour
{
    private const int Attempts = 90;

    protected override void OnStarted() => StartRoutine(Retry());

    private static IEnumerator<Wait> Retry()
    {
        for (var attempt = 0; attempt < Attempts; attempt++)
        {
            VoiceZoneRuntimeBootstrap.Apply();
            yield return Wait.Seconds(1);
        }
    }
}

using Kovra.Engine;

/// <summary>Keeps trying to install realms for the first seconds of the program, in case the network manager comes late.</summary>
public sealed class RealmBootstrapRunner : Behaviour
{
    protected override void OnStarted() => StartRoutine(Retry());

    private static IEnumerator<Wait> Retry()
    {
        for (var attempt = 0; attempt < RealmZoneRuntimeBootstrap.BootstrapRetryCount; attempt++)
        {
            RealmZoneRuntimeBootstrap.Apply();
            if (RealmInterestManagement.Active != null) yield break;
            yield return Wait.Seconds(RealmZoneRuntimeBootstrap.BootstrapRetryIntervalSeconds);
        }
    }
}

/*
 * Turns a key press or a stored request into an object spawned through NetworkObjectSpawner.
 * RequestConfetti just sets a flag; Tick reads it on the local player's copy, tests the right and
 * the cooldown, and then calls Blast.
 */
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using static System.FormattableString;

/// <summary>The confetti of desktops and phones. A key during the cooldown is dropped; a tap on the button waits for its end.</summary>
public sealed class ConffetiBlast : NetworkComponent
{
    public string confettiTemplateName = "ConfettiBlast";

    /// <summary>The blast leaves along its forward axis.</summary>
    public Transform? spawnPoint;

    /// <summary>Seconds.</summary>
    public float cooldownTime = 4;

    private bool triggerRequested;
    private bool _hasToldToWait;
    /// <summary>
    /// Far enough back that the first blast need not wait: at time 0 with a cooldown of 4,
    /// SecondsToWait is -995.
    /// </summary>
    private double lastSpawnTime = -999;

    public double SecondsToWait => lastSpawnTime + cooldownTime - Time.Now;

    public void RequestConfetti() => triggerRequested = true;

    protected override void Tick()
    {
        if (IsLocalPlayer && (triggerRequested || Input.WentDown(Config.confettiKey)) && RoomPermissionHelper.LocalUserCanUseConfetti())
        {
            if (SecondsToWait > 0)
            {
                if (!_hasToldToWait) Log.Warning(Invariant($"⏱️ Confetti on cooldown! Wait {SecondsToWait:F1} more seconds."));
                _hasToldToWait = true;
                // Leaving here skips the reset below, so a tap's flag lives on to the next tick,
                // while a key press has set no flag.
                return;
            }
            Blast();
        }
        triggerRequested = _hasToldToWait = false;
    }

    private void Blast()
    {
        var spawner = NetworkObjectSpawner.Instance;
        if (spawnPoint == null) Log.Error("❌ Spawn Point not assigned in ConffetiBlast!");
        if (spawner == null) Log.Error("❌ NetworkObjectSpawner instance not found in scene!");
        if (spawnPoint == null || spawner == null) return;
        spawner.SpawnObject(confettiTemplateName, spawnPoint.Position, spawnPoint.WorldRotation);
        // Reached after a spawn call, so a missing spawn point or spawner starts no cooldown.
        lastSpawnTime = Time.Now;
        Log.Info($"🎉 Confetti spawned! Next available in {cooldownTime} seconds.");
    }
}

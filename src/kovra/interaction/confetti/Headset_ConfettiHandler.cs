/*
 * Runs the confetti tool that a headset's user takes in hand. ToggleTool shows or puts away the
 * tool and reports it through playerRig; UpdateToolActiveState then stores the state in a synced
 * property, whose hook shows or hides the tool. While the tool is active and grabbed, Tick turns
 * trigger pulls into TriggerConfetti, which asks for the spawn by a command.
 */
using Kovra.Engine;
using Kovra.Netcode;
using static System.FormattableString;

/// <summary>The confetti popper of a headset: one blast for each pull of the trigger. Its commands are those of the player.</summary>
public sealed partial class Headset_ConfettiHandler : HeadsetTool
{
    public string confettiTemplateName = "ConfettiBlast";
    public SceneObject? confettiToolObject;
    public Transform? toolSpawnPoint;

    /// <summary>The blast leaves along its forward axis.</summary>
    public Transform? effectSpawnPoint;

    /// <summary>Seconds.</summary>
    public float cooldownTime = 4;
    public float triggerThreshold = 0.5f;

    private double lastSpawnTime = -999;
    private bool wasTriggerPressed;

    [Synced(Hook = nameof(OnToolActiveChanged))] public partial bool isToolActive { get; private set; }

    public override bool IsOut => isToolActive;
    protected override SceneObject? Tool => confettiToolObject;
    protected override Transform? SpawnPoint => toolSpawnPoint;

    public override void ToggleTool()
    {
        // The tool object's own visibility decides; the synced state stands in when no object is
        // assigned.
        var isOn = confettiToolObject?.ActiveSelf ?? isToolActive;
        // The && binds tighter than the ||, so the right is needed to take the tool out but not to
        // put it away.
        if (playerRig == null || !IsLocalPlayer || !isOn && !RoomPermissionHelper.LocalUserCanUseConfetti()) return;
        if (isOn) PutAway();
        else Recall();
        playerRig.CmdSetConfettiToolActive(!isOn);
    }

    /// <summary>On the server, after the player has tested the right.</summary>
    public void UpdateToolActiveState(bool active)
    {
        isToolActive = active;
        Show(active);
    }

    public void OnActivate() => TriggerConfetti();

    protected override void Tick()
    {
        if (!isToolActive || !IsGrabbed) return;
        var isPressed = GetTriggerValue() > triggerThreshold;
        // Fires on the rising edge: with a threshold of 0.5, readings of 0.4, 0.6 and 0.9 give one
        // blast, at 0.6. The value must fall to 0.5 or lower before the next.
        if (isPressed && !wasTriggerPressed) TriggerConfetti();
        wasTriggerPressed = isPressed;
    }

    protected override void OnGrabbed()
    {
        // Tick does not follow the trigger while the tool is not held, so the old reading is
        // forgotten here. A trigger already pulled at the grab counts as a new pull.
        wasTriggerPressed = false;
        Log.Info($"[Headset_ConfettiHandler] Confetti tool grabbed by hand index: {GrabbingHandIndex}");
    }

    protected override void OnReleased() => Log.Info("[Headset_ConfettiHandler] Confetti tool released.");

    protected override void OnThrownAway()
    {
        isToolActive = false;
        playerRig?.CmdSetConfettiToolActive(false);
        Log.Info("[Headset_ConfettiHandler] Confetti thrown away → deactivated until recalled");
    }

    private void OnToolActiveChanged(bool oldVal, bool newVal) => Show(newVal);

    private void TriggerConfetti()
    {
        if (playerRig == null || !IsLocalPlayer || !RoomPermissionHelper.LocalUserCanUseConfetti()) return;
        // The pattern tests the rest of the cooldown and names it: a blast at 10 with a cooldown
        // of 4 leaves 1.5 seconds at 12.5.
        if (lastSpawnTime + cooldownTime - Time.Now is > 0 and var seconds)
        {
            Log.Warning(Invariant($"Confetti on cooldown! Wait {seconds:F1} more seconds."));
            return;
        }
        var mouth = effectSpawnPoint ?? Transform;
        Log.Info($"Triggering Confetti: {confettiTemplateName} at {mouth.Position}");
        playerRig.CmdSpawnConfetti(confettiTemplateName, mouth.Position, mouth.WorldRotation);
        lastSpawnTime = Time.Now;
        Log.Info($"Confetti spawned! Next available in {cooldownTime} seconds.");
    }
}

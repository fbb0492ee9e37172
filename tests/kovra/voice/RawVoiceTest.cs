/*
 * Runs the raw-sample voice component in a room whose player templates have been replaced before
 * anybody enters. It follows one speaker through the listener's copy, which is first heard, then
 * hidden until its queue overflows, then shown again and at last muted.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests;

public sealed class RawVoiceTest
{
    [Fact]
    public void Raw_samples_are_heard_twice_as_loud_also_after_the_speaker_was_hidden_and_not_once_muted()
    {
        using var room = new TestRoom(scene: UseRawPlayers);
        var mina = room.EnterSpeaking("Mina", "Desk=1850");
        // Jonas has no microphone, so his entering logs this error, and it has to be announced
        // beforehand.
        room.ExpectError("No microphone detected!");
        var jonas = room.Enter("Jonas");
        var own = mina.Do(() => NetworkClient.LocalPlayer!.Find<NetworkVoiceChatOLDDD>()!);
        var heard = jonas.Copy(own);
        var ears = new Ears(room, jonas);
        Assert.Equal(2 * VoiceKit.ToneRms, ears.Listen(1).Left, 0.05f);
        Assert.True(room.Logged("Microphone initialized: Desk"));
        room.Until(() => heard.IsSpeaking, mostSeconds: 0.5f);

        jonas.Do(() => heard.SceneObject.ActiveSelf = false);
        room.Seconds(3.5f);
        Assert.True(room.Logged("Voice queue overflow! Clearing old clips."));
        jonas.Do(() => heard.SceneObject.ActiveSelf = true);
        room.Until(ears.HearAnything, mostSeconds: 0.2f);

        mina.Do(() => own.CmdSetMute(true));
        room.Seconds(3.5f);
        // The tuple is filled from left to right: both flags are read before the half second of
        // listening, which must be exactly silent.
        Assert.Equal((true, false, 0), (heard.IsMuted, heard.IsSpeaking, ears.Listen(0.5f).Left));
    }

    private static void UseRawPlayers()
    {
        var plan = new ObjectPlan("Raw player");
        plan.Add<NetworkObject>();
        plan.Add<NetworkVoiceChatOLDDD>();
        var template = new Template(plan);
        foreach (var row in Search.First<MultiPlatformNetworkManager>()!.runtimePlatforms) row.playerTemplate = template;
    }
}

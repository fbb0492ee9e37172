/*
 * Has a character's own example question spoken into Mina's microphone, and checks that the answer
 * fits and that another player hears neither. Jonas listens in the same room: he hears Mina before
 * and after the question, but not while she holds the key.
 */
using Kovra.Engine;
using Kovra.Npc;

namespace Kovra.Tests.Characters;

/// <summary>With stand-ins that really hear and speak.</summary>
public sealed class SpokenQuestionTest(LocalStandIns service) : IClassFixture<LocalStandIns>
{
    [Theory]
    [InlineData(Talk.Guide, "people see and hear only each other")]
    [InlineData(Talk.Host, "Go through its gate")]
    public void What_a_card_suggests_to_ask_is_answered_aloud_and_nobody_else_hears_either(string character, string fitting)
    {
        Assert.SkipWhen(service.LogText.Contains("Without"), service.LogText);
        var file = Path.GetTempFileName();
        File.WriteAllBytes(file, service.Speak(SuggestedBy(character), "wav"));
        using var talk = new Talk(service, character, microphones: $"Desk={file}");
        File.Delete(file);
        // His own microphone is silent, so it adds nothing to what he hears.
        var jonas = new Ears(talk.Room, talk.Room.Enter("Jonas", settings: usual => usual with { Microphones = "Quiet=0" }));
        talk.Room.Until(jonas.HearAnything);

        // What was said before the press still has to play out at his end.
        talk.Press(0.5f);
        Assert.Equal(0, jonas.Listen(4.5f).Left, 4);
        talk.Release();
        talk.AwaitVoice();
        var head = talk.Character.SceneObject.FindAllInChildren<SkinnedMeshRenderer>()
            .First(skin => skin.Mesh!.FindBlendShape("mouthOpen") >= 0);
        talk.Room.Until(() => head.GetWeight(head.Mesh!.FindBlendShape("mouthOpen")) > 20);
        talk.Room.Until(jonas.HearAnything);

        // With Mina's voice off, whatever Jonas still heard would be the character, which is
        // speaking at this moment.
        talk.Mina.Do(() => talk.Mina.Voice().Enabled = false);
        talk.Room.Seconds(0.6f);
        Assert.Equal((TalkState.Speaking, false), (talk.State, jonas.HearAnything()));
        talk.Finish();
        Assert.Contains(fitting, talk.Character.Answer);
    }

    private static string SuggestedBy(string character)
    {
        // A world of its own, disposed before the room is built; it is prepared before the
        // template is loaded.
        using var world = new TestWorld();
        ProgramStart.Prepare(world.World);
        return Resources.Shipped.Load<Template>(character)!.Instantiate().Find<TalkingCharacter>()!.exampleQuestion;
    }
}

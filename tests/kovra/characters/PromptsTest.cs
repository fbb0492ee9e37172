/*
 * Pins down the texts that the two kinds of character send as instructions, and how replies are
 * prepared for speech. The prompt tests add a component to a new scene object, change its settings
 * and compare the built text. The others pass strings to CascadePrompts and ReplyChunks, where the
 * exact places of the cuts matter.
 */
using System.Security.Cryptography;
using System.Text;
using Kovra.Engine;
using Kovra.Npc;
using Kovra.Npc.GapGpt;
using Kovra.Npc.Realtime;

namespace Kovra.Tests.Characters;

public sealed class PromptsTest : IDisposable
{
    private const string Guide = GapGptPersianPronunciationPrompt.Text;

    /// <summary>
    /// Scene objects need a world. xUnit creates the class anew for each test, so each gets its own
    /// and Dispose ends it.
    /// </summary>
    private readonly TestWorld _test = new();

    public void Dispose() => _test.Dispose();

    /// <summary>
    /// The joiners cannot be seen in an editor or a diff, so the hash of the UTF-8 bytes stands
    /// guard. A deliberate change of the guide needs a new hash here.
    /// </summary>
    [Fact]
    public void No_editor_has_dropped_the_invisible_joiners_of_the_guide() => Assert.Equal(
        "bb7412c3461588710dbb2adcd1c10077a1d14d8e87fea1a2b907e761987cb4e3",
        Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(Guide))));

    [Fact]
    public void The_cascade_prompts_follow_the_settings()
    {
        var npc = new SceneObject("Talin").Add<GapGptVoiceNpc>();
        // A blank guide counts as none and gives way to the built-in one.
        npc.customPersianPronunciationGuide = " ";
        Assert.Equal($"{DefaultPersona.Delivery}\n\n---\nPersian pronunciation rules (follow strictly):\n{Guide}",
            npc.BuildTtsInstructions());
        npc.ttsInstructions = "";
        Assert.Equal(Guide, npc.BuildTtsInstructions());

        npc.agentName = " ";
        // The switch alone is not enough: as long as the custom text is blank, the built prompt is
        // used. In the pattern a dot does not match a line break, so the number of lines is fixed
        // too.
        npc.useCustomInstructions = true;
        Assert.Matches("^تو NPC هستی؛.*\nهویت:\n.*\n\nسبک گفتار:\n.*\n.*\n.*\nحافظه.*\n$", npc.BuildSystemInstructions());
        npc.customInstructions = " Be brief. ";
        Assert.Equal("Be brief.", npc.BuildSystemInstructions());
    }

    /// <summary>
    /// Markup goes, runs of white space become one space, and digits turn into Persian ones. Text
    /// made only of markup leaves nothing to speak.
    /// </summary>
    [Theory]
    [InlineData("Hello **world**\n\n12", "Hello world ۱۲")]
    [InlineData(" *سلام* _ دنیا ", "سلام دنیا")]
    [InlineData("#~`|", "")]
    public void Markup_is_not_spoken(string text, string spoken) => Assert.Equal(spoken, CascadePrompts.PrepareTextForPersianTts(text));

    [Fact]
    public void The_realtime_instructions_hold_the_facts_and_the_latest_turns()
    {
        var npc = new SceneObject("Talin").Add<RealtimeNpcTalker>();
        // The emptied identity and speaking style are replaced by default sentences in the result,
        // while the other two leave no trace.
        npc.agentIdentity = npc.speakingStyle = npc.voiceDeliveryInstructions = npc.persianAccentPrompt = "";
        npc.agentName = "Kian";
        npc.customPronunciationGuide = " Say it so. ";
        npc.persistentFacts = "a\n\n b \n";
        // With a limit of 1, "one" is forgotten, while "why?" with its answer "two" and the later
        // "three" remain.
        npc.maxMemoryTurns = 1;
        npc.chatTemperature = 1.15f;
        npc.Memory.AddMemoryFact(" c ");
        npc.Memory.OnAssistantTranscriptDone("one");
        npc.Memory.OnUserTranscriptDone("why?");
        npc.Memory.OnAssistantTranscriptDone("two");
        npc.Memory.OnAssistantTranscriptDone("three");

        Assert.Equal("""
            You are an in-world voice agent. Stay strictly in character at all times.
            Agent name: Kian
            Identity / backstory:
            You are a helpful NPC in Kovra.

            Speaking rules:
            Reply in clear spoken Persian. Keep answers short.

            Say it so.

            Facts you always remember:
            - a
            - b
            - c
            Recent conversation (use naturally, never read aloud as a list):
            - کاربر: why? | Kian: two
            - Kian: three

            Response style: balanced and natural — mostly direct answers with an occasional light personal touch.
            Never say you are an AI or language model. Speak as Kian.
            """, npc.BuildAgentInstructions());
    }

    /// <summary>
    /// Bars separate the pieces as they arrive and the parts as they are spoken. Marks in a row
    /// stay together, as in "?!", but a dot arriving after a finished "Yes.." becomes a part of its
    /// own, and "3.5" is cut at its dot. With 20, the first 22 letters are cut after the comma, and
    /// the longer rest is not. The space after "Early" comes too soon to be used.
    /// </summary>
    [Theory]
    [InlineData(0, "It is 3.5| m. Really?!| Yes..|. no", "It is 3.|5 m.|Really?!|Yes..|.|no")]
    [InlineData(0, "خوبی؟! آره|. |  ", "خوبی؟!|آره.")]
    [InlineData(20, "A long first part, and| then more than twenty letters", "A long first part,|and then more than twenty letters")]
    [InlineData(20, "Early Thenonewordthatneverends", "Early Thenonewordthatneverends")]
    public void A_reply_is_cut_at_end_marks_and_its_first_part_early(int firstChunkChars, string pieces, string spoken)
    {
        var chunks = new ReplyChunks(firstChunkChars);
        foreach (var piece in pieces.Split('|')) chunks.Add(piece);
        // Hands out the unfinished rest and closes the queue. Without it the reading below would
        // wait without end.
        chunks.Complete();
        Assert.Equal(spoken.Split('|'), chunks.Queue.ReadAllAsync().ToBlockingEnumerable());
    }

    /// <summary>
    /// "One. Two." has exactly 9 letters with its space, so the limit is inclusive. The third
    /// sentence is longer and stands alone.
    /// </summary>
    [Fact]
    public void Short_sentences_share_a_request() => Assert.Equal(["One. Two.", "A longer third.", "Four"],
        ReplyChunks.CoalesceShortSentences(ReplyChunks.SplitReplyIntoSentences("One. Two. A longer third. Four"), 9));
}

namespace Kovra.Launcher;

/// <summary>Sara asks the guide in the garden aloud, and gets a spoken answer.</summary>
internal static class GuideChapter
{
    private const double QuestionSeconds = 2.5;

    public static void Play(Tour tour)
    {
        var question = Path.Combine(tour.Stage.Folder, "question.wav");
        SpokenQuestion.Save(tour.Stage.Servers.Addresses["KOVRA_STAND_INS"], "How do I share my slides?", question);
        var sara = tour.Stage.Open(DemoPerson.Sara, ("KOVRA_MICROPHONES", $"Question={question}"));
        sara.GoTo(DemoSpace.Garden);
        tour.Show(sara, "guide", "The guide waits in the garden");

        sara.Do("press", new { key = "V" });
        WaitFor("Listening");
        // The microphone says it over and over; twice its length holds it whole at least once.
        sara.Wait(2 * QuestionSeconds);
        sara.Do("release", new { key = "V" });
        WaitFor("Speaking");
        tour.Show(sara, "answer", "Sara has asked about her slides");
        WaitFor("Ready");
        var answer = (string?)sara.Do("read", new { @object = "Guide", component = "GapGptVoiceNpc", member = "Answer" });
        if (answer?.Contains("Choose a PDF") != true) throw sara.Process.Failure($"asked about slides, and was told: {answer}");
        tour.Stage.Close(sara);

        void WaitFor(string state) => sara.WaitUntil("Guide", "GapGptVoiceNpc", "State", state);
    }
}

using System.Text.RegularExpressions;

namespace Kovra.StandIns;

/// <summary>Answers questions about Kovra from answers.txt, by key words.</summary>
public static partial class Answers
{
    /// <summary>A character that has looked something up puts it before these words, and the question behind them.</summary>
    private const string QuestionHeading = "پیام کاربر:";

    public sealed record Topic(string[] KeyWords, string English, string Persian);

    public static IReadOnlyList<Topic> Topics { get; } = ReadTopics();

    /// <param name="asked">All that the user said in this conversation; the last is to be answered.</param>
    public static string To(IReadOnlyList<string> asked, string instructions)
    {
        var message = asked.LastOrDefault("").Split(QuestionHeading, 2);
        var question = message[^1].Trim();
        var earlier = asked.SkipLast(1).ToList();
        var inPersian = Words.IsPersian(question) && (instructions == "" || Words.IsPersian(instructions));

        if (AsksAgain().IsMatch(question) && earlier.Count > 0) return Say($"You said: {earlier[^1]}", $"گفتی: {earlier[^1]}");
        if (AsksForName().IsMatch(question))
            return earlier.Select(NameIn).LastOrDefault(name => name != "") is { } known
                ? Say($"Your name is {known}.", $"اسمت {known} است.")
                : Say("You have not told me yet.", "هنوز به من نگفته‌ای.");
        if (NameIn(question) is { Length: > 0 } name) return Say($"Nice to meet you, {name}.", $"خوشبختم، {name}.");
        if (BestTopic(question) is { } topic) return Say(topic.English, topic.Persian);
        if (message.Length > 1 && GoodHit().Match(message[0]) is { Success: true } hit)
            return Say("My notes say: ", "در یادداشت‌هایم آمده: ") + hit.Groups[1].Value.Trim();
        return Say("I do not know that one. I am no language model, so try asking about slides, videos, seats or the tablet.",
            "این را نمی‌دانم. من مدل زبانی نیستم؛ دربارهٔ اسلاید، ویدیو، صندلی یا تبلت بپرس.");

        string Say(string english, string persian) => inPersian ? persian : english;
    }

    /// <summary>The one with the most key words in the question; of equals, the first.</summary>
    private static Topic? BestTopic(string question)
    {
        var words = $" {string.Join(' ', Words.Of(question))} ";
        var best = Topics.MaxBy(Matches)!;
        return Matches(best) > 0 ? best : null;

        int Matches(Topic topic) => topic.KeyWords.Count(key => words.Contains(key.EndsWith('*') ? $" {key[..^1]}" : $" {key} "));
    }

    private static string NameIn(string said) => AsksForName().IsMatch(said) ? "" : TellsName().Match(said).Groups[1].Value;

    private static Topic[] ReadTopics()
    {
        using var reader = new StreamReader(typeof(Answers).Assembly.GetManifestResourceStream("answers.txt")!);
        var lines = reader.ReadToEnd().Split('\n', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);
        return [.. lines.Where(line => line[0] != '#').Chunk(3).Select(topic => new Topic(topic[0].Split(", "), topic[1], topic[2]))];
    }

    [GeneratedRegex("what did i (just )?(ask|say)|چی (پرسیدم|گفتم)", RegexOptions.IgnoreCase)] private static partial Regex AsksAgain();
    [GeneratedRegex("what('s| is) my name|اسم من چی", RegexOptions.IgnoreCase)] private static partial Regex AsksForName();
    [GeneratedRegex(@"(?:my name is|اسم من) (\w+)", RegexOptions.IgnoreCase)] private static partial Regex TellsName();

    /// <summary>A line of what was looked up, with a score of at least one half.</summary>
    [GeneratedRegex(@"^- \((?:0\.[5-9]\d|1\.00)\) (.+)$", RegexOptions.Multiline)] private static partial Regex GoodHit();
}

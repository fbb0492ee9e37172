/*
 * Plays a planned meeting from its form to two returns, one after a killed program and one after
 * leaving. CodeIn carries the code from the panel in Mina's window to what Jonas types, and both
 * returns go through NewestMeeting, which finds the row to join. Player numbers follow who is
 * present: whoever comes back is player 2, so AwaitEachOther can ask for that one in both windows.
 */
using System.Globalization;
using System.Text.RegularExpressions;

namespace Kovra.Launcher;

/// <summary>
/// Mina plans a meeting, and Jonas joins with its code. Her program crashes, and he leaves by a slip of the hand: both find the
/// meeting in their lists.
/// </summary>
internal static partial class PlanChapter
{
    private const string Screen = "Canvas/Screen", Form = $"{Screen}/AddMetting_Panel", Join = $"{Screen}/JoinMeeting_Panel";

    public static void Play(Tour tour)
    {
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        mina.SignIn();
        Plan(mina, "Retrospective");
        tour.Show(mina, "planned", "Mina has planned a meeting");
        var code = CodeIn(mina, $"{Screen}/MeetingCode_Panel");
        Enter(mina, "Button_JoinNow");

        jonas.SignIn();
        jonas.Click("Meetings_Button");
        jonas.Click($"{Join}/Code/Digit 1");
        jonas.Type(code);
        tour.Show(jonas, "code", "Jonas types its code");
        Enter(jonas, "Button_JoinMeeting");
        AwaitEachOther(mina, jonas);

        mina.Process.Kill();
        tour.Stage.Close(mina);
        // Her old player must be gone first, or the later wait for player 2 could be met by it.
        jonas.Do("wait", new { @object = Visitor.Player(2), gone = true });
        // Tour keeps the killed visitor behind its Mina property, so from here on only this local
        // variable holds the running one.
        mina = tour.Stage.Open(DemoPerson.Mina);
        mina.Click("Meetings_Button");
        var join = $"{NewestMeeting(mina)}/Join";
        tour.Show(mina, "list", "She finds it in her list");
        Enter(mina, join);
        AwaitEachOther(mina, jonas);

        jonas.Leave();
        jonas.Click("Meetings_Button");
        join = $"{NewestMeeting(jonas)}/Join";
        tour.Show(jonas, "joined-before", "He finds it in his, too");
        Enter(jonas, join);
        mina.WaitForAvatar(Visitor.Player(2), DemoPerson.Jonas.Avatar);
        mina.LookAt(Visitor.Player(1), Visitor.Player(2));
        tour.Show(mina, "together", "Both are back");
    }

    private static void Plan(Visitor visitor, string name)
    {
        visitor.Click("Meetings_Button");
        visitor.Click("Button_CreateMeeting");
        visitor.Click($"{Form}/Input/Name_InputField");
        visitor.Type(name);
        visitor.Click($"{Form}/Input/Name_InputField (1)");
        // The time is one hour ahead in UTC, in a format that does not change with the machine's
        // culture.
        visitor.Type(DateTime.UtcNow.AddHours(1).ToString("yyyy-MM-dd HH:mm", CultureInfo.InvariantCulture));
        visitor.Click("Template_2");
        visitor.Click($"{Form}/Button_Register");
        visitor.WaitFor("Button_JoinNow");
    }

    private static void Enter(Visitor visitor, string button)
    {
        visitor.Click(button);
        visitor.Arrive();
    }

    private static void AwaitEachOther(params Visitor[] visitors)
    {
        foreach (var visitor in visitors) visitor.WaitFor(Visitor.Player(2));
    }

    private static string CodeIn(Visitor visitor, string panel) =>
        (string)visitor.Do("read", new { @object = $"{panel}/Code", component = "MeetingCodeInput", member = "Code" })!;

    private static string NewestMeeting(Visitor visitor)
    {
        const string List = $"{Join}/Mine/List/Viewport/Content";
        // At least one row must be there: without any, MaxBy would return null and the path would
        // name no meeting.
        visitor.WaitFor("Meeting_1");
        var rows = MeetingRow().Matches(visitor.Do("tree", new { @object = List })!.ToJsonString()).Select(match => match.Value);
        // Numbers are compared, not text, so Meeting_10 wins over Meeting_9.
        return $"{List}/{rows.MaxBy(row => int.Parse(row.Split('_')[1]))}";
    }

    [GeneratedRegex("Meeting_[0-9]+")]
    private static partial Regex MeetingRow();
}

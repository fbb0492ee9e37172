/*
 * Supplies the sample content of a new database and the texts that tell an operator about it. Fill
 * writes people first, then spaces, then meetings, because the later ones refer to the earlier by
 * number. The constants tie these numbers together, and also point to templates and the server in
 * Catalogue. Accounts builds its list from the same People array that Fill stores, so the printed
 * accounts follow the data.
 */
namespace Kovra.Backend;

/// <summary>The people, spaces and meetings that a new database begins with.</summary>
public static class Demo
{
    /// <summary>For all of them.</summary>
    public const string Password = "kovra-demo";

    /// <summary>
    /// Each must equal the Id of that person below, since owners, creators and invited people are
    /// given by these numbers.
    /// </summary>
    private const int Mina = 1, Jonas = 2, Sara = 3, Arash = 4, Emma = 5, David = 6;
    /// <summary>
    /// Numbers of Catalogue.Templates. The locked template 3 has no constant here, and 0 belongs to
    /// no template, which leaves a space without a room.
    /// </summary>
    private const int Atrium = 1, Garden = 2, Cinema = 4, Playground = 5, Workshop = 6, Unfurnished = 0;
    /// <summary>
    /// The Id of the one entry in Catalogue.Servers.
    /// </summary>
    private const int ThisComputer = 1;

    /// <summary>
    /// The accounts differ in state, which gives several cases to try: Arash has an unverified
    /// number, Emma sets no avatar, David sets no roles, and Sara and Arash have Persian names.
    /// Describe mentions the missing verification and avatar in the printed list.
    /// </summary>
    public static readonly Person[] People =
    [
        new()
        {
            Id = Mina, FirstName = "Mina", LastName = "Rahimi", Username = "mina",
            MobileNumber = "09123456789", Email = "mina@kovra.example",
            JobTitle = "Product lead", Team = "Studio", Roles = ["VIP Admin"], IsSmsVerified = true, IsEmailVerified = true, Avatar = 1,
        },
        new()
        {
            Id = Jonas, FirstName = "Jonas", LastName = "Weber", Username = "jonas",
            MobileNumber = "09120000002", Email = "jonas@kovra.example",
            JobTitle = "Architect", Team = "Studio", Roles = ["Member"], IsSmsVerified = true, Avatar = 2,
        },
        new()
        {
            Id = Sara, FirstName = "سارا", LastName = "کریمی", Username = "sara",
            MobileNumber = "09120000003", Email = "sara@kovra.example",
            JobTitle = "طراح", Team = "Studio", Roles = ["Member", "Enterprise Creator"], IsSmsVerified = true, Avatar = 3,
        },
        new()
        {
            Id = Arash, FirstName = "آرش", LastName = "مرادی", Username = "arash",
            MobileNumber = "09120000004", Email = "arash@kovra.example",
            JobTitle = "مهندس", Roles = ["Member"], IsSmsVerified = false, Avatar = 4,
        },
        new()
        {
            Id = Emma, FirstName = "Emma", LastName = "Clark", Username = "emma",
            MobileNumber = "09120000005", Email = "emma@kovra.example",
            JobTitle = "Teacher", Team = "School", Roles = ["Member"], IsSmsVerified = true,
        },
        new()
        {
            Id = David, FirstName = "David", LastName = "Okafor", Username = "david",
            MobileNumber = "09120000006", Email = "david@kovra.example",
            JobTitle = "Guest speaker", Team = "School", IsSmsVerified = true, Avatar = 6,
        },
    ];

    /// <summary>
    /// No entry names its server; Fill adds it. Where a template is set, Capacity stays within its
    /// MaxPerson: the cinema has 12 of 12, Mina's atrium 12 of 20. Number 5 is also used by one of
    /// the meetings below.
    /// </summary>
    private static readonly Space[] Spaces =
    [
        new()
        {
            Id = 1, Owner = Mina, Name = "Mina's atrium", Description = "Where the team meets.",
            Capacity = 12, Template = Atrium,
        },
        new()
        {
            Id = 2, Owner = Mina, Name = "Quiet garden", Description = "For walks and long talks.",
            Capacity = 20, Template = Garden,
        },
        new()
        {
            Id = 3, Owner = Jonas, Name = "Design review", Description = "Models on the table, sketches on the wall.",
            Capacity = 10, Template = Atrium,
        },
        new()
        {
            Id = 4, Owner = Jonas, Name = "Archive", Description = "Closed for tidying.",
            Capacity = 10, Template = Atrium, IsLocked = true,
        },
        new()
        {
            Id = 5, Owner = Sara, Name = "باغ سارا", Description = "برای گفتگو در هوای آزاد",
            Capacity = 20, Template = Garden,
        },
        new()
        {
            Id = 6, Owner = David, Name = "Kovra plaza", Description = "Open to everybody.",
            Capacity = 40, Template = Garden, IsPublic = true,
        },
        new()
        {
            Id = 7, Owner = Emma, Name = "Future classroom", Description = "Has no room yet.",
            Capacity = 30, Template = Unfurnished,
        },
        new()
        {
            Id = 8, Owner = Mina, Name = "Dome cinema", Description = "Sit back, and be somewhere else together.",
            Capacity = 12, Template = Cinema,
        },
        new()
        {
            Id = 9, Owner = Mina, Name = "Evening fair", Description = "Ride the wheel, and mind the hammer.",
            Capacity = 20, Template = Playground,
        },
        new()
        {
            Id = 10, Owner = Mina, Name = "Generator course", Description = "Learn it by doing it, alone or together.",
            Capacity = 8, Template = Workshop,
        },
    ];

    /// <summary>
    /// A method and not an array, because the times count from the day of the call. It expects
    /// midnight in universal time: called with a Monday, the weekly planning starts on Tuesday at
    /// 09:00 UTC. Each meeting names either a template or a space, and no Id, since the insert
    /// leaves numbering to the database.
    /// </summary>
    private static Meeting[] Meetings(DateTime today) =>
    [
        new()
        {
            Creator = Mina, Name = "Weekly planning", Description = "What comes next?",
            StartsAt = today.AddDays(1).AddHours(9), Code = "123456",
            Template = Atrium, Server = ThisComputer, Invited = [Jonas, Sara],
        },
        new()
        {
            Creator = Sara, Name = "شب شعر", Description = "شعر بخوانیم و گوش کنیم",
            StartsAt = today.AddDays(2).AddHours(17), Code = "246810",
            Space = 5, Server = ThisComputer, Invited = [Mina, Arash],
        },
        new()
        {
            Creator = Jonas, Name = "Board meeting", Description = "Behind closed doors.",
            StartsAt = today.AddDays(3).AddHours(13), Code = "987654",
            Template = Atrium, Server = ThisComputer, Invited = [Mina], IsLocked = true,
        },
    ];

    /// <summary>For whoever starts this service and wants to sign in.</summary>
    public static string Accounts => $"""
        Demo accounts, all with the password "{Password}":
        {string.Join('\n', People.Select(Describe))}
        No SMS is really sent: the code for a new account is always {AccountEndpoints.UsualCode}.
        """;

    /// <summary>For whoever lets other machines in.</summary>
    public const string Warning = """
        WARNING: Whoever reaches this machine can sign in as one of these people, because everybody knows the password.
        This service is for trying Kovra, and no place for secrets.
        """;

    /// <summary>
    /// Meant for a new database, as people and spaces bring their own fixed numbers.
    /// </summary>
    public static void Fill(Database database)
    {
        // After "new", People means the class that stores them; in the loop below it means the
        // array above. Spaces and Meetings have the same double meaning.
        var people = new People(database);
        // One hash for all: each takes a while, and nobody needs to guess this password.
        var password = Passwords.Hash(Password).Result;
        foreach (var person in People) people.Add(person, password);

        var spaces = new Spaces(database);
        // The copy made by "with" gets the server, so the shared array stays as it was.
        foreach (var space in Spaces) spaces.Add(space with { Server = ThisComputer });

        var meetings = new Meetings(database);
        // Date cuts off the time of day. Without it, a start at 15:20 would move the 09:00 meeting
        // to 00:20 a day later.
        foreach (var meeting in Meetings(DateTime.UtcNow.Date)) meetings.Add(meeting);
    }

    /// <summary>
    /// The email is padded to 20 characters so that names line up: Mina's has 18 and gets two
    /// blanks more. A longer one would not be cut, only push its name to the right.
    /// </summary>
    private static string Describe(Person person) =>
        $"  {person.MobileNumber}  {person.Email,-20}  {person.FirstName} {person.LastName}"
        + (person.IsSmsVerified ? "" : ", number not verified")
        + (person.Avatar > 0 ? "" : ", no avatar yet");
}

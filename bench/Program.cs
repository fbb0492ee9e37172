using Kovra.Bench;

if (args is ["crowd", var kind, .. var crowd])
{
    new Crowd(kind, [.. crowd.Select(int.Parse)]).Run(); // A process of people for the server of "netcode".
    return 0;
}

if (args is ["bots", var count, var port])
{
    Bots.Run(int.Parse(count), ushort.Parse(port)); // A process of clients for the room server of "players".
    return 0;
}

// dotnet run -c Release --project bench [subject]
var subjects = new Dictionary<string, Action>
{
    ["animation"] = WalkersBench.Run,
    ["documents"] = TemplateBench.Run,
    ["drawing"] = () => DrawingBench.Run([.. args.Skip(1)]),
    ["engine"] = SceneBench.Run,
    ["interface"] = CanvasBench.Run,
    ["netcode"] = () => RoomLoad.Run([.. args.Skip(1)]),
    ["physics"] = PhysicsBench.Run,
    ["players"] = () => FullRoomBench.Run(args is [_, var bots] ? int.Parse(bots) : 50),
    ["roomloading"] = () => EnteringBench.Run(args.ElementAtOrDefault(1) ?? "Atrium"),
    ["rooms"] = () => RoomsBench.Run([.. args.Skip(1)]),
    ["sound"] = MixingBench.Run,
};
if (args.Length > 0 && !subjects.ContainsKey(args[0]))
{
    Console.Error.WriteLine($"There is no measurement of \"{args[0]}\". There are: {string.Join(", ", subjects.Keys)}.");
    return 1;
}
foreach (var (subject, run) in subjects)
{
    if (args.Length > 0 && subject != args[0]) continue;
    Console.WriteLine($"== {subject}");
    run();
}
return 0;

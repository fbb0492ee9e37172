/*
 * Chooses the role of the process by its arguments: one crowd of clients, the four usual loads, or
 * a single load from three numbers. Anything else gets a hint on the error stream and exit code 1.
 */
using System.Globalization;
using Kovra.Bench;

CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
// Counts exceptions by message as they are thrown, caught ones too. The list is printed at exit
// only with fewer than five arguments, so a crowd, which has six, keeps its output to its report.
var exc = new System.Collections.Concurrent.ConcurrentDictionary<string,int>(); AppDomain.CurrentDomain.FirstChanceException += (_, e) => exc.AddOrUpdate(e.Exception.Message, 1, (_, n) => n + 1); AppDomain.CurrentDomain.ProcessExit += (_, _) => { if (args.Length < 5) foreach (var (k, v) in exc) Console.WriteLine($"{v} {k}"); };
switch (args)
{
    case ["crowd", var port, var first, var count, var people, var speakers]:
        new Crowd(ushort.Parse(port), int.Parse(first), int.Parse(count), int.Parse(people), int.Parse(speakers)).Run();
        return 0;
    case []:
        RoomLoad.PrintHeader();
        foreach (var (people, speakers) in new[] { (200, 0), (500, 0), (500, 50), (1000, 0) }) new RoomLoad(people, speakers, TimeSpan.FromSeconds(10)).Run();
        return 0;
    case [var people, var speakers, var seconds]:
        RoomLoad.PrintHeader();
        new RoomLoad(int.Parse(people), int.Parse(speakers), TimeSpan.FromSeconds(int.Parse(seconds))).Run();
        return 0;
    default:
        Console.Error.WriteLine("Give nothing for the usual rooms, or three numbers: people, how many of them speak, seconds.");
        return 1;
}

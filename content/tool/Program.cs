using System.Diagnostics;
using Kovra.ContentTool;

var fresh = args.Contains("--fresh");
if (args.Any(argument => argument != "--fresh"))
{
    Console.Error.WriteLine("Usage: ./run content [--fresh]\n  Packs what lies in content/ into .build/content, as far as it has changed.\n  --fresh  makes everything anew");
    return 1;
}
var watch = Stopwatch.StartNew();
var mistakes = new ContentBuild(Places.Find()).Run(fresh);
foreach (var mistake in mistakes) Console.Error.WriteLine(mistake);
Console.WriteLine(mistakes.Count == 0 ? $"Content is ready ({watch.Elapsed.TotalSeconds:0.0} s)." : $"{mistakes.Count} mistakes. The content was not packed.");
return mistakes.Count == 0 ? 0 : 1;

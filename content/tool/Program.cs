using System.Diagnostics;
using Kovra.ContentTool;
using Kovra.Engine;

if (args is ["--reference"])
{
    var reference = new ScriptReference(Places.Find());
    File.WriteAllText(reference.File, reference.Make());
    return 0;
}
var fresh = args.Contains("--fresh");
if (args.Any(argument => argument != "--fresh"))
{
    Console.Error.WriteLine("""
        Usage: ./run content [--fresh | --reference]
          Packs what lies in content/ into .build/content, as far as it has changed.
          --fresh      makes everything anew
          --reference  only writes docs/script-reference.md anew
        """);
    return 1;
}
if (!PictureFile.IsUsable(writes: true, out var trouble))
{
    Console.Error.WriteLine(trouble);
    return 1;
}
Log.ToConsole = false; // Mistakes are listed at the end, each once.
var watch = Stopwatch.StartNew();
IReadOnlyList<string> mistakes;
try { mistakes = new ContentBuild(Places.Find(), [.. Maker.All]).Run(fresh); }
catch (Exception failure) when (FirstOf(failure) is IOException or UnauthorizedAccessException)
{
    // A full disk, or a clone that belongs to somebody else.
    Console.Error.WriteLine(FirstOf(failure).Message);
    return 1;
}
foreach (var mistake in mistakes) Console.Error.WriteLine(mistake);
Console.WriteLine(mistakes.Count switch
{
    0 => $"Content is ready ({watch.Elapsed.TotalSeconds:0.0} s).",
    1 => "1 mistake. The content was not packed.",
    var count => $"{count} mistakes. The content was not packed.",
});
return mistakes.Count == 0 ? 0 : 1;

// The makers work side by side, and so fail side by side.
static Exception FirstOf(Exception failure) => failure is AggregateException all ? all.Flatten().InnerExceptions[0] : failure;

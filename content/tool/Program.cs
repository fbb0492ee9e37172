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
var mistakes = new ContentBuild(Places.Find(), [.. Maker.All]).Run(fresh);
foreach (var mistake in mistakes) Console.Error.WriteLine(mistake);
Console.WriteLine(mistakes.Count switch
{
    0 => $"Content is ready ({watch.Elapsed.TotalSeconds:0.0} s).",
    1 => "1 mistake. The content was not packed.",
    var count => $"{count} mistakes. The content was not packed.",
});
return mistakes.Count == 0 ? 0 : 1;

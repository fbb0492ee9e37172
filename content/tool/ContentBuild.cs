namespace Kovra.ContentTool;

/// <summary>Everything from sources to what the content service offers, as far as it has changed.</summary>
internal sealed class ContentBuild(Places places, Maker[] makers)
{
    private const string Bundles = "bundles";

    /// <summary>The answer is what has to be mended; empty when all is well.</summary>
    public IReadOnlyList<string> Run(bool fresh)
    {
        if (fresh) Delete(places.Output);
        Directory.CreateDirectory(places.Output);
        var stamps = new Stamps(Path.Combine(places.Output, "stamps"));
        // What a maker has left behind that is no more would be packed and served for ever.
        foreach (var orphan in stamps.Results.Except([Bundles, .. makers.Select(maker => maker.Folder)])) Clear(orphan, stamps);
        Parallel.ForEach(makers, maker => Make(maker, stamps));
        return Pack(stamps);
    }

    private void Make(Maker maker, Stamps stamps)
    {
        var folder = Path.Combine(places.Output, maker.Folder);
        var stamp = Stamps.Of(maker.Sources.Select(source => Path.Combine(places.Sources, source)));
        var isComplete = maker.IsComplete;
        // What was left out is made as soon as that can be done, and until then nothing is made again.
        var stampOfRest = $"{stamp} without {maker.Program}";
        var isCurrent = stamps.IsCurrent(maker.Folder, stamp) || !isComplete && stamps.IsCurrent(maker.Folder, stampOfRest);
        if (isCurrent && Directory.Exists(folder)) return;
        Clear(maker.Folder, stamps);
        Directory.CreateDirectory(folder);
        maker.Make(folder);
        isComplete &= new DirectoryInfo(folder).EnumerateFiles("*", SearchOption.AllDirectories).All(file => file.Length > 0);
        stamps.Keep(maker.Folder, isComplete ? stamp : stampOfRest);
        Console.WriteLine($"Made {maker.Folder}.");
    }

    private IReadOnlyList<string> Pack(Stamps stamps)
    {
        // Rooms use shipped templates, and name components and shaders of the program, which lies beside this tool.
        var stamp = Stamps.Of([.. places.Packs, .. places.Shipped, AppContext.BaseDirectory]);
        if (stamps.IsCurrent(Bundles, stamp) && File.Exists(places.Catalog)) return [];
        var mistakes = new Packing(places).Run();
        if (mistakes.Count == 0) stamps.Keep(Bundles, stamp);
        return mistakes;
    }

    private void Clear(string result, Stamps stamps)
    {
        stamps.Forget(result);
        Delete(Path.Combine(places.Output, result));
    }

    private static void Delete(string folder)
    {
        if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
    }
}

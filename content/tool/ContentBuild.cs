namespace Kovra.ContentTool;

/// <summary>Everything from sources to what the content service offers, as far as it has changed.</summary>
internal sealed class ContentBuild(Places places)
{
    /// <summary>The answer is what has to be mended; empty when all is well.</summary>
    public IReadOnlyList<string> Run(bool fresh)
    {
        if (fresh && Directory.Exists(places.Output)) Directory.Delete(places.Output, recursive: true);
        Directory.CreateDirectory(places.Output);
        var stamps = new Stamps(Path.Combine(places.Output, "stamps"));
        Make(stamps);
        return Pack(stamps);
    }

    private void Make(Stamps stamps)
    {
        var makers = typeof(Maker).Assembly.GetTypes().Where(type => type.IsSubclassOf(typeof(Maker)) && !type.IsAbstract).Select(type => (Maker)Activator.CreateInstance(type)!);
        var due = from maker in makers
                  let stamp = Stamps.Of(maker.Sources.Select(source => Path.Combine(places.Sources, source)))
                  where !stamps.IsCurrent(maker.Folder, stamp)
                  select (maker, stamp);
        Parallel.ForEach(due.ToArray(), job =>
        {
            var folder = Path.Combine(places.Output, job.maker.Folder);
            if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
            Directory.CreateDirectory(folder);
            job.maker.Make(folder);
            stamps.Keep(job.maker.Folder, job.stamp);
            Console.WriteLine($"Made {job.maker.Folder}.");
        });
    }

    private IReadOnlyList<string> Pack(Stamps stamps)
    {
        const string result = "served/bundles";
        var stamp = Stamps.Of([.. places.Packs, Path.Combine(places.Sources, "resources"), Path.Combine(places.Output, "resources"), Path.Combine(places.Sources, "tool", "packing")]);
        if (stamps.IsCurrent(result, stamp)) return [];
        var mistakes = new Packing(places).Run();
        if (mistakes.Count == 0) stamps.Keep(result, stamp);
        return mistakes;
    }
}

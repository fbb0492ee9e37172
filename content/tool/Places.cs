namespace Kovra.ContentTool;

/// <summary>Where everything lies.</summary>
internal sealed record Places(string Root)
{
    /// <summary>What people write.</summary>
    public string Sources => Path.Combine(Root, "content");

    /// <summary>What this tool makes. It can be deleted at any time.</summary>
    public string Output => Path.Combine(Root, ".build", "content");

    /// <summary>One folder for each bundle, written by hand below the first and made by this tool below the second.</summary>
    public string[] Packs => [Path.Combine(Sources, "packs"), Path.Combine(Output, "packs")];

    /// <summary>What ships with the program, in the same two halves.</summary>
    public string[] Shipped => [Path.Combine(Sources, "resources"), Path.Combine(Output, "resources")];

    /// <summary>What the content service offers.</summary>
    public string Served => Path.Combine(Output, "served");

    /// <summary>The catalog and its bundles. The address holds the name of a kind of device, but all kinds get the same.</summary>
    public string Catalog => Path.Combine(Served, "Android", "catalog.json");

    /// <summary>A folder for each room that has scripts.</summary>
    public string Scripts => Path.Combine(Served, "Lua");

    public static Places Find()
    {
        for (var folder = AppContext.BaseDirectory; folder != null; folder = Path.GetDirectoryName(folder))
            if (File.Exists(Path.Combine(folder, "Kovra.slnx"))) return new Places(folder);
        throw new InvalidOperationException("This tool runs from within the repository.");
    }
}

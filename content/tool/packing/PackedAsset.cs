using Kovra.Engine;

namespace Kovra.ContentTool;

/// <summary>A kind of file as the catalog calls it, and what the program reads it as.</summary>
internal sealed record AssetKind(string Name, Type Type, params string[] Endings);

/// <summary>A file of a bundle that can be asked for by an address.</summary>
/// <param name="Name">Its path without the ending.</param>
internal sealed record PackedAsset(string File, string Name, AssetKind Kind)
{
    private static readonly AssetKind[] Kinds =
    [
        new("Scene", typeof(SceneDocument), ".scene.yaml"),
        new("Template", typeof(Template), ".template.yaml"),
        new("Material", typeof(Material), ".material.yaml"),
        new("Model", typeof(Model), ".glb", ".gltf", ".fbx", ".obj"),
        new("Picture", typeof(Picture), ".png", ".jpg", ".jpeg", ".webp"),
        new("SoundClip", typeof(SoundClip), ".wav", ".ogg"),
    ];

    public string Pack => File[..File.IndexOf('/')];

    public bool IsRoom => Kind.Type == typeof(SceneDocument);

    public string Address => IsRoom ? $"rooms/{Path.GetFileName(Name).ToLowerInvariant()}" : Name;

    public string[] Labels => IsRoom ? ["room", Path.GetFileName(Name)] : [Pack];

    /// <summary>Null for files that only others refer to.</summary>
    public static PackedAsset? Of(string file) =>
        (from kind in Kinds
         from ending in kind.Endings
         where file.EndsWith(ending, StringComparison.Ordinal)
         select new PackedAsset(file, file[..^ending.Length], kind)).FirstOrDefault();
}

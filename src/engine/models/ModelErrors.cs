/*
 * Holds the sentences that tell a sender why a model is refused, and ties them to the technical
 * detail. Refusal puts the detail in brackets behind a sentence, and SentenceOf finds the sentence
 * again by comparing the start of the error with those in All. The wording itself is the key
 * between the two, as no code or number goes with it.
 */
namespace Kovra.Engine;

/// <summary>
/// Why a model cannot be used, or not as it was made: sentences for whoever has sent it, which the languages translate. In an error of
/// <see cref="Model.TryRead"/> more may follow in brackets, for the log.
/// </summary>
public static class ModelErrors
{
    public const string Damaged = "This model is damaged. Export it again, best as GLB.";
    public const string NoModel = "This file is damaged, or is no model that can be shown. GLB, FBX and OBJ work.";
    public const string OldGltf = "This model is in an old version of glTF. Export it again as glTF 2.0.";
    public const string TooComplex = "This model is too complex. Export it with fewer triangles and objects.";
    public const string LargePictures = "The pictures of this model are too large. Export it with smaller ones.";
    public const string NothingToSee = "There is nothing to see in this model.";
    public const string NoFaces = "This model holds only points or lines. Export it with faces.";
    public const string PartMissing = "A file that belongs to this model is missing. Export it as one GLB file.";
    public const string Ktx = "The pictures of this model are compressed as KTX2. Export it with PNG, JPEG or WebP pictures.";
    public const string OtherPictures =
        "The pictures of this model are of a kind that is not known here. Export it with PNG, JPEG or WebP pictures.";
    public const string UnknownExtension =
        "This model needs an extension of glTF that is not known here. Export it without extensions.";
    public const string Draco =
        "This model is compressed with Draco, which cannot be unpacked here. Export it without compression.";
    public const string Grey = "It is in the room, but grey. Export it as GLB to keep its colours.";
    public const string NoLibrary = "This kind of model needs a library that this device lacks. GLB works without it.";

    /// <summary>
    /// A new sentence has to be entered here too, since SentenceOf knows only these and gives
    /// Damaged for an error that starts in another way. The order would matter only if one sentence
    /// began with another: the earlier would win.
    /// </summary>
    private static readonly string[] All =
    [
        Damaged, NoModel, OldGltf, TooComplex, LargePictures, NothingToSee, NoFaces, PartMissing, Ktx, OtherPictures, UnknownExtension,
        Draco, Grey, NoLibrary,
    ];

    /// <summary>Without what is for the log.</summary>
    public static string SentenceOf(string error) =>
        Array.Find(All, sentence => error.StartsWith(sentence, StringComparison.Ordinal)) ?? Damaged;

    /// <summary>
    /// The sentence must come first and unchanged, or SentenceOf misses it. For 5001 objects,
    /// TooComplex is followed by "(It has more than 5,000 objects.)".
    /// </summary>
    internal static InvalidDataException Refusal(string sentence, string detail) => new($"{sentence} ({detail})");
}

using Kovra.Engine;

/// <summary>Somebody who is on show: in the look of avatars, and with a mouth that talks without a voice.</summary>
public sealed class GalleryPerson : Behaviour
{
    private const float SyllablesPerSecond = 3.4f, SentenceSeconds = 4, WidestMouth = 75, WidestJaw = 40;

    private readonly FaceShapes _mouth = new(), _jaw = new();

    public bool Talks { get; set; }

    protected override void OnStarted()
    {
        AvatarMaterialTweaks.ApplyDownloadedAvatarDefaults(SceneObject);
        _mouth.Bind(SceneObject.Skins(), "mouthOpen");
        _jaw.Bind(SceneObject.Skins(), "jawOpen");
    }

    protected override void LateTick()
    {
        var open = Talks ? OpenAt(Time.Now) : 0;
        _mouth.SetWeight(WidestMouth * open);
        _jaw.SetWeight(WidestJaw * open * open);
    }

    /// <summary>0 to 1: syllables of changing stress, and a breath between two sentences.</summary>
    private static float OpenAt(double seconds)
    {
        var syllable = Math.Abs(Math.Sin(seconds * SyllablesPerSecond * Math.PI));
        var stress = 0.7 + 0.3 * Math.Sin(seconds * 7.3);
        var sentence = Math.Clamp(4 * Math.Abs(Math.Sin(seconds / SentenceSeconds * Math.PI)) - 1, 0, 1);
        return (float)(syllable * stress * sentence);
    }
}

using System.Numerics;
using Kovra.Engine;

namespace Kovra.Npc;

/// <summary>
/// Floats over the head of its character. It tells how to ask on this kind of device, has the button to hold, and shows how
/// the conversation stands.
/// </summary>
[Order(-1)]
public sealed class CharacterCard : FollowsLanguage
{
    private const float ShownWithinMetres = 8, LargestScale = 2;

    /// <summary>Of the view, below the state of the microphone.</summary>
    private const float MostOfView = 0.83f, MostOfViewOnPhone = 0.68f;

    /// <summary>From here it is seen at its own size. A phone's screen is small, and its button is for a thumb.</summary>
    private const float ReadingMetres = 3.6f, ReadingMetresOnPhone = 2.6f;
    private const float NearestMetres = 0.3f;

    /// <summary>Degrees. Whoever looks further down reads no card, and it would sink to the knees.</summary>
    private const float LowestLook = 20;

    /// <summary>As a share of the way to the eyes.</summary>
    private const float BeforeForehead = 0.3f;

    private const int LongestAnswer = 240;

    public SceneObject? sheet;
    public RectTransform? plate;
    public Label? title, words;
    public Button? button;

    private TalkingCharacter? _character;
    private HeldByResting? _hold;
    private Talk? _shown;
    private Vector3 _place;
    private float _plateHeight;

    protected override void OnCreated()
    {
        _character = SceneObject.FindInParents<TalkingCharacter>();
        _hold = button?.SceneObject.FindOrAdd<HeldByResting>();
        _place = Transform.LocalPosition;
    }

    protected override void Apply() => _shown = null;

    protected override void Tick() => _character?.IsTalkButtonHeld = _hold is { IsActive: true, IsHeld: true };

    protected override void LateTick()
    {
        if (Camera.Main is not { } eyes || _character == null) return;
        var isShown = Vector3.Distance(eyes.Transform.Position, Transform.Position) < ShownWithinMetres && _character.IsActive;
        sheet?.ActiveSelf = isShown;
        if (!isShown) return;
        Face(eyes);
        var talk = new Talk(_character.State, _character.Answer, _character.IsAlwaysListening, CharacterMicrophone.IsUserMuted);
        if (talk != _shown) Show(_character, talk);
    }

    /// <summary>Parallel to the view, as name tags are, and about as large in it from near and far.</summary>
    private void Face(Camera camera)
    {
        var eyes = camera.Transform;
        var ahead = eyes.Forward.Level();
        if (ahead.LengthSquared() < 0.01f || plate == null) return;
        Transform.LocalPosition = _place;
        Transform.WorldRotation = Rotation.Looking(ahead);
        var depth = Math.Max(NearestMetres, Vector3.Dot(Transform.Position - eyes.Position, Vector3.Normalize(ahead)));
        var isOnPhone = DevicePlatform.Detect() == CustomRuntimePlatform.Android;
        var (reading, most) = isOnPhone ? (ReadingMetresOnPhone, MostOfViewOnPhone) : (ReadingMetres, MostOfView);
        var above = most * depth * MathF.Tan(camera.FieldOfView * Rotation.ToRadians / 2);
        var metresPerUnit = sheet!.Transform.LocalScale.X;
        // An upright window has less room at the sides.
        var widest = 2 * above * camera.PixelSize.X / camera.PixelSize.Y / (plate.Size.X * metresPerUnit);
        var scale = Math.Min(Math.Min(depth / reading, LargestScale), widest);
        Transform.LocalScale = new Vector3(scale);

        // Visitors come right up to a character, and then all that is above its head is out of their sight. The button stays below
        // the finger that holds it, whatever happens to the text meanwhile.
        if (_character is not { IsTalkButtonHeld: true }) _plateHeight = plate.Size.Y * metresPerUnit;
        var highest = eyes.Position.Y + HighestInView(camera, most) * depth - _plateHeight * scale;
        var isLowered = Transform.Position.Y > highest;
        if (isLowered) Transform.Position = Transform.Position with { Y = highest };
        sheet.Find<Canvas>()?.Nearer = isLowered ? BeforeForehead : 0;
    }

    /// <summary>Above the eyes, for each metre before them. Who looks down has less of what is up there in view.</summary>
    private static float HighestInView(Camera camera, float most)
    {
        var half = MathF.Atan(most * MathF.Tan(camera.FieldOfView * Rotation.ToRadians / 2));
        // A head is never still, and the button must be, for a ray.
        if (DevicePlatform.Detect() == CustomRuntimePlatform.Headset) return MathF.Tan(half);
        var down = Math.Clamp(MathF.Asin(-camera.Transform.Forward.Y), 0, LowestLook * Rotation.ToRadians);
        return MathF.Tan(half - down);
    }

    private void Show(TalkingCharacter character, Talk talk)
    {
        _shown = talk;
        var state = talk.State;
        var showsAnswer = state is TalkState.Speaking or TalkState.Ready && talk.Answer != "";
        title?.Text = Texts.Of(character.agentName);
        words?.Text = showsAnswer ? talk.Answer.Truncate(LongestAnswer) : WordsFor(state, character.exampleQuestion);
        words?.Color = state >= TalkState.TooShort ? Theme.WarmAccent : showsAnswer ? Theme.Text : Theme.QuietText;
        button?.Text = state == TalkState.Listening ? Texts.Of("Let go to send")
            : !talk.HearsAll ? HowToAsk(character)
            : Texts.Of(talk.IsUserMuted ? "You are muted" : "I hear all that you say here");
        button?.Interactable = state is not (TalkState.NoKey or TalkState.Offline) && !talk.HearsAll;
    }

    private static string WordsFor(TalkState state, string example) => Texts.Of(state switch
    {
        TalkState.NoKey => "I cannot answer here: no speech service is set up.",
        TalkState.Offline => "I am not connected.",
        TalkState.Connecting => "One moment…",
        TalkState.Listening => "I am listening. Only I hear you now.",
        TalkState.Thinking or TalkState.Speaking => "Let me think…",
        TalkState.TooShort => "That was too short. Keep holding while you speak.",
        TalkState.NotHeard => "I heard nothing. Try again, a little louder.",
        TalkState.NoMicrophone => "I get no sound from you. Check your microphone.",
        TalkState.Failed => "I could not answer just now. Please ask again.",
        _ when example == "" => "Ask me in English.",
        _ => "Ask me in English, for example: “{0}”",
    }, example);

    private static string HowToAsk(TalkingCharacter character) => DevicePlatform.Detect() switch
    {
        CustomRuntimePlatform.Headset => Texts.Of("Point here and hold the trigger"),
        CustomRuntimePlatform.Android => Texts.Of("Touch here, hold and ask"),
        _ => Texts.Of("Hold {0} and ask", character.pushToTalkKey),
    };

    /// <summary>All that the card depends on, besides the language.</summary>
    private readonly record struct Talk(TalkState State, string Answer, bool HearsAll, bool IsUserMuted);
}

/*
 * Keeps a list of recent speakers, each with a time until which the name stays. LateTick drops the
 * expired ones, then notes whoever speaks now, and redraws the label only when somebody came or
 * left.
 */
using Kovra.Engine;

/// <summary>Names those who are heard right now, also when they stand behind the listener.</summary>
public sealed class SpeakerList : Behaviour
{
    private const int MostNames = 3;

    // Bridges the pauses between words.
    private const double SecondsShown = 1;

    public SceneObject? plate;
    public Label? names;

    private readonly List<NetworkVoiceChat> _voices = [];
    private readonly List<Speaker> _speakers = [];

    protected override void LateTick()
    {
        var now = Time.UnscaledNow;
        var hasLeft = _speakers.RemoveAll(static speaker => speaker.Until < Time.UnscaledNow) > 0;
        // Counted after the removal, so a higher count later means a newcomer. Departures alone
        // show only in hasLeft.
        var known = _speakers.Count;
        Search.All(_voices);
        foreach (var voice in _voices)
            if (voice is { IsSpeaking: true, IsLocalPlayer: false, PlayerRoot.playerUsername: { Length: > 0 } name })
                Note(new Speaker(voice, name, now + SecondsShown));
        _voices.Clear();
        if (hasLeft || _speakers.Count != known) Show();
    }

    private void Note(Speaker speaker)
    {
        for (var i = 0; i < _speakers.Count; i++)
        {
            // Renewed in place, so names keep their order. A voice with a new name gets its own
            // entry, and the old one expires.
            if (_speakers[i].Voice != speaker.Voice || _speakers[i].Name != speaker.Name) continue;
            _speakers[i] = speaker;
            return;
        }
        _speakers.Add(speaker);
    }

    private void Show()
    {
        // Four speakers give the three who joined the list first, then the dots.
        var more = _speakers.Count > MostNames ? "  …" : "";
        names?.Text = string.Join("  ·  ", _speakers.Take(MostNames).Select(speaker => speaker.Name)) + more;
        plate?.ActiveSelf = _speakers.Count > 0;
    }

    private readonly record struct Speaker(NetworkVoiceChat Voice, string Name, double Until);
}

namespace Kovra.Engine;

public enum ReverbPreset { Room, LivingRoom, Bathroom, Corridor, Hall, Cathedral, Cave }

/// <summary>Lets the sound sources on the same object sound as if they stood in another space.</summary>
[OnlyOne, OpenToPacks]
public sealed class ReverbFilter : Behaviour
{
    private Reverb? _reverb;

    public ReverbPreset Preset
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            // The old echo fades away by itself.
            _reverb = null;
        }
    }

    internal Reverb Reverb => _reverb ??= new Reverb(Preset);
}

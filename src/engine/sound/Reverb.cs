namespace Kovra.Engine;

/// <summary>
/// The echo of a space around the sounds that are fed into it. Eight delay lines feed each other, each duller and
/// quieter with every round. Belongs to the sound thread once a voice uses it.
/// </summary>
internal sealed class Reverb : Mixed<Reverb>
{
    private const int Lines = 8;

    // Frames at size 1; without common divisors, so that the echoes never fall together.
    private static readonly int[] Lengths = [1087, 1283, 1447, 1693, 1931, 2153, 2423, 2687];
    private const float Silence = 1e-5f;

    private readonly float[] _input = new float[Sound.BlockFrames];
    private readonly Diffuser _first = new(241), _second = new(83);
    private readonly float[][] _lines = new float[Lines][];
    private readonly int[] _places = new int[Lines];
    private readonly float[] _keeps = new float[Lines];
    private readonly float[] _dulled = new float[Lines];
    private readonly float _brightness, _level;
    private int _quietFrames;

    public Reverb(ReverbPreset preset)
    {
        var (size, seconds, brightness, level) = preset switch
        {
            ReverbPreset.LivingRoom => (0.4f, 0.4f, 0.45f, 0.11f),
            ReverbPreset.Bathroom => (0.3f, 1.1f, 0.85f, 0.45f),
            ReverbPreset.Corridor => (0.8f, 1.5f, 0.65f, 0.30f),
            ReverbPreset.Hall => (1.3f, 2.2f, 0.60f, 0.35f),
            ReverbPreset.Cathedral => (2.2f, 5.5f, 0.50f, 0.50f),
            ReverbPreset.Cave => (1.6f, 3.5f, 0.35f, 0.45f),
            _ => (0.5f, 0.7f, 0.60f, 0.14f),
        };
        var kept = 0f;
        for (var line = 0; line < Lines; line++)
        {
            _lines[line] = new float[(int)(Lengths[line] * size)];
            // After so many seconds a thousandth is left, whatever the line's length.
            _keeps[line] = MathF.Pow(0.001f, _lines[line].Length / (seconds * Sound.Rate));
            kept += _keeps[line] * _keeps[line] / Lines;
        }
        _brightness = brightness;
        // A long echo adds up; so much less of each sound goes into it.
        _level = level * MathF.Sqrt(1 - kept);
    }

    // ---- for the mixer, on the sound thread ----

    public override bool IsOver => _quietFrames > _lines[Lines - 1].Length;

    public void Feed(int frame, float sample) => _input[frame] += sample;

    public void Mix(Span<float> left, Span<float> right)
    {
        for (var i = 0; i < left.Length; i++)
        {
            var input = _input[i];
            _input[i] = 0;
            var spread = _second.Pass(_first.Pass(input * _level));

            var sum = 0f;
            for (var line = 0; line < Lines; line++)
            {
                _dulled[line] += (_lines[line][_places[line]] - _dulled[line]) * _brightness;
                sum += _dulled[line];
            }
            var toLeft = _dulled[0] - _dulled[2] + _dulled[4] - _dulled[6];
            var toRight = _dulled[1] - _dulled[3] + _dulled[5] - _dulled[7];
            for (var line = 0; line < Lines; line++)
            {
                // Each line hears all others, and nothing is gained or lost by it.
                _lines[line][_places[line]] = (_dulled[line] - sum * 2 / Lines) * _keeps[line] + ((line & 1) == 0 ? spread : -spread);
                if (++_places[line] == _lines[line].Length) _places[line] = 0;
            }
            left[i] += toLeft;
            right[i] += toRight;
            if (MathF.Abs(input) + MathF.Abs(toLeft) + MathF.Abs(toRight) > Silence) _quietFrames = 0;
            else _quietFrames++;
        }
    }

    /// <summary>Makes many small echoes of each sound without changing its colour.</summary>
    private sealed class Diffuser(int length)
    {
        private readonly float[] _line = new float[length];
        private int _place;

        public float Pass(float sample)
        {
            var old = _line[_place];
            var kept = sample + old * 0.6f;
            _line[_place] = kept;
            if (++_place == _line.Length) _place = 0;
            return old - kept * 0.6f;
        }
    }
}

/*
 * Describes body movements as functions from a phase to a Posture, and samples them into looping
 * clips. Clips names each movement with its length, and Record calls the function at even steps
 * and makes one track per bone. Within a movement the order counts: shift, hips and back come
 * first, because Plant, Swing and Reach work out limbs from where their parents already are. Wave,
 * Clap and Rest start from the first moment of Idle.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>What people do. Each movement is a posture for every phase from 0 to 1, and ends as it begins.</summary>
internal static class Movements
{
    /// <summary>
    /// AnkleHeight serves both ways: Plant puts ankles this far above the floor, and LowestSole
    /// looks for the heel this far below the ankle.
    /// </summary>
    private const float KeysPerSecond = 30, AnkleHeight = 0.085f;

    public static AnimationClip[] Clips() =>
    [
        Record("Idle", 6, Idle), Record("Walk", 0.9f, Walk), Record("Run", 0.66f, Run), Record("Sit", 5, Sit),
        Record("Wave", 2, Wave), Record("Clap", 1.6f, Clap), Record("Dance", 2.2f, Dance), Record("Rest", 0.35f, _ => Idle(0)),
    ];

    /// <summary>Breathes twice while the weight goes from one foot to the other and back.</summary>
    public static Posture Idle(float phase)
    {
        // Phases are multiplied by whole numbers throughout, so that phase 1 gives the same
        // posture as phase 0.
        var (sway, breath) = (Sine(phase), Sine(phase * 2));
        var posture = new Posture { Shift = new Vector3(0.014f * sway, -0.004f, 0) };
        posture.Turn("Hips", 0, 1.5f * sway, 1.2f * sway);
        posture.BendBack(-0.8f * breath, -1 * sway, -1.6f * sway);
        posture.Turn("Head", 0.7f * breath, 1.5f * Sine(phase + 0.2f), 0.8f * sway);
        foreach (var side in Skeleton.Sides)
        {
            // The hips have moved by now, and Plant bends the legs so that the feet stay where
            // they are.
            posture.Plant(side, new Vector3(0.108f, AnkleHeight, -0.015f), outward: 7);
            posture.Turn(side, "Shoulder", 3 - 0.9f * breath);
            // Swing is relative to the chest but stored relative to the shoulder, so both have to
            // be turned before it.
            posture.Swing(side, -3 + Sine(phase * 2 - 0.15f), 11.5f, 15 + 1.5f * breath);
            posture.Curl(side, 0.32f);
        }
        return posture;
    }

    /// <summary>The curves are the angles of one leg from the moment its heel touches the floor.</summary>
    private static Posture Walk(float phase)
    {
        var posture = new Posture();
        posture.Turn("Hips", 2, -5 * Cosine(phase), 2 * Sine(phase));
        posture.BendBack(1, 10 * Cosine(phase), -2.5f * Sine(phase));
        posture.Turn("Head", -2, -4.5f * Cosine(phase), 0.5f * Sine(phase));
        foreach (var side in Skeleton.Sides)
        {
            // The left leg does the same half a cycle later. Its step runs up to 1.5, so the
            // curves have to go round past 1.
            var step = side == Side.Right ? phase : phase + 0.5f;
            var forward = Curves.Around(step, 26, 23, 14, 3, -7, -14, -8, 11, 26, 30);
            posture.Turn(side, "UpLeg", -forward, 3 + 5 * Cosine(step), -2 - 2.6f * Sine(step));
            posture.Turn(side, "Leg", Curves.Around(step, 5, 16, 15, 9, 7, 15, 41, 62, 50, 17));
            posture.Turn(side, "Foot", Curves.Around(step, 0, 4, -3, -8, -11, -7, 11, 8, -1, -2));
            posture.Turn(side, "ToeBase", -Curves.Around(step, 0, 0, 0, 0, 4, 22, 30, 6, 0, 0));
            // The arm opposes the leg on its side: at step 0 the leg is forward and the arm is at
            // -6 - 19 = -25 degrees, behind the body.
            posture.Swing(side, -6 - 19 * Cosine(step), 11.5f, 22 - 9 * Cosine(step - 0.07f));
            posture.Curl(side, 0.38f);
        }
        // This has to come last: LowestSole needs the finished legs and a Shift that is still
        // zero. If the lowest point is at 0.03, the body sinks by 0.03 and that foot just touches
        // the floor.
        posture.Shift = new Vector3(0.012f * Sine(phase), -LowestSole(posture), 0);
        return posture;
    }

    private static Posture Run(float phase)
    {
        var posture = new Posture { Shift = new Vector3(0, -0.012f - 0.032f * Cosine(phase * 2 - 0.25f), 0) };
        posture.Turn("Hips", 7, -7 * Cosine(phase), 0);
        posture.BendBack(5, 18 * Cosine(phase + 0.05f), 0);
        posture.Turn("Head", -9, -10 * Cosine(phase + 0.05f), 0);
        foreach (var side in Skeleton.Sides)
        {
            var step = side == Side.Right ? phase : phase + 0.5f;
            posture.Turn(side, "UpLeg", -Curves.Around(step, 36, 29, 8, -14, -10, 16, 46, 51), 2 + 7 * Cosine(step), -2);
            posture.Turn(side, "Leg", Curves.Around(step, 20, 42, 31, 22, 66, 102, 88, 42));
            posture.Turn(side, "Foot", Curves.Around(step, 3, -19, -16, 20, 22, 10, 0, 0));
            posture.Turn(side, "ToeBase", -Curves.Around(step, 0, 0, 14, 24, 4, 0, 0, 0));
            posture.Swing(side, -8 - 34 * Cosine(step + 0.05f), 13, 86 - 14 * Cosine(step));
            posture.Curl(side, 1);
        }
        // Unlike in Walk, the body is only ever raised. A sole at -0.02 lifts it by 0.02, while
        // one at 0.05 changes nothing, which leaves the moments in the air.
        posture.Shift -= Vector3.UnitY * MathF.Min(LowestSole(posture), 0);
        return posture;
    }

    private static Posture Sit(float phase)
    {
        var breath = Sine(phase * 2);
        // The hips sink by 0.345 m while the feet are planted 0.42 m ahead, and that folds the
        // knees.
        var posture = new Posture { Shift = new Vector3(0, -0.345f, -0.02f) };
        posture.Turn("Hips", -12, 0, 0);
        posture.BendBack(13 - 0.8f * breath, 0, 0);
        posture.Turn("Head", -1 + 0.7f * breath, 2 * Sine(phase), 0);
        foreach (var side in Skeleton.Sides)
        {
            posture.Plant(side, new Vector3(0.115f, AnkleHeight, 0.42f), outward: 6);
            // The place is given in the person's space for the right hand and mirrored for the
            // left. It stays fixed, so the breathing back moves the elbows and not the hands.
            posture.Reach(side, new(0.13f, 0.632f, 0.175f), elbow: new(0.5f, 0, -1),
                fingers: new(-0.22f, -0.25f, 1), palm: new(-0.15f, -1, 0));
            posture.Curl(side, 0.12f);
        }
        return posture;
    }

    private static Posture Wave(float phase)
    {
        var (posture, swing) = (Idle(0), Sine(phase * 4));
        posture.BendBack(0, 3, 3);
        posture.Turn("Head", -1, -2, -6 + Sine(phase));
        posture.Turn(Side.Right, "Shoulder", -9, 0, 6);
        // The fingers trail the wrist by a tenth of a swing, which makes the hand look loose.
        var fingers = new Vector3(0.12f + 0.42f * Sine(phase * 4 - 0.1f), 1, 0);
        posture.Reach(Side.Right, new(0.32f + 0.05f * swing, 1.45f - 0.01f * swing, 0.26f),
            elbow: new(0.5f, -1, 0), fingers, Vector3.UnitZ);
        posture.Curl(Side.Right, 0.03f);
        return posture;
    }

    private static Posture Clap(float phase)
    {
        // The absolute value touches zero at phases 0, 0.25, 0.5 and 0.75, so the hands meet four
        // times in each round.
        var (posture, apart) = (Idle(0), MathF.Abs(Sine(phase * 2)));
        posture.BendBack(1.5f - apart, 0, 0);
        posture.Turn("Head", 1.5f * Sine(phase * 2), 0, 3);
        foreach (var side in Skeleton.Sides)
        {
            // The wrists are 0.027 m from the middle when the hands meet and 0.112 m at their
            // widest. The side's sign sets one hand slightly higher than the other.
            var wrist = new Vector3(0.027f + 0.085f * apart, 1.17f + 0.006f * (int)side, 0.255f - 0.01f * apart);
            var fingers = new Vector3(-0.1f + 0.3f * apart, 0.75f + 0.2f * (int)side, 0.8f);
            posture.Reach(side, wrist, elbow: new(0.8f, -1, -0.2f), fingers, palm: -Vector3.UnitX);
            posture.Curl(side, 0.06f + 0.08f * apart);
        }
        return posture;
    }

    /// <summary>Four beats: the knees give on each, the hips swing to a side on every second.</summary>
    private static Posture Dance(float phase)
    {
        var (sway, beat) = (Sine(phase * 2), Cosine(phase * 4));
        // The hips are 0.033 m low on the beat and 0.077 m low between beats; with the feet
        // planted, the knees take up the difference.
        var posture = new Posture { Shift = new Vector3(0.06f * sway, -0.055f + 0.022f * beat, 0) };
        posture.Turn("Hips", 3, 12 * Sine(phase), 6 * sway);
        // The back leans against the hips and the head against the back: 6, -11 and 8 degrees
        // nearly cancel out, so the head stays almost upright.
        posture.BendBack(1 - 3 * beat, 8 * Sine(phase), -11 * sway);
        posture.Turn("Head", -4 * Cosine(phase * 4 - 0.12f), -10 * Sine(phase), 8 * sway);
        foreach (var side in Skeleton.Sides)
        {
            // The side's sign makes one arm rise while the other sinks.
            var lift = Sine(phase * 2 - 0.06f) * (int)side;
            posture.Plant(side, new Vector3(0.17f, AnkleHeight, -0.015f), outward: 14);
            posture.Turn(side, "Shoulder", -3 - 4 * lift);
            posture.Swing(side, 14 + 24 * lift, 27 + 5 * beat, 88 + 16 * lift);
            posture.Curl(side, 0.95f);
        }
        return posture;
    }

    /// <summary>
    /// Height of the lowest of three points under each foot, one below the ankle bone and two below
    /// the toes. Shift is part of it, since MatrixOf starts from the moved hips.
    /// </summary>
    private static float LowestSole(Posture posture)
    {
        (string Bone, Vector3 Place)[] sole =
            [("Foot", new(0, -AnkleHeight, -0.055f)), ("ToeBase", new(0, -0.025f, 0)), ("ToeBase", new(0, -0.02f, 0.06f))];
        return Skeleton.Sides.Min(side =>
            sole.Min(point => Vector3.Transform(point.Place, posture.MatrixOf(Skeleton.Find(side, point.Bone))).Y));
    }

    /// <summary>Every clip turns the same bones, so that none is left as the clip before had it.</summary>
    private static AnimationClip Record(string name, float seconds, Func<float, Posture> movement)
    {
        // Idle would need 180 steps and gets 64, while Walk gets 27. A clip must be long enough
        // for at least one step, as the lines below divide by this number.
        var steps = (int)MathF.Round(MathF.Min(seconds * KeysPerSecond, 64));
        float[] times = [.. Enumerable.Range(0, steps + 1).Select(step => seconds * step / steps)];
        // The remainder sends the last key back to phase 0, so it equals the first exactly and the
        // loop closes without rounding errors.
        Posture[] postures = [.. Enumerable.Range(0, steps + 1).Select(step => movement(step % steps / (float)steps))];
        // Bones without children and those ending in 0 get no track, so turning them in a movement
        // has no effect on its clip.
        var turned = Skeleton.Bones.Where(bone => Skeleton.Bones.Any(child => child.Parent == bone) && !bone.Name.EndsWith('0'));
        var hips = Skeleton.Find("Hips");
        return new AnimationClip(name,
        [
            Track(hips, Moves.Position, posture => new Vector4(posture.PlaceOf(hips), 0)),
            .. turned.Select(bone => Track(bone, Moves.Rotation, posture => posture.TurnOf(bone).AsVector4())),
        ]);

        AnimationTrack Track(Bone bone, Moves moves, Func<Posture, Vector4> value)
        {
            var values = Array.ConvertAll(postures, posture => value(posture));
            // A value that never changes needs just two keys, at the start and the end. In Rest
            // this holds for every track.
            return values.Distinct().Count() > 1 ? new(bone.Path, moves, times, values) : new(bone.Path, moves, [0, seconds], values[..2]);
        }
    }

    /// <summary>
    /// Phases count whole rounds, not radians: Sine(0.25f) is 1.
    /// </summary>
    private static float Sine(float phase) => MathF.Sin(phase * MathF.Tau);
    private static float Cosine(float phase) => MathF.Cos(phase * MathF.Tau);
}

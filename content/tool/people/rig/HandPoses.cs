/*
 * Makes short finger clips for both hands by building postures and recording the turns of chosen
 * joints. Trigger and Grip pass from a relaxed hand to a fist, and the others hold one pose. A
 * clip moves either the index finger or the remaining fingers, so one of each kind can play
 * together without touching the same bones.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>
/// The clips of the hand animator. The index finger has clips of its own, since it follows the trigger and the rest the grip.
/// </summary>
internal static class HandPoses
{
    private const float AtEase = 0.25f;

    public static AnimationClip[] Clips() => [.. Skeleton.Sides.SelectMany(ClipsOf)];

    private static AnimationClip[] ClipsOf(Side side)
    {
        return
        [
            Record("Trigger", ofIndex: true, Curled(AtEase), Curled(0.6f), Fist()),
            Record("IndexStraight", ofIndex: true, Curled(0)),
            Record("IndexCurled", ofIndex: true, Fist()),
            Record("Grip", ofIndex: false, Curled(AtEase), Curled(0.6f), Fist()),
            Record("Fist", ofIndex: false, Fist()),
            Record("ThumbUp", ofIndex: false, ThumbUp()),
            Record("Flat", ofIndex: false, Curled(0)),
        ];

        Posture Curled(float amount)
        {
            var posture = new Posture();
            posture.Curl(side, amount);
            return posture;
        }

        Posture Fist() => Curled(1.2f);

        Posture ThumbUp()
        {
            var posture = Fist();
            // These replace the thumb angles that Fist has just set; the other fingers stay
            // curled.
            posture.Turn(side, "HandThumb1", -28, 0, 12);
            posture.Turn(side, "HandThumb2", -8);
            posture.Turn(side, "HandThumb3", -15);
            return posture;
        }

        AnimationClip Record(string name, bool ofIndex, params Posture[] keys)
        {
            // A lone pose is doubled, or its time would be 0 / 0. Three keys fall at 0, 0.5 and 1.
            if (keys is [var held]) keys = [held, held];
            float[] times = [.. keys.Index().Select(key => key.Index / (keys.Length - 1f))];
            // The last digit leaves out the hand itself and bones ending in 0.
            var joints = Skeleton.Bones.Where(bone =>
                bone.Name.StartsWith($"{side}Hand") && bone.Name[^1] is >= '1' and <= '3' && bone.Name.Contains("Index") == ofIndex);
            return new AnimationClip($"{side}{name}", [.. joints.Select(bone =>
                new AnimationTrack(bone.Path, Moves.Rotation, times, Array.ConvertAll(keys, key => key.TurnOf(bone).AsVector4())))]);
        }
    }
}

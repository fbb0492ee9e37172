/*
 * Builds, for each side, the table with which AvatarHandDriver looks up its finger bones by path.
 * MapOf enters the palm and then lets AddFinger chain the bones of each finger, so that a path
 * leads through all bones above it.
 */
using Kovra.Engine;

/// <summary>For each joint of a tracked hand but the wrist, the path of its bone below the avatar's hand.</summary>
public static class HandBoneMap
{
    public static readonly IReadOnlyDictionary<HandJoint, string> JOINT_ID_BONE_PATH_MAP_LEFT = MapOf(HandSide.Left);
    public static readonly IReadOnlyDictionary<HandJoint, string> JOINT_ID_BONE_PATH_MAP_RIGHT = MapOf(HandSide.Right);

    private static IReadOnlyDictionary<HandJoint, string> MapOf(HandSide side)
    {
        var paths = new SortedDictionary<HandJoint, string> { [HandJoint.Palm] = $"{side}Palm" };
        AddFinger(HandJoint.ThumbMetacarpal, "Thumb", firstNumber: 1);
        AddFinger(HandJoint.IndexMetacarpal, "Index", firstNumber: 0);
        AddFinger(HandJoint.MiddleMetacarpal, "Middle", firstNumber: 0);
        AddFinger(HandJoint.RingMetacarpal, "Ring", firstNumber: 0);
        AddFinger(HandJoint.LittleMetacarpal, "Pinky", firstNumber: 0);
        return paths.AsReadOnly();

        void AddFinger(HandJoint joint, string finger, int firstNumber)
        {
            const int TipNumber = 4;
            paths[joint] = $"{side}Hand{finger}{firstNumber}";
            // Each path extends the one before it, so HandJoint must number the joints of a finger
            // in a row from the metacarpal on. The thumb starts at 1 and gets four entries, the
            // others five: ThumbMetacarpal + 1 is LeftHandThumb1/LeftHandThumb2.
            for (var number = firstNumber + 1; number <= TipNumber; number++, joint++)
                paths[joint + 1] = $"{paths[joint]}/{side}Hand{finger}{number}";
        }
    }
}

/*
 * Reads a hand animator's parameters into a snapshot with Of, which ShowOn writes to an animator
 * under the same names, while DiffersFrom tells whether two snapshots are noticeably apart.
 */
using Kovra.Engine;

/// <summary>The six parameters of a hand animator: all that travels of the fingers.</summary>
internal readonly record struct HandValues(
    float LeftGrip, float LeftTrigger, int LeftPose, float RightGrip, float RightTrigger, int RightPose)
{
    private const float Noticeable = 0.01f;

    private static readonly NameHash LeftGripName = "L_Hand_Grip", LeftTriggerName = "L_Hand_Trigger", LeftPoseName = "L_Hand_Pose";
    private static readonly NameHash RightGripName = "R_Hand_Grip", RightTriggerName = "R_Hand_Trigger", RightPoseName = "R_Hand_Pose";

    public static HandValues Of(Animator hands) => new(
        hands.GetFloat(LeftGripName), hands.GetFloat(LeftTriggerName), hands.GetInt(LeftPoseName),
        hands.GetFloat(RightGripName), hands.GetFloat(RightTriggerName), hands.GetInt(RightPoseName));

    public void ShowOn(Animator? hands)
    {
        // Without an animator the values are dropped, not kept for later.
        if (hands == null) return;
        hands.SetFloat(LeftGripName, LeftGrip);
        hands.SetFloat(LeftTriggerName, LeftTrigger);
        hands.SetInt(LeftPoseName, LeftPose);
        hands.SetFloat(RightGripName, RightGrip);
        hands.SetFloat(RightTriggerName, RightTrigger);
        hands.SetInt(RightPoseName, RightPose);
    }

    /// <summary>
    /// Any change of pose counts, but a grip or trigger must move by more than the threshold: 0.50
    /// to 0.505 is no difference, 0.50 to 0.52 is. Slow movement adds up only against the same
    /// older snapshot.
    /// </summary>
    public bool DiffersFrom(HandValues other) =>
        LeftPose != other.LeftPose || RightPose != other.RightPose
        || Math.Abs(LeftGrip - other.LeftGrip) > Noticeable || Math.Abs(LeftTrigger - other.LeftTrigger) > Noticeable
        || Math.Abs(RightGrip - other.RightGrip) > Noticeable || Math.Abs(RightTrigger - other.RightTrigger) > Noticeable;
}

namespace Kovra.Engine;

/// <summary>Tells the hand animator on its object how far grip and trigger of each controller are pulled.</summary>
[OnlyOne]
public sealed class HandPoseDriver : Behaviour
{
    /// <summary>A button of a desk is all or nothing, and fingers are not.</summary>
    private const float ClosingSeconds = 0.1f;

    private static readonly NameHash LeftGrip = "L_Hand_Grip", LeftTrigger = "L_Hand_Trigger";
    private static readonly NameHash RightGrip = "R_Hand_Grip", RightTrigger = "R_Hand_Trigger";

    protected override void Tick()
    {
        if (Find<Animator>() is not { } hands) return;
        var headset = Headset.Of(SceneObject.World);
        Follow(hands, LeftGrip, headset.Left.Grip);
        Follow(hands, LeftTrigger, headset.Left.Trigger);
        Follow(hands, RightGrip, headset.Right.Grip);
        Follow(hands, RightTrigger, headset.Right.Trigger);
    }

    private static void Follow(Animator hands, NameHash parameter, ControllerButton button) =>
        hands.SetFloat(parameter, Scalars.Towards(hands.GetFloat(parameter), button.Value, Time.Delta / ClosingSeconds));
}

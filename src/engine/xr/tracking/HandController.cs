using System.Numerics;

namespace Kovra.Engine;

/// <summary>One hand in the scene: it moves its object with the controller and lends the buttons to the interactors below it.</summary>
[OnlyOne, Order(HeadsetOrder.Tracking)]
public sealed class HandController : Behaviour
{
    public HandSide Side { get; set; }

    [NotInScenes] public Controller Device => Headset.Of(SceneObject.World)[Side];

    [NotInScenes] public bool IsTracked => IsActive && Device.IsTracked;

    /// <summary>
    /// Metres and radians a second in the world. The device tells them in the play area, which every turn of the user turns.
    /// </summary>
    [NotInScenes]
    public (Vector3 Linear, Vector3 Angular) Speeds
    {
        get
        {
            var toWorld = Transform.Parent?.WorldRotation ?? Quaternion.Identity;
            return (Vector3.Transform(Device.Velocity, toWorld), Vector3.Transform(Device.AngularVelocity, toWorld));
        }
    }

    [NotInScenes] public Interactable? Held => BusyWith?.Selected;

    /// <summary>Its ray presses widgets although it holds something.</summary>
    [NotInScenes] public bool PointsPastHeld { get; set; }

    /// <summary>The interactor that has the hand to itself, because it touches or holds something or aims a teleport.</summary>
    internal Interactor? BusyWith { get; set; }

    /// <summary>Its ray rests on something that the stick scrolls, so the stick moves nobody.</summary>
    internal bool IsScrolling { get; set; }

    protected override void OnEnabled() => TrackedPoseDriver.Follow(Device, Transform);
    protected override void Tick() => TrackedPoseDriver.Follow(Device, Transform);
}

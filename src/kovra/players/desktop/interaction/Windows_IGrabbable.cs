using Kovra.Engine;

/// <summary>
/// Something that a desktop user picks up with a click. Its collider lies on the layer "Grabbable". It asks the server and moves
/// itself; the hold ends without <see cref="OnGrabEnd"/> when it is destroyed or taken away.
/// </summary>
public interface Windows_IGrabbable
{
    Transform GrabPoint { get; }

    /// <summary>Somebody holds it.</summary>
    bool HasOwner { get; }

    void OnGrabStart(Windows_InteractionSystem interactor);

    /// <summary>In every frame of the hold, also before the server has agreed to it.</summary>
    void OnGrabUpdate(Windows_InteractionSystem interactor);

    /// <summary>The user lets go, a script hides the thing, or the server never handed it over.</summary>
    void OnGrabEnd(Windows_InteractionSystem interactor);
}

/// <summary>A grabbable with gizmos. While one is in use the view stands still, and a click does not drop the thing.</summary>
public interface IGrabbableWithGizmos
{
    bool IsGizmoDragging { get; }
    bool IsRotationGizmoVisible { get; }
    bool IsScaleGizmoVisible { get; }
}

using Kovra.Engine;

/// <summary>A part of a room whose seats share 360 films.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class Cinema360Zone : Behaviour
{
    /// <summary>All that is hidden in the 360 view. The seats and the controller must not lie below it.</summary>
    public SceneObject? roomContentRoot;

    /// <summary>Without one, the first below this object.</summary>
    public Network360VideoController? videoController;

    public Network360VideoController? VideoController => videoController;

    public void SetRoomContentVisible(bool visible) => roomContentRoot.OrNone()?.ActiveSelf = visible;

    protected override void OnCreated() => videoController ??= SceneObject.FindInChildren<Network360VideoController>(alsoInactive: true);
}

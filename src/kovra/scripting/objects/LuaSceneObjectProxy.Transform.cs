/*
 * Lets scripts read and change where a scene object is, how it is turned and scaled, and what it
 * hangs under. Setters for one axis read the other two and hand all three to the method for the
 * whole vector. Pose raises an error for a destroyed object, while PoseOf gives null for a missing
 * or destroyed other object, which the copy, look and distance members take as nothing to do or as
 * a default. Children and parent pass through the room's checks, so scripts see only what it lets
 * them reach.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

// Place, turn, size and the tree. Metres and degrees.
public sealed partial class LuaSceneObjectProxy
{
    /// <summary>
    /// The getters for the other two axes run first, so a destroyed object raises an error here,
    /// although SetPos called directly ignores it.
    /// </summary>
    public float x { get => Pose.Position.X; set => SetPos(value, y, z); }
    public float y { get => Pose.Position.Y; set => SetPos(x, value, z); }
    public float z { get => Pose.Position.Z; set => SetPos(x, y, value); }
    public float localX { get => Pose.LocalPosition.X; set => SetLocalPos(value, localY, localZ); }
    public float localY { get => Pose.LocalPosition.Y; set => SetLocalPos(localX, value, localZ); }
    public float localZ { get => Pose.LocalPosition.Z; set => SetLocalPos(localX, localY, value); }
    /// <summary>
    /// Writes all three angles, the other two as just read back from the pose.
    /// </summary>
    public float rotX { get => Pose.Angles.X; set => SetRot(value, rotY, rotZ); }
    public float rotY { get => Pose.Angles.Y; set => SetRot(rotX, value, rotZ); }
    public float rotZ { get => Pose.Angles.Z; set => SetRot(rotX, rotY, value); }
    public float localRotX { get => Pose.LocalAngles.X; set => SetLocalRot(value, localRotY, localRotZ); }
    public float localRotY { get => Pose.LocalAngles.Y; set => SetLocalRot(localRotX, value, localRotZ); }
    public float localRotZ { get => Pose.LocalAngles.Z; set => SetLocalRot(localRotX, localRotY, value); }
    public float scaleX { get => Pose.LocalScale.X; set => SetScale(value, scaleY, scaleZ); }
    public float scaleY { get => Pose.LocalScale.Y; set => SetScale(scaleX, value, scaleZ); }
    public float scaleZ { get => Pose.LocalScale.Z; set => SetScale(scaleX, scaleY, value); }
    public float forwardX => Pose.Forward.X;
    public float forwardY => Pose.Forward.Y;
    public float forwardZ => Pose.Forward.Z;
    public float rightX => Pose.Right.X;
    public float rightY => Pose.Right.Y;
    public float rightZ => Pose.Right.Z;
    public float upX => Pose.Up.X;
    public float upY => Pose.Up.Y;
    public float upZ => Pose.Up.Z;

    public int childCount => Children.Count();
    /// <summary>
    /// Built with OfNearest, so the parent told to the script need not be the direct one: within a
    /// player it is the player.
    /// </summary>
    public LuaSceneObjectProxy? parent { get => OfNearest(Script, Pose.Parent?.SceneObject); set => SetParent(value); }

    private Transform Pose => Live.Transform;

    /// <summary>
    /// Filtered before counting, so childCount and the index of GetChild agree with each other, but
    /// not always with the engine's own list.
    /// </summary>
    private IEnumerable<SceneObject> Children => Pose.Children.Select(child => child.SceneObject).Where(Script.Room.Reaches);

    /// <summary>On the server a player is teleported, so that their own client moves them too.</summary>
    public void SetPos(float x, float y, float z)
    {
        if (LiveObject is not { } thing) return;
        // Off the server, or for anything but a player, the position is simply written. The
        // teleport leaves the facing alone, as applyYaw is false.
        if (thing.Find<NetworkBasePlayer>() is { } player && NetworkServer.Active)
            player.ServerTeleportTo(x, y, z, applyYaw: false, yaw: 0);
        else thing.Transform.Position = new Vector3(x, y, z);
    }

    public void SetLocalPos(float x, float y, float z) => Pose.LocalPosition = new Vector3(x, y, z);
    /// <summary>
    /// Along the axes of the world, whereas MoveLocal goes along the object's own. Both write the
    /// position directly and do not take the player's teleport in SetPos.
    /// </summary>
    public void Move(float x, float y, float z) => Pose.Position += new Vector3(x, y, z);
    public void MoveLocal(float x, float y, float z) => Pose.Position += Pose.ToWorldDirection(new Vector3(x, y, z));

    public void SetRot(float x, float y, float z) => Pose.Angles = new Vector3(x, y, z);
    public void SetLocalRot(float x, float y, float z) => Pose.LocalAngles = new Vector3(x, y, z);

    // Normalised, or rounding would stretch what spins for an hour.
    public void Spin(float x, float y, float z) =>
        Pose.LocalRotation = Quaternion.Normalize(Pose.LocalRotation * Rotation.FromAngles(x, y, z));
    public void SpinWorld(float x, float y, float z) => TurnInWorld(Rotation.FromAngles(x, y, z));

    public void SpinAround(float px, float py, float pz, float ax, float ay, float az, float angle)
    {
        var point = new Vector3(px, py, pz);
        var axis = new Vector3(ax, ay, az).Normalized();
        // An axis of zero length gives no direction to turn about, so nothing turns.
        var turn = axis == default ? Quaternion.Identity : Rotation.About(axis, angle);
        // Turns the offset from the point, then adds the point again. An object at (3, 0, 0)
        // turned 180 degrees about y around (2, 0, 0) has the offset (1, 0, 0), which becomes (-1,
        // 0, 0), and lands at (1, 0, 0).
        Pose.Position = point + Vector3.Transform(Pose.Position - point, turn);
        // The same turn for the object itself, so that it keeps the same side towards the point.
        TurnInWorld(turn);
    }

    public void LookAt(float x, float y, float z) => Pose.LookAt(new Vector3(x, y, z));

    public void LookAtObj(LuaSceneObjectProxy? t)
    {
        if (PoseOf(t) is { } target) Pose.LookAt(target.Position);
    }

    public void SetScale(float x, float y, float z) => Pose.LocalScale = new Vector3(x, y, z);
    public void SetScaleUniform(float s) => SetScale(s, s, s);

    public void CopyTransform(LuaSceneObjectProxy? other)
    {
        CopyPos(other);
        CopyRot(other);
        CopyScale(other);
    }

    public void CopyPos(LuaSceneObjectProxy? other)
    {
        if (PoseOf(other) is { } source) Pose.Position = source.Position;
    }

    public void CopyRot(LuaSceneObjectProxy? other)
    {
        if (PoseOf(other) is { } source) Pose.WorldRotation = source.WorldRotation;
    }

    public void CopyScale(LuaSceneObjectProxy? other)
    {
        // The scale is the local one, so under parents of different scale the two objects can
        // still differ in size.
        if (PoseOf(other) is { } source) Pose.LocalScale = source.LocalScale;
    }

    public void SetParent(LuaSceneObjectProxy? p, bool keepWorldPos = true) =>
        Script.Room.SetParent(Live, p?.Raw == null ? null : p.Live, keepWorldPos);

    /// <summary>
    /// Of gives nil for a child that is not found or that the room does not let scripts reach.
    /// </summary>
    public LuaSceneObjectProxy? FindChild(string path) => Of(Script, Pose.FindChild(path)?.SceneObject);

    /// <summary>The first one is 0.</summary>
    public LuaSceneObjectProxy? GetChild(int i) => Of(Script, Children.ElementAtOrDefault(i));

    public void DetachChildren()
    {
        // Copied to an array first, because each SetParent changes the list being walked. Children
        // that scripts cannot reach stay attached.
        foreach (var child in Children.ToArray()) Script.Room.SetParent(child, null, keepWorldPose: true);
    }

    /// <summary>-1 without another object.</summary>
    public float DistanceTo(LuaSceneObjectProxy? o) => WayTo(o)?.Length() ?? -1;

    /// <summary>Leaves out z, not the height.</summary>
    public float DistanceTo2D(LuaSceneObjectProxy? o) => WayTo(o)?.AsVector2().Length() ?? -1;

    /// <summary>Of the way to the other object, with a length of 1.</summary>
    public float DirX(LuaSceneObjectProxy? o) => WayTo(o)?.Normalized().X ?? 0;
    public float DirY(LuaSceneObjectProxy? o) => WayTo(o)?.Normalized().Y ?? 0;
    public float DirZ(LuaSceneObjectProxy? o) => WayTo(o)?.Normalized().Z ?? 0;

    private static Transform? PoseOf(LuaSceneObjectProxy? other) => other?.LiveObject?.Transform;

    /// <summary>
    /// Points from this object to the other. The other is tested first, so without one the result
    /// is null even if this object is gone.
    /// </summary>
    private Vector3? WayTo(LuaSceneObjectProxy? other) => PoseOf(other) is { } target ? target.Position - Pose.Position : null;

    private void TurnInWorld(Quaternion turn) => Pose.WorldRotation = Quaternion.Normalize(turn * Pose.WorldRotation);
}

/*
 * Gives scripts the physics of a scene object: the state of its body and collider, pushes and
 * twists, and callbacks for contacts. Members reach the engine through Body, Body2D or Collider3D,
 * which keep 3D and 2D apart, so an object with only the other sort of body reads defaults and
 * ignores writes. Callbacks go another way: each is wrapped by Keep and stored in a slot of the
 * object's LuaCollisionHandler, which is added on first need and which ClearEvents destroys.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Scripting;
using Lua;

// Bodies, colliders and contacts. Angular velocities are in radians a second.
public sealed partial class LuaSceneObjectProxy
{
    public float velX => Body?.Velocity.X ?? 0;
    public float velY => Body?.Velocity.Y ?? 0;
    public float velZ => Body?.Velocity.Z ?? 0;
    public float angVelX => Body?.AngularVelocity.X ?? 0;
    public float angVelY => Body?.AngularVelocity.Y ?? 0;
    public float angVelZ => Body?.AngularVelocity.Z ?? 0;
    public float mass { get => Body?.Mass ?? 0; set => Body?.Mass = value; }
    public float drag { get => Body?.LinearDamping ?? 0; set => Body?.LinearDamping = value; }
    public float angDrag { get => Body?.AngularDamping ?? 0; set => Body?.AngularDamping = value; }
    public bool gravity { get => Body?.UsesGravity ?? false; set => Body?.UsesGravity = value; }
    public bool kinematic { get => Body?.IsKinematic ?? false; set => Body?.IsKinematic = value; }

    public float vel2X => Body2D?.Velocity.X ?? 0;
    public float vel2Y => Body2D?.Velocity.Y ?? 0;
    /// <summary>
    /// A 2D body keeps its spin as a vector too; z is the axis that points out of the plane.
    /// </summary>
    public float angVel2 => Body2D?.AngularVelocity.Z ?? 0;
    public float mass2D { get => Body2D?.Mass ?? 0; set => Body2D?.Mass = value; }
    public float gravScale { get => Body2D?.GravityScale ?? 0; set => Body2D?.GravityScale = value; }

    public bool kinematic2D
    {
        // Without a body the left side is null, which equals no type, so this reads false.
        get => Body2D?.BodyType == BodyType2D.Kinematic;
        // False makes the body Dynamic, whatever type it had before.
        set => Body2D?.BodyType = value ? BodyType2D.Kinematic : BodyType2D.Dynamic;
    }

    public bool colEnabled { get => Collider3D?.Enabled ?? false; set => Collider3D?.Enabled = value; }
    public bool trigger { get => Collider3D?.IsTrigger ?? false; set => Collider3D?.IsTrigger = value; }

    /// <summary>
    /// A RigidBody2D is a RigidBody as well, so this search can return one. The pattern turns it
    /// into null and lets a null from Find through as null; without it the 3D members would act on
    /// 2D bodies.
    /// </summary>
    private RigidBody? Body => Live.Find<RigidBody>() is not RigidBody2D and var body ? body : null;
    private RigidBody2D? Body2D => Live.Find<RigidBody2D>();

    /// <summary>
    /// The first collider that is not a Collider2D, even when 2D ones stand before it in the list.
    /// Further 3D colliders of the object are not touched by colEnabled and trigger.
    /// </summary>
    private Collider? Collider3D
    {
        get
        {
            var components = Live.Components;
            for (var i = 0; i < components.Count; i++)
                if (components[i] is Collider collider and not Collider2D) return collider;
            return null;
        }
    }

    /// <summary>
    /// Adds the handler if there is none, so even a callback of nil creates one. It is fetched
    /// before Keep runs, so a destroyed object raises its error before the function is kept.
    /// </summary>
    private LuaCollisionHandler Contacts => Live.FindOrAdd<LuaCollisionHandler>();

    public void Push(float x, float y, float z) => Body?.Push(new Vector3(x, y, z));
    public void PushImpulse(float x, float y, float z) => Body?.PushImpulse(new Vector3(x, y, z));
    public void PushAccel(float x, float y, float z) => Body?.PushAcceleration(new Vector3(x, y, z));
    public void Twist(float x, float y, float z) => Body?.Twist(new Vector3(x, y, z));
    public void PushRelative(float x, float y, float z) => Body?.PushRelative(new Vector3(x, y, z));
    public void SetVel(float x, float y, float z) => Body?.Velocity = new Vector3(x, y, z);
    public void SetAngVel(float x, float y, float z) => Body?.AngularVelocity = new Vector3(x, y, z);
    /// <summary>
    /// Adds a flag to those already set, so FreezePos and then FreezeRot hold both. Unfreeze clears
    /// them together.
    /// </summary>
    public void FreezePos() => Body?.Frozen |= FrozenAxes.Position;
    public void FreezeRot() => Body?.Frozen |= FrozenAxes.Rotation;
    public void Unfreeze() => Body?.Frozen = FrozenAxes.None;
    public void MoveBodyTo(float x, float y, float z) => Body?.MoveTo(new Vector3(x, y, z));
    /// <summary>
    /// Takes the four parts of a quaternion, not angles as SetRot does.
    /// </summary>
    public void RotateBodyTo(float x, float y, float z, float w) => Body?.TurnTo(new Quaternion(x, y, z, w));

    /// <summary>
    /// The 2D body takes the same Vector3 calls as the 3D one, so z is filled with 0 here, and a
    /// torque goes about z.
    /// </summary>
    public void Push2D(float x, float y) => Body2D?.Push(new Vector3(x, y, 0));
    public void PushImpulse2D(float x, float y) => Body2D?.PushImpulse(new Vector3(x, y, 0));
    public void Twist2D(float torque) => Body2D?.Twist(new Vector3(0, 0, torque));
    public void SetVel2D(float x, float y) => Body2D?.Velocity = new Vector3(x, y, 0);

    /// <summary>`callback(other)`, as all of these: the object that touched, or the person.</summary>
    public void OnEnter(LuaFunction? callback) => Contacts.onTrigEnter = Keep(callback);

    /// <summary>Every 0.02 s.</summary>
    public void WhileInside(LuaFunction? callback) => Contacts.onTrigStay = Keep(callback);

    /// <summary>Who has left the room has left, too: then `other.IsNull`.</summary>
    public void OnLeave(LuaFunction? callback) => Contacts.onTrigExit = Keep(callback);

    public void OnHit(LuaFunction? callback) => Contacts.onColEnter = Keep(callback);
    public void WhileHit(LuaFunction? callback) => Contacts.onColStay = Keep(callback);
    public void OnHitEnd(LuaFunction? callback) => Contacts.onColExit = Keep(callback);
    public void OnEnter2D(LuaFunction? callback) => Contacts.onTrigEnter2D = Keep(callback);
    public void WhileInside2D(LuaFunction? callback) => Contacts.onTrigStay2D = Keep(callback);
    public void OnLeave2D(LuaFunction? callback) => Contacts.onTrigExit2D = Keep(callback);
    public void OnHit2D(LuaFunction? callback) => Contacts.onColEnter2D = Keep(callback);
    public void WhileHit2D(LuaFunction? callback) => Contacts.onColStay2D = Keep(callback);
    public void OnHitEnd2D(LuaFunction? callback) => Contacts.onColExit2D = Keep(callback);
    /// <summary>
    /// Uses Find and not Contacts, so that clearing does not add a handler first. The callbacks set
    /// above all live in this one component and go with it.
    /// </summary>
    public void ClearEvents() => Live.Find<LuaCollisionHandler>()?.Destroy();

    /// <summary>
    /// Nil becomes null and empties the slot, so OnHit(nil) takes back that callback and leaves the
    /// others.
    /// </summary>
    private ScriptCallback? Keep(LuaFunction? function) => function == null ? null : Script.Keep(function);
}

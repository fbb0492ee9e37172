namespace Kovra.Netcode;

/// <summary>
/// A value that the server decides and every copy of the object holds:
/// <c>[Synced(Hook = nameof(OnSeatChanged))] public partial int seatNumber { get; private set; } = -1;</c>
/// Set it on the server; a set anywhere else changes that one copy only. The contents of an array are not watched:
/// set a new array.
/// </summary>
[AttributeUsage(AttributeTargets.Property)]
public sealed class SyncedAttribute : Attribute
{
    /// <summary>
    /// A method that takes the value before and the value now. It runs on clients, once all new values of the component
    /// have arrived; of several, in the order in which the values are declared.
    /// </summary>
    public string? Hook { get; set; }

    /// <summary>
    /// For a float that changes all the time, such as the direction of a look. While it does, clients get it rounded and now and
    /// then, those far away less often; as soon as it rests they get it exactly.
    /// </summary>
    public bool IsStream { get; set; }
}

/// <summary>
/// A request to the server: <c>[Command] public partial void CmdSit(int seat);</c> is what clients call, and
/// <c>private void RunCmdSit(int seat)</c> does the work on the server, where <see cref="NetworkComponent.Sender"/>
/// tells who asked.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class CommandAttribute : Attribute
{
    /// <summary>Without it, only the owner of the object is heard.</summary>
    public bool FromAnyone { get; set; }
    public Channel Channel { get; set; }
}

/// <summary>
/// A call from the server to all clients that see the object: <c>[ClientCall] public partial void RpcRing();</c> is what
/// the server calls, and <c>private void RunRpcRing()</c> does the work on each client.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class ClientCallAttribute : Attribute
{
    /// <summary>Leaves out the owner of the object, who has done the thing already.</summary>
    public bool ExceptOwner { get; set; }

    /// <summary>
    /// For a stream, such as voice, that would otherwise queue up on a narrow link with everything else behind it. To a
    /// client that is behind, the call goes ahead of values and other calls; from about half a second on it is left out.
    /// </summary>
    public bool Skippable { get; set; }
    public Channel Channel { get; set; }
}

/// <summary>
/// A call from the server to one client: the owner of the object, or the connection that is the first parameter.
/// <c>[TargetCall] public partial void TargetGreet(string words);</c> with <c>private void RunTargetGreet(string words)</c>.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class TargetCallAttribute : Attribute
{
    public Channel Channel { get; set; }
}

/// <summary>
/// A message that belongs to no object: <c>[NetworkMessage] public partial struct Hello { public string name; }</c>
/// Its fields and properties travel in the order in which they are declared.
/// </summary>
[AttributeUsage(AttributeTargets.Struct)]
public sealed class NetworkMessageAttribute : Attribute;

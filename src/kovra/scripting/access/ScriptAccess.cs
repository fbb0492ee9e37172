using System.Collections;
using System.Collections.Concurrent;
using System.Reflection;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Scripting;

/// <summary>What room scripts may do with one kind of component. A kind is closed unless it is listed here or marked as open.</summary>
public sealed class ScriptAccess
{
    /// <summary>The engine and the netcode know no scripts, so their kinds carry no marks.</summary>
    private static readonly Type[] OpenBelowProgram =
    [
        typeof(Transform),
        typeof(MeshRenderer),
        typeof(SkinnedMeshRenderer),
        typeof(LineRenderer),
        typeof(TrailRenderer),
        typeof(ParticleSystem),
        typeof(GroundShade),
        typeof(Light),
        typeof(Camera),
        typeof(Atmosphere),
        typeof(Animator),
        typeof(ClipPlayer),
        typeof(SoundSource),
        typeof(ReverbFilter),
        typeof(RigidBody),
        typeof(BoxCollider),
        typeof(SphereCollider),
        typeof(CapsuleCollider),
        typeof(MeshCollider),
        typeof(CharacterController),
        typeof(RigidBody2D),
        typeof(BoxCollider2D),
        typeof(CircleCollider2D),
        typeof(Interactable),
        typeof(GrabInteractable),
        typeof(GrabScaler),
        typeof(TeleportArea),
        typeof(RectTransform),
        typeof(Canvas),
        typeof(OpacityGroup),
        typeof(Mask),
        typeof(ListLayout),
        typeof(GridLayout),
        typeof(LayoutSize),
        typeof(Label),
        typeof(Image),
        typeof(TextureImage),
        typeof(DropShadow),
        typeof(Button),
        typeof(Toggle),
        typeof(Slider),
        typeof(Dropdown),
        typeof(TextField),
        typeof(ScrollBar),
        typeof(ScrollView),
        typeof(NetworkObject),
        typeof(StartPosition),
    ];

    /// <summary>
    /// They would get round the limits that the scene-object proxy keeps, can be made to cost without limit, or are changed by the
    /// program all the time.
    /// </summary>
    private static readonly (Type Kind, string Member)[] ClosedBelowProgram =
    [
        (typeof(Component), nameof(Component.Destroy)),
        (typeof(Component), nameof(Component.DestroyNow)),
        (typeof(Component), nameof(Component.StartRoutine)),
        (typeof(Component), nameof(Component.StopRoutine)),
        (typeof(Component), nameof(Component.StopAllRoutines)),
        (typeof(Transform), nameof(Transform.SetParent)),
        (typeof(Renderer), nameof(Renderer.SharedMaterials)),
        (typeof(Renderer), nameof(Renderer.Copies)),
        (typeof(LineRenderer), nameof(LineRenderer.PointCount)),
        (typeof(ParticleSystem), nameof(ParticleSystem.MostParticles)),
        (typeof(Camera), nameof(Camera.Draw)),
        (typeof(Canvas), nameof(Canvas.Draw)),
        (typeof(Canvas), nameof(Canvas.PixelsPerUnit)),
        (typeof(Atmosphere), nameof(Atmosphere.RoomSize)),
        (typeof(AnimatedBehaviour), nameof(AnimatedBehaviour.IsResting)),
        (typeof(ClipPlayer), nameof(ClipPlayer.Add)),
        (typeof(NetworkComponent), nameof(NetworkComponent.Owner)),
        (typeof(NetworkComponent), nameof(NetworkComponent.Sender)),
    ];

    /// <summary>Most members of a networked object control the session. So a new one stays closed until it is listed here.</summary>
    private static readonly string[] OpenOfNetworkObject =
    [
        nameof(NetworkObject.NetworkId),
        nameof(NetworkObject.IsServer),
        nameof(NetworkObject.IsClient),
        nameof(NetworkObject.IsLocalPlayer),
        nameof(NetworkObject.IsOwned),
        nameof(Component.Name),
        nameof(Component.SceneObject),
        nameof(Component.Transform),
    ];

    private static readonly ConcurrentDictionary<Type, ScriptAccess> Known = [];

    private readonly Type _kind;

    private ScriptAccess(Type kind)
    {
        _kind = kind;
        HidesItsObject = kind.IsDefined(typeof(ClosedToScriptsAttribute), inherit: true)
            || kind.IsAssignableTo(typeof(NetworkManager)) || kind.IsAssignableTo(typeof(NetworkAuthenticator));
        var mark = kind.GetCustomAttribute<OpenToScriptsAttribute>(inherit: true);
        IsOpen = !HidesItsObject && (OpenBelowProgram.Contains(kind) || mark != null);
        CanBeAdded = IsOpen && mark is not { CanBeAdded: false } && !kind.IsAbstract
            && kind != typeof(NetworkObject) && !kind.IsAssignableTo(typeof(NetworkComponent));
    }

    public bool IsOpen { get; }

    /// <summary>And removed, and copied. Networked kinds cannot: every peer has to have the same ones.</summary>
    public bool CanBeAdded { get; }

    public bool HidesItsObject { get; }

    public IEnumerable<Member> Values => Members.Of(_kind).Values.Where(Allows);

    /// <summary>The kind's own in the order of their declaration, then those of its base kinds.</summary>
    public IEnumerable<Operation> Operations => Members.Of(_kind).Operations.Where(Allows);

    public static ScriptAccess Of(Type kind) => Known.GetOrAdd(kind, static kind => new ScriptAccess(kind));

    public static ScriptAccess Of(Component component) => Of(component.GetType());

    /// <summary>Letter case does not matter, here and below.</summary>
    public Member? FindReadable(string name) => Members.Of(_kind).FindReadable(name) is { } member && Allows(member) ? member : null;

    public Member? FindWritable(string name) => Members.Of(_kind).FindWritable(name) is { } member && Allows(member) ? member : null;

    public IEnumerable<Operation> FindOperations(string name) => Members.Of(_kind).FindOperations(name).Where(Allows);

    private bool Allows(Member member) => Allows(member.Name) && !member.IsMarked<ClosedToScriptsAttribute>();

    /// <summary>What ends later is a download or a routine, and a script could not wait for it anyway.</summary>
    private bool Allows(Operation operation) => Allows(operation.Name) && !operation.IsMarked<ClosedToScriptsAttribute>()
        && !operation.ResultType.IsAssignableTo(typeof(Task)) && !operation.ResultType.IsAssignableTo(typeof(IEnumerator));

    private bool Allows(string name)
    {
        if (_kind == typeof(NetworkObject)) return OpenOfNetworkObject.Contains(name);
        foreach (var (kind, member) in ClosedBelowProgram)
            if (member == name && _kind.IsAssignableTo(kind)) return false;
        return IsOpen;
    }
}

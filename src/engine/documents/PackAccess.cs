namespace Kovra.Engine;

/// <summary>
/// Lets the documents of a pack put this kind of component on their objects, set its members and call its operations; on a
/// member, only that one. Packs are downloaded, and whoever enters a room takes its pack as it is: open nothing that leads to
/// the account, files, addresses or the microphone. Kinds without the mark, derived ones too, are closed.
/// </summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Property | AttributeTargets.Field | AttributeTargets.Method, Inherited = false)]
public sealed class OpenToPacksAttribute : Attribute;

/// <summary>What a document that came in a pack may ask for.</summary>
internal static class PackAccess
{
    public static bool IsOpen(Type kind) => kind.IsDefined(typeof(OpenToPacksAttribute), inherit: false);

    public static bool IsOpen(Type kind, Member member) => IsOpen(kind) || member.IsMarked<OpenToPacksAttribute>();

    public static bool IsOpen(Type kind, Operation operation) => IsOpen(kind) || operation.IsMarked<OpenToPacksAttribute>();
}

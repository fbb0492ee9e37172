/// <summary>
/// Lets room scripts find this kind of component, and those derived from it, and use all its public members. Scripts are
/// downloaded code: open nothing that leads to the account, keys, files, addresses or the microphone. Without the mark a kind
/// does not exist for them.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class OpenToScriptsAttribute : Attribute
{
    /// <summary>Off where making one late does harm, as with what hides its object or rebuilds other parts of it.</summary>
    public bool CanBeAdded { get; init; } = true;
}

/// <summary>
/// On a member of an open kind: scripts do not have it. On a class: they do not see its object either, nor anything below it,
/// so that they cannot read its labels or press its buttons.
/// </summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Property | AttributeTargets.Field | AttributeTargets.Method)]
public sealed class ClosedToScriptsAttribute : Attribute;

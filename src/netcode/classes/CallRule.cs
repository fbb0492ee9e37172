using System.ComponentModel;

namespace Kovra.Netcode;

[EditorBrowsable(EditorBrowsableState.Never)]
public enum CallKind { Command, ClientCall, TargetCall }

/// <summary>What the layer has to know about a command or call before it runs. Written by the generator.</summary>
[EditorBrowsable(EditorBrowsableState.Never)]
public sealed record CallRule(CallKind Kind, string Name, ushort Id, Channel Channel,
    bool FromAnyone = false, bool ExceptOwner = false, bool Skippable = false);

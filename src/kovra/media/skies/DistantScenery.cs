using Kovra.Engine;

namespace Kovra.Network;

/// <summary>Marks a renderer that takes no light, such as painted mountains, and so has to be tinted to go with the sky.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class DistantScenery : Component;

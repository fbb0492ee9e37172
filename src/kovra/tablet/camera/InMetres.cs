using System.Numerics;
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Undoes the scale of the canvas that it lies on, which differs between devices: its children are placed in metres.</summary>
public sealed class InMetres : Behaviour
{
    protected override void OnEnabled() => Transform.LocalScale = Vector3.One / Transform.Parent!.WorldScale;
}

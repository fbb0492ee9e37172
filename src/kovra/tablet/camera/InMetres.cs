using System.Numerics;
using Kovra.Engine;

namespace Kovra.UI;

/// <summary>Undoes the scale of the canvas that it lies on, which differs and changes: its children are placed in metres.</summary>
public sealed class InMetres : Behaviour
{
    protected override void LateTick() => Transform.LocalScale = Vector3.One / Transform.Parent!.WorldScale;
}

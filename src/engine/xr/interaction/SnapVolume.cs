using System.Numerics;

namespace Kovra.Engine;

/// <summary>Makes a small thing easy to hit: a ray that enters the trigger on this object bends to it.</summary>
[OpenToPacks]
public sealed class SnapVolume : InteractionPart
{
    public Interactable? Interactable { get => field.OrNone(); set; }

    /// <summary>Where rays end.</summary>
    [NotInScenes] public Vector3 Point => (Interactable?.AttachPoint.OrNone() ?? Interactable?.Transform ?? Transform).Position;
}

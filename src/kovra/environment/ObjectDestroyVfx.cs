using System.Numerics;
using Kovra.Engine;

/// <summary>The puff where a thing was deleted. There is none yet: things just vanish.</summary>
public static class ObjectDestroyVfx
{
    public static void Register(Template? destroyEffectTemplate) { }

    public static void Play(Vector3 position, Quaternion rotation) { }
}

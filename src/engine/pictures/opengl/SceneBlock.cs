/*
 * Gathers the values that shaders read while one camera is drawn, as a plain run of memory whose
 * field order and sizes must match the GLSL side. LookThrough fills only what follows from the
 * camera and its target, and leaves the other fields untouched.
 */
using System.Numerics;
using System.Runtime.CompilerServices;

namespace Kovra.Engine;

/// <summary>What shaders know of the scene. The same fields in the same order as in library/scene.glsl.</summary>
internal struct SceneBlock
{
    public const int MostLamps = 32;

    public Matrix4x4 WorldToClip, ClipToWorld, WorldToShadow;
    public Vector4 Eye, Ahead, PictureSize, Clock, ToSun, SunColor, ShadowPixel;
    public Harmonics SkyLight;
    public Vector4 Exposure, Fog, Air, RoomScale, RoomOffset;
    public Lamps LampData;

    [InlineArray(9)]
    public struct Harmonics { private Vector4 _first; }

    /// <summary>
    /// Three vectors for each lamp, 96 in all.
    /// </summary>
    [InlineArray(MostLamps * 3)]
    public struct Lamps { private Vector4 _first; }

    public void LookThrough(Camera camera, Framebuffer target)
    {
        WorldToClip = camera.ToView * camera.Projection;
        Matrix4x4.Invert(WorldToClip, out ClipToWorld);
        Eye = new Vector4(camera.Transform.Position, camera.Orthographic ? 1 : 0);
        Ahead = new Vector4(camera.Transform.Forward, camera.ViewDistance);
        var size = new Vector2(target.Width, target.Height);
        // A target of 800 by 600 gives (800, 600, 1/800, 1/600).
        PictureSize = new Vector4(size, 1 / size.X, 1 / size.Y);
    }
}

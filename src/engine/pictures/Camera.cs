using System.Numerics;

namespace Kovra.Engine;

/// <summary>What stands behind everything that a camera draws.</summary>
public enum CameraBackground
{
    Sky,
    Color,
    /// <summary>What was drawn before shows through, as for a picture of things held in front of the scene.</summary>
    Keep,
}

/// <summary>An eye in the scene. It looks along its object's forward and draws to the screen or into a texture.</summary>
[OpenToPacks]
public sealed class Camera : Behaviour
{
    public const string MainTag = "MainCamera";

    private const float FarOfTextures = 1000;

    /// <summary>Degrees from the lower to the upper edge.</summary>
    public float FieldOfView { get; set; } = 60;

    /// <summary>Metres; what is nearer or farther is not drawn. With 0, the quality says how far a camera of the screen sees.</summary>
    public float Near { get; set; } = 0.1f;
    public float Far { get; set; }

    /// <summary>Far things look as large as near ones.</summary>
    public bool Orthographic { get; set; }
    public float OrthographicHalfHeight { get; set; } = 5;

    /// <summary>One bit for each layer that it sees.</summary>
    public int LayerMask { get; set; } = Layers.All;

    public CameraBackground Background { get; set; } = CameraBackground.Sky;
    public Color BackgroundColor { get; set; } = new(0.07f, 0.09f, 0.16f);

    /// <summary>Cameras with lower numbers draw first.</summary>
    public int Order { get; set; }

    /// <summary>The part of the picture it fills; (0, 0, 1, 1) is all of it.</summary>
    public Rect Viewport { get; set; } = new(0, 0, 1, 1);

    /// <summary>Draws into this texture in place of the screen.</summary>
    public RenderTexture? Target { get; set; }

    /// <summary>The display it shows on. Only display 0 has a window; on others it is on, but draws nothing.</summary>
    public int Display { get; set; }

    /// <summary>Lets shaders ask how far the solid things behind a pixel are, for soft edges of mist and water.</summary>
    public bool KeepsDepth { get; set; }

    /// <summary>
    /// The user's eyes: the active camera with the tag "MainCamera" that draws to the screen, else the first other one.
    /// </summary>
    public static Camera? Main
    {
        get
        {
            Camera? best = null;
            foreach (var list in World.Current.Index.Of(typeof(Camera)))
                foreach (var component in list)
                {
                    var camera = (Camera)component;
                    if (!camera.IsActive || !camera.DrawsToScreen) continue;
                    if (best == null || camera.Rank.CompareTo(best.Rank) < 0) best = camera;
                }
            return best;
        }
    }

    /// <summary>Metres: how far it sees at present.</summary>
    [NotInScenes] public float ViewDistance => Far > 0 ? Far : DrawsToScreen ? Screen.Current.Quality.ViewDistance : FarOfTextures;

    /// <summary>Nothing shines through what it draws.</summary>
    [NotInScenes]
    public bool FillsPicture => Viewport == new Rect(0, 0, 1, 1)
        && (Background == CameraBackground.Sky || (Background == CameraBackground.Color && BackgroundColor.A >= 1));

    [NotInScenes] public bool DrawsToScreen => !Target.Exists() && Display == 0;

    /// <summary>Width and height of what it draws, in pixels.</summary>
    [NotInScenes]
    public Vector2 PixelSize
    {
        get
        {
            var (width, height) = Target.Exists() ? (Target.Width, Target.Height) : (Screen.Current.Width, Screen.Current.Height);
            return Vector2.Max(new Vector2(width * Viewport.Width, height * Viewport.Height), Vector2.One);
        }
    }

    /// <summary>From the world to the camera's own space: x right, y up, z ahead. The object's size does not count.</summary>
    [NotInScenes]
    public Matrix4x4 ToView =>
        Matrix4x4.CreateTranslation(-Transform.Position) * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(Transform.WorldRotation));

    /// <summary>From the camera's space to the corners of its picture: -1 to 1 in each direction after the division by w.</summary>
    [NotInScenes]
    public Matrix4x4 Projection
    {
        get
        {
            var aspect = PixelSize.X / PixelSize.Y;
            var (near, far) = (Near, MathF.Max(ViewDistance, Near + 0.01f));
            var projection = new Matrix4x4();
            if (Orthographic)
            {
                projection.M11 = 1 / (OrthographicHalfHeight * aspect);
                projection.M22 = 1 / OrthographicHalfHeight;
                projection.M33 = 2 / (far - near);
                projection.M43 = -(far + near) / (far - near);
                projection.M44 = 1;
                return projection;
            }
            near = MathF.Max(near, 0.001f);
            var scale = 1 / MathF.Tan(Math.Clamp(FieldOfView, 1, 179) * Rotation.ToRadians / 2);
            projection.M11 = scale / aspect;
            projection.M22 = scale;
            projection.M33 = (far + near) / (far - near);
            projection.M43 = -2 * far * near / (far - near);
            projection.M34 = 1;
            return projection;
        }
    }

    /// <summary>Pixels from the lower left corner of the screen, and metres ahead; below 0 the point lies behind.</summary>
    public Vector3 ToScreen(Vector3 worldPoint)
    {
        var inView = Vector3.Transform(worldPoint, ToView);
        var clip = Vector4.Transform(new Vector4(inView, 1), Projection);
        var across = clip.W == 0 ? default : new Vector2(clip.X, clip.Y) / clip.W;
        return new Vector3((across + Vector2.One) / 2 * PixelSize + ViewportCorner, inView.Z);
    }

    /// <summary>From the eye through a pixel, counted from the lower left corner of the screen.</summary>
    public Ray ScreenRay(Vector2 pixel) => ViewportRay((pixel - ViewportCorner) / PixelSize);

    /// <summary>From the eye through a point of its picture; (0.5, 0.5) is the middle.</summary>
    public Ray ViewportRay(Vector2 fraction)
    {
        var projection = Projection;
        var across = fraction * 2 - Vector2.One;
        var sideways = new Vector3(across.X / projection.M11, across.Y / projection.M22, 0);
        return Orthographic
            ? new Ray(Transform.Position + Transform.ToWorldDirection(sideways), Transform.Forward)
            : new Ray(Transform.Position, Transform.ToWorldDirection(sideways + Vector3.UnitZ));
    }

    /// <summary>Draws into its target now, whether it is switched on or not. Without a target or a window nothing happens.</summary>
    public void Draw()
    {
        if (Target.Exists()) Screen.Of(SceneObject.World).Device?.Draw(this);
    }

    private Vector2 ViewportCorner => Target.Exists()
        ? new Vector2(Viewport.X * Target.Width, Viewport.Y * Target.Height)
        : new Vector2(Viewport.X * Screen.Current.Width, Viewport.Y * Screen.Current.Height);

    private (int, int, int) Rank => (SceneObject.Tag == MainTag ? 0 : 1, Order, InstanceId);
}

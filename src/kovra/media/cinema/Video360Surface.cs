using System.Numerics;
using Kovra.Engine;

/// <summary>What shows a 360 film: a panoramic sky and, if wanted, a sphere around the viewer that hides all that is further off.</summary>
internal sealed class Video360Surface
{
    private const string Tint = "_Tint";

    private readonly SceneObject? _interiorSphere;
    private Transform? _viewAnchor;

    /// <param name="sphereRadius">Metres; null for no sphere.</param>
    public Video360Surface(SceneObject owner, Material? template, float? sphereRadius)
    {
        var shader = template?.Shader ?? Shaders.PanoramicSky;
        if (Shaders.Find(shader) == null)
        {
            Log.Error("[Network360VideoController] Skybox/Panoramic shader not found.");
            return;
        }
        Sky = template != null ? new Material(template) : new Material(shader);
        Sky.Name = $"{owner.Name}_360SkyboxRuntime";
        Sky.SetFloat("_Exposure", 1).SetFloat("_Rotation", 0);
        Bind(null);
        if (sphereRadius is not { } radius) return;

        _interiorSphere = new SceneObject("360VideoInteriorSphere", owner.Transform) { ActiveSelf = false };
        _interiorSphere.Transform.LocalScale = new Vector3(-2, 2, 2) * radius;
        var renderer = _interiorSphere.Add<MeshRenderer>();
        renderer.Mesh = SimpleMesh.Sphere();
        renderer.SharedMaterial = Sky;
        renderer.CastsShadows = false;
    }

    public Material? Sky { get; }

    /// <summary>Without a picture all is nearly dark, as before a film.</summary>
    public void Bind(Texture? picture) =>
        Sky?.SetTexture(Material.MainTexture, picture).SetColor(Tint, picture == null ? Theme.Raised : Color.White);

    public void SetViewActive(bool active, Transform? viewAnchor)
    {
        _viewAnchor = active ? viewAnchor : null;
        _interiorSphere.OrNone()?.ActiveSelf = active;
    }

    /// <summary>The sphere goes along with the viewer, and never turns.</summary>
    public void FollowViewer()
    {
        if (_viewAnchor.Exists()) _interiorSphere?.Transform.SetPose(_viewAnchor.Position, Quaternion.Identity);
    }

    public void Free()
    {
        Sky?.Destroy();
        _interiorSphere?.Find<MeshRenderer>()?.Mesh?.Destroy();
    }
}

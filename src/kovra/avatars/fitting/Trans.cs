using Kovra.Engine;

/// <summary>For whoever builds a player template: dresses the skeleton of <see cref="t"/> in the meshes of <see cref="s"/>.</summary>
public sealed class Trans : Behaviour
{
    public SceneObject? s;
    public SceneObject? t;

    public void Transfer()
    {
        if (s != null && t != null) ServerAvatarMeshApplier.Apply(s, t);
    }
}

namespace Kovra.Engine;

/// <summary>What the plain data of this folder asks of the GPU, where there is one.</summary>
internal interface IGraphicsDevice
{
    bool IsSettled { get; }
    bool IsPreparing { get; }

    /// <summary>Meshes, textures and materials that take memory on the GPU.</summary>
    int KeptCount { get; }

    /// <summary>Draws into the camera's own target, outside the frame's usual order.</summary>
    void Draw(Camera camera);

    void Rehearse(Mesh mesh, Material material, bool receivesShadows);
    Task WarmUp(SceneObject thing);

    void Copy(Texture source, RenderTexture target);
    void Fill(RenderTexture target, Color color);
    Picture Read(RenderTexture texture);

    /// <summary>The whole window as the user sees it. Complete only at the end of a frame.</summary>
    Picture ReadScreen();
}

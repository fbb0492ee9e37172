using Kovra.Engine;

/// <summary>Shows on its mesh what the cameras of a sequence see, from the beginning whenever somebody comes.</summary>
public sealed class FilmScreen : Behaviour
{
    private const int Width = 640, Height = 360;

    private RenderTexture? _picture;
    private bool _hasToBegin;

    public CinematicCameraSequencer Film { get; set; } = null!;

    protected override void OnEnabled()
    {
        _picture ??= new RenderTexture(Width, Height);
        Find<MeshRenderer>()!.Material!.SetTexture(Material.MainTexture, _picture);
        foreach (var shot in Film.Shots) shot.camera!.Target = _picture;
        _hasToBegin = true;
    }

    protected override void Tick()
    {
        if (_hasToBegin) Film.Play();
        _hasToBegin = false;
    }

    protected override void OnDestroyed() => _picture?.Destroy();
}

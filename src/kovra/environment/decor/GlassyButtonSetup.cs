using Kovra.Engine;

/// <summary>Gives the image of its object a glass of its own.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class GlassyButtonSetup : Behaviour
{
    public Material? glassyMaterial;

    protected override void OnStarted()
    {
        if (glassyMaterial.Exists() && Find<Image>() is { } image) image.Material = new Material(glassyMaterial);
    }
}

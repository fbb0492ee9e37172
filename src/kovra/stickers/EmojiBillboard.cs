using Kovra.Engine;

namespace Kovra.Stickers;

/// <summary>Keeps an emoji turned to the camera.</summary>
public sealed class EmojiBillboard : Behaviour
{
    private Camera? mainCam;

    protected override void LateTick()
    {
        mainCam = mainCam.OrNone() ?? Camera.Main;
        if (mainCam != null) Transform.WorldRotation = mainCam.Transform.WorldRotation;
    }
}

using Kovra.Engine;

/// <summary>Shows a seated player the film of a 360 cinema all around. No film can be shown yet, so it never turns on.</summary>
public sealed class Player360ViewMode : Behaviour
{
    public bool isActive => false;

    public bool TryToggle(NetworkSit seat) => false;

    public void Disable() { }
}

namespace Kovra.Engine;

/// <summary>The rays of a headset's hands.</summary>
public sealed class RayPointers : PointerModule
{
    protected internal override void Feed(EventSystem events) { }
}

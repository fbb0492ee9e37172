using System.Numerics;

namespace Kovra.Engine;

/// <summary>A component that knows where on the screen its object can be pointed at, as a widget does.</summary>
public interface IOnScreen
{
    /// <summary>Pixels from the lower left corner of the window; null while the object is not to be seen.</summary>
    Vector2? ScreenPoint { get; }
}

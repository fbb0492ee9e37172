namespace Kovra.Engine;

/// <summary>A component that shows developers what it does and lets them work it, without a scene of widgets.</summary>
public interface IDebugPanel
{
    /// <summary>Called before each picture while the component is active, never without a screen.</summary>
    void ShowDebugPanel(DebugPanel panel);
}

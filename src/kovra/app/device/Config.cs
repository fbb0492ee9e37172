using Kovra.Engine;

/// <summary>What everybody may ask about this process: its device kind, the layer of the user's own body, the keys.</summary>
public static class Config
{
    public static int localPlayerLayer = ProjectLayers.NumberOf(ProjectLayers.LocalPlayer);

    /// <summary>Known once the lobby's menu or a room's network manager exists; each writes it.</summary>
    public static ref CustomRuntimePlatform currentRuntimePlatform => ref World.Current.Service<Device>().Kind;

    public static Key interactionKey = Key.E;
    public static Key scaleGizmoKey = Key.E;
    public static Key moveCloserKey = Key.Q;
    public static Key moveFartherKey = Key.PageUp;
    public static Key rotateKey = Key.R;
    public static Key scaleUpKey = Key.KeypadPlus;
    public static Key scaleDownKey = Key.KeypadMinus;
    public static Key tabletKey = Key.T;
    public static Key infoPanelKey = Key.C;
    public static Key cinema360Key = Key.Y;
    public static Key cinema360PrevVideoKey = Key.LeftBracket;
    public static Key cinema360NextVideoKey = Key.RightBracket;
    public static Key deleteKey = Key.Delete;
    public static Key laserPointerKey = Key.F1;
    public static Key confettiKey = Key.F2;
    public static Key penDrawKey = Key.F3;
    public static Key standUpKey = Key.Space;
    public static Key jumpKey = Key.Space;

    public static int LocalPlayerLayerMask => 1 << localPlayerLayer;

    private sealed class Device
    {
        public CustomRuntimePlatform Kind = CustomRuntimePlatform.WindowsEditor;
    }
}

using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>The themes of a room, and two shared choices among them: its sky, and what its cube-map surfaces show.</summary>
[OpenToScripts, OpenToPacks]
public sealed partial class NetworkSkyboxController : BoundedComponent
{
    private const string SurfaceShader = "Custom/CubemapUnlit", SurfaceCube = "_Cube";
    private static readonly string[] CubeProperties = ["_Tex", SurfaceCube, Material.MainTexture];

    /// <summary>The first stands for the scene as it was made. The place in this list is what travels.</summary>
    [ClosedToScripts] public List<SkyboxItem> skyboxItems = [];

    /// <summary>Left empty, it is all renderers of the scene with the shader for it.</summary>
    [ClosedToScripts] public Renderer[] cubemapUnlitRenderers = [];

    // A new sky has every client measure the light of the room again.
    private readonly GuestAllowance _choices = new(atOnce: 10, perSecond: 1);
    private RoomLighting? _lighting;

    [Synced(Hook = nameof(OnSkyboxIndexChanged))] private partial int currentSkyboxIndex { get; set; }
    [Synced(Hook = nameof(OnCubemapIndexChanged))] private partial int currentCubemapIndex { get; set; }

    public static NetworkSkyboxController? Instance => SceneSingleton.Get<NetworkSkyboxController>();

    /// <summary>On clients, with the index; also once when the controller appears.</summary>
    [NotInScenes] public SceneEvent<int> SkyboxChanged { get; } = new();
    [NotInScenes] public SceneEvent<int> CubemapChanged { get; } = new();

    /// <summary>Without any, a choice among cube maps would show nowhere.</summary>
    [NotInScenes, ClosedToScripts] public bool HasCubemapSurfaces => FindSurfaces().Length > 0;

    public int CurrentSkyboxIndex => currentSkyboxIndex;
    public int CurrentCubemapIndex => currentCubemapIndex;

    [Command(FromAnyone = true)] public partial void CmdSetSkybox(int index);
    [Command(FromAnyone = true)] public partial void CmdSetCubemap(int index);

    [ClosedToScripts] public Picture? GetPreviewImage(int index) => skyboxItems.ElementAtOrDefault(index).previewImage;

    protected override void OnCreated() => SceneSingleton.Register(this);

    protected override void OnStartClient()
    {
        if (currentSkyboxIndex != 0) ApplySkybox(currentSkyboxIndex);
        if (currentCubemapIndex != 0) ApplyCubemap(currentCubemapIndex);
        SkyboxChanged.Invoke(currentSkyboxIndex);
        CubemapChanged.Invoke(currentCubemapIndex);
    }

    private void RunCmdSetSkybox(int index)
    {
        if (SenderCanChoose(index)) currentSkyboxIndex = index;
    }

    private void RunCmdSetCubemap(int index)
    {
        if (SenderCanChoose(index)) currentCubemapIndex = index;
    }

    private bool SenderCanChoose(int index) =>
        RoomPermissionHelper.ServerConnectionCanSetTheme(Sender) && index >= 0 && index < skyboxItems.Count && Admits(Sender, _choices);

    private void OnSkyboxIndexChanged(int before, int now)
    {
        ApplySkybox(now);
        SkyboxChanged.Invoke(now);
    }

    private void OnCubemapIndexChanged(int before, int now)
    {
        ApplyCubemap(now);
        CubemapChanged.Invoke(now);
    }

    private void ApplySkybox(int index)
    {
        if (skyboxItems.ElementAtOrDefault(index) is not { material: { } sky } item) return;
        if (NetworkClient.LocalPlayer?.Find<Player360ViewMode>() is { IsActive: true } view) view.RoomSky = sky;
        else Atmosphere.Current.Sky = sky;
        (_lighting ??= new RoomLighting()).Apply(item.light ?? new ThemeLight());
    }

    private void ApplyCubemap(int index)
    {
        if (skyboxItems.ElementAtOrDefault(index).material is not { } sky) return;
        if (CubeProperties.Where(sky.Has).Select(sky.GetTexture).OfType<CubeTexture>().FirstOrDefault() is not { } cube) return;
        foreach (var surface in FindSurfaces())
            if (surface.Exists()) (surface.Overrides ??= new MaterialValues()).SetTexture(SurfaceCube, cube);
    }

    private Renderer[] FindSurfaces()
    {
        if (cubemapUnlitRenderers.Length == 0)
            cubemapUnlitRenderers = [.. Search.All<Renderer>(alsoInactive: true).Where(one => one.SharedMaterial?.Shader == SurfaceShader)];
        return cubemapUnlitRenderers;
    }

    /// <summary>One theme.</summary>
    public struct SkyboxItem
    {
        /// <summary>In English; the languages translate it.</summary>
        public string? name;
        public Material? material;
        public Picture? previewImage;

        /// <summary>Without one, the sun and the lamps are as the scene has them.</summary>
        public ThemeLight? light;
    }
}

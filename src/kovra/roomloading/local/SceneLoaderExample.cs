using Kovra.Engine;

/// <summary>Shows the shortest way to a scene of the catalog.</summary>
public sealed class SceneLoaderExample : Behaviour
{
    private const string Address = "Assets/Scenes/10SitRoom.scene.yaml";

    protected override void OnStarted() => SceneObject.FindOrAdd<AddressableLocalLoader>().LoadScene(Address);
}

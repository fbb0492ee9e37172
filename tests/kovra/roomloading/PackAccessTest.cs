/*
 * Checks what the YAML of a downloaded room may name and set. Each test writes its files into a
 * temporary pack folder; Read then wraps a list of objects as the scene "Room" and loads it
 * through Resources, which is given that folder and the shipped content. What is refused turns up
 * twice, as an error in the test world and as an entry in the document's Mistakes. The test of
 * what is offered expects no mistakes, then makes the room in the same world and looks at the
 * objects that came out.
 */
using Kovra.Engine;
using Kovra.Network;

namespace Kovra.Tests;

/// <summary>A room is downloaded, and made by somebody whom its visitors do not know.</summary>
public sealed class PackAccessTest : IDisposable
{
    private readonly TestWorld _world = new();
    /// <summary>
    /// xUnit makes a new instance for each case, so no case sees a file that another has written.
    /// </summary>
    private readonly DirectoryInfo _pack = Directory.CreateTempSubdirectory("kovra-pack-");

    public PackAccessTest() => ProjectLayers.Name(); // Things that people can take lie on one.

    public void Dispose()
    {
        _world.Dispose();
        // By now the folder holds files, and without the recursive flag Delete would throw.
        _pack.Delete(recursive: true);
    }

    /// <summary>
    /// Some rows name the forbidden thing outright; others get at it through a property, a button's
    /// call, the moves of a clip or a template to be made later. The answer begins with the path of
    /// the object at fault where a call is refused: Trap as a child of RoomSession is
    /// "RoomSession/Trap", but just "Trap" when it stands at the top.
    /// </summary>
    [Theory]
    [InlineData("the account", "- { name: Account, KovraApiManager: }", "KovraApiManager is not offered to rooms.")]
    [InlineData("screens of the lobby", "- template: AuthPanel", "The template \"AuthPanel\" is not offered to rooms, since it holds")]
    [InlineData("another server, which would be sent the token",
        "- { template: RoomSession, SimpleNetworkManager: { networkAddress: thief.example } }",
        "\"networkAddress\" of SimpleNetworkManager is not offered to rooms.")]
    [InlineData("other players", "- { template: RoomSession, SimpleNetworkManager: { playerTemplate: DesktopPlayer } }",
        "\"playerTemplate\" of SimpleNetworkManager is not offered to rooms.")]
    [InlineData("the session, through a button",
        "- { template: RoomSession, children: [{ name: Trap, Button: { clicked: { RoomSession: StopClient } } }] }",
        "RoomSession/Trap: SimpleNetworkManager is not offered to rooms.")]
    [InlineData("another scene, through the one thing that is open beside it",
        "- { name: Trap, Button: { clicked: { RoomSession/Administration: RoomResetManager.ResetRoomAndChangeScene(Lobby) } } }\n"
        + "- template: RoomSession",
        "Trap: RoomResetManager is not offered to rooms.")]
    [InlineData("what is closed, by moving it",
        "- { name: Trap, children: [{ template: RoomSession }], ClipPlayer: { clips: { clip: "
        + "{ moves: { RoomSession: { SimpleNetworkManager.autoCreatePlayer: false } } } } } }",
        "\"autoCreatePlayer\" of SimpleNetworkManager is not offered to rooms.")]
    [InlineData("a closed template, to be made later",
        "- { name: Box, NetworkThrowableObject: { destroyEffectTemplate: AuthPanel } }",
        "The template \"AuthPanel\" is not offered to rooms, since it holds")]
    public void It_cannot_reach(string what, string wish, string answer)
    {
        _world.ExpectError(answer);
        // Exactly one mistake is allowed, so a wish that also stumbles over something else, such
        // as a misspelt name, fails here. The label only tells which row it was.
        Assert.True(Read(wish).Mistakes.Count == 1, what);
    }

    [Fact]
    public void It_can_set_what_is_offered_and_use_its_own_templates_in_each_other()
    {
        // These three are written before Read because the scene names them by file name without
        // the endings. Entrance is itself made from the shipped RoomSession, so whatever the scene
        // sets on it goes through two templates.
        File.WriteAllText(Path.Combine(_pack.FullName, "Entrance.template.yaml"), "template: RoomSession");
        File.WriteAllText(Path.Combine(_pack.FullName, "Balloon.template.yaml"), "NetworkObject:");
        File.WriteAllText(Path.Combine(_pack.FullName, "slides.texture.yaml"), "width: 640");
        var room = Read("""
            - template: Entrance
              SimpleNetworkManager: { sendRate: 60 }
              parts: { Spawners/Objects: { NetworkObjectSpawner: { spawnableTemplates: [ConfettiBlast, DrawLineObject, Balloon] } } }
            - { name: Lamp, Light: { intensity: 2 } }
            - { name: Switch, Button: { text: "On", clicked: { Lamp: Light.Destroy } } }
            - { name: Reset, Button: { text: "Reset", clicked: { Entrance/Administration: ResetRoom } } }
            - { name: Gate, RoomAnimatorReset: { idleStateName: Shut } }
            - { name: Ball, NetworkThrowableObject: { throwSpeedThreshold: 2 } }
            - { name: Throwables, NetworkThrowableManager: { keepList: [Ball] } }
            - template: RoomMedia
              NetworkImageSpawner: { spawnDistance: 4, spawnOffset: [0, 2, 0], maxImagesPerGuest: 20, maxImagesInRoom: 60 }
              NetworkModelSpawner: { maxModelsInRoom: 4 }
            - { name: TV, NetworkPdfController: { renderTexture: slides }, Network360VideoController: { renderTexture: slides } }
            - { name: Wall, MeshRenderer: { sharedMaterials: { mainTex: slides } }, Camera: { target: slides } }
            - { name: Stickers, StickerMenuManager: { stickerButtonTemplate: StickerButton, stickerDatabase: StickerDatabase } }
            - { template: FilmPlayer, TutorialVideoPlayerUI: { tutorialTitle: Welcome } }
            - { name: Late, AddressableXRLoader: { addressableReference: furniture/Sofa }, XRTeleportDiagnostic:, NetworkSceneIdDebugger: }
            - { name: Sword, Headset_NetworkObjects: { stealable: true }, GrabInteractable: { selectExited: { Sword: Release } } }
            """);
        Assert.Empty(room.Mistakes);
        var texture = _world.World.Scenes.LoadNow("Room", room.Make).FindByPath("Wall")!.Find<Camera>()!.Target!;
        // The file of the texture gives only a width of 640; the height of 720 is what comes of
        // leaving it out.
        Assert.Equal((640, 720), (texture.Width, texture.Height));
        // The order counts too, and Balloon from the pack has to stand beside two templates that
        // the pack does not hold.
        Assert.Equal(["ConfettiBlast", "DrawLineObject", "Balloon"],
            Search.First<NetworkObjectSpawner>(alsoInactive: true)!.spawnableTemplates.Select(template => template!.Plan.Name));
        // It has to be the same object, not an equal one: with a copy each, the wall would not
        // show what the camera draws.
        Assert.Same(texture, Search.ByName("Wall")!.Find<MeshRenderer>()!.SharedMaterial!.GetTexture(Material.MainTexture));
    }

    /// <summary>
    /// The list must begin at column zero, where it is still valid YAML beneath the key. Mistakes
    /// do not throw here; they come back with the document.
    /// </summary>
    private SceneDocument Read(string objects)
    {
        File.WriteAllText(Path.Combine(_pack.FullName, "Room.scene.yaml"), $"objects:\n{objects}\n");
        return new Resources(new FolderSource(_pack.FullName), Resources.Shipped).Load<SceneDocument>("Room")!;
    }
}

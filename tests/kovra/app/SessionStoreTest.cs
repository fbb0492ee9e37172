/*
 * Checks that the user, the chosen avatar and the settings held by ClientSessionManager last from
 * one start to the next. Every test gets a temporary data folder and a TestWorld that uses it.
 * Restart replaces the world but keeps the folder, so whatever is read afterwards has come from
 * disk. The session members are imported statically and work on the current world, and values
 * under other keys are written or read through Saves and Preferences directly.
 */
using Kovra.API.Models;
using Kovra.Engine;
using static ClientSessionManager;

namespace Kovra.Tests;

public sealed class SessionStoreTest : IDisposable
{
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-session-");
    private TestWorld _world;

    public SessionStoreTest() => _world = Start();

    /// <summary>
    /// Looked up at each use, because Restart replaces the world and a kept reference would point
    /// to the store of the disposed one.
    /// </summary>
    private static SaveStore Saves => World.Current.Data.Saves;

    public void Dispose()
    {
        // The world goes first, since files it still holds open could stop the folder from being
        // deleted.
        _world.Dispose();
        _folder.Delete(recursive: true);
    }

    [Fact]
    public void A_first_start_has_nobody_and_the_usual_settings()
    {
        Assert.Equal((false, "", "", 7777, -1, -1), (UserExist(), GetUserToken(), SceneIP, ScenePort, SelectedAvatarId, AvatarIndex));
        Assert.Equal((1, 0, 60, 1.4f, 1.4f, ""), (MasterVolume, QualityLevel, TargetFrameRate, MicGate, MicVolume, MicrophoneDevice));
    }

    [Fact]
    public void The_next_start_finds_everything_and_only_settings_are_announced()
    {
        var announced = 0;
        void Count() => announced++;
        SettingsChanged.AddListener(Count);
        var profile = new Customer { selected_avatar = 3, semat = "Pilot" };
        CurrentUser = new User { token = "t", first_name = "سارا", roles = ["Admin"], customer = profile };
        (SceneIP, ScenePort) = ("10.0.0.1", 7000);
        SetSelectedAvatar(3, "3.glb");
        (MasterVolume, MicrophoneDevice) = (3, "Desk");
        SettingsChanged.RemoveListener(Count);
        // The two settings count once each. The user, the server address and the avatar were also
        // set while Count was listening and add nothing.
        Assert.Equal(2, announced);

        Restart();
        Assert.True(CurrentUser is { token: "t", FullName: "سارا", roles: ["Admin"], customer: { selected_avatar: 3, semat: "Pilot" } });
        Assert.Equal(("10.0.0.1", 7000, 3, "3.glb"), (SceneIP, ScenePort, SelectedAvatarId, SelectedAvatarGlbUrl));
        // The volume of 3 comes back as 2, and the same 2 lies under the key PlaybackVolume.
        Assert.Equal((2, 2, "Desk"), (MasterVolume, Saves.Load("PlaybackVolume", 0f), MicrophoneDevice));
        Assert.Equal("Desk", World.Current.Data.Preferences.Load("SelectedMicrophone", ""));
    }

    [Fact]
    public void The_token_lies_in_a_file_of_its_owner_alone_and_in_none_after_signing_out()
    {
        const string token = "0f9e8d7c6b5a";
        MasterVolume = 0.5f;
        CurrentUser = new User { token = token };
        // The second save of the same token shows that no earlier copy stays behind: Assert.Single
        // fails if two files hold it.
        CurrentUser = new User { token = token, first_name = "Mina" };
        var file = Assert.Single(Files(), HoldsToken);
        if (!OperatingSystem.IsWindows()) Assert.Equal(UnixFileMode.UserRead | UnixFileMode.UserWrite, file.UnixFileMode);

        RemoveCurrentUser();
        Assert.DoesNotContain(Files(), HoldsToken);
        Restart();
        Assert.Equal((false, 0.5f), (UserExist(), MasterVolume));

        FileInfo[] Files() => _folder.GetFiles("*", SearchOption.AllDirectories);

        static bool HoldsToken(FileInfo file)
        {
            if (file.Length == 0) return false; // The lock of the folder.
            // Sharing for reading and writing is allowed because the running world may have the
            // file open.
            using var text = new StreamReader(file.Open(FileMode.Open, FileAccess.Read, FileShare.ReadWrite));
            return text.ReadToEnd().Contains(token);
        }
    }

    [Fact]
    public void Settings_of_an_older_version_are_brought_over()
    {
        Saves.Save("PlaybackVolume", 0.5f);
        Saves.Save("Framerate", 90);
        World.Current.Data.Preferences.Save("SelectedOutputDevice", "Speakers");

        // The values were stored under other keys, the device even in Preferences. Reading the
        // properties finds them, and after that they also exist in Saves under the keys checked
        // below.
        Assert.Equal((0.5f, 90, "Speakers"), (MasterVolume, TargetFrameRate, AudioDevice));
        Assert.All((string[])["MasterVolume", "TargetFrameRate", "AudioDevice"], key => Assert.True(Saves.Exists(key)));
    }

    [Fact]
    public void An_avatar_that_the_catalogue_does_not_know_keeps_the_last_place_that_was_known()
    {
        ServerAvatarCatalog.SetEntries([new() { id = 7 }, new() { id = 8 }]);
        SetSelectedAvatar(8, null);
        // Id 8 stands at index 1. Id 99 is not in the catalogue, so the index stays 1 until the
        // selection is cleared.
        SetSelectedAvatar(99, "99.glb");
        Assert.Equal(1, AvatarIndex);
        ClearSelectedAvatar();
        Assert.Equal((false, -1, null), (HasSelectedAvatar, AvatarIndex, SelectedAvatarGlbUrl));
    }

    /// <summary>
    /// Wishes outside 0 to 2 end at the nearest bound: -1 gives tier 0 and 7 gives tier 2.
    /// </summary>
    [Theory]
    [InlineData(-1, 0, 0, 16, 4, 22, 38, 90)]
    [InlineData(1, 1, 0, 20, 3, 28, 45, 120)]
    [InlineData(7, 2, 2, 24, 2, 32, 50, 2000)]
    public void The_nearest_tier_applies(int wish, int tier, int samples, float overlap, int stagger, float on, float off, float far)
    {
        var camera = new SceneObject("Camera").Add<Camera>();
        var (screen, width) = (Screen.Current, Screen.Current.Width);
        QualityLevel = wish;

        Assert.Equal((tier, tier, samples, far), (QualityLevel, screen.Quality.Level, screen.Quality.AntiAliasing, camera.ViewDistance));
        Assert.Equal((overlap, stagger), (ObstaclePhysicsQuery.OverlapCullDistance, ObstaclePhysicsQuery.OverlapStaggerPhase));
        Assert.Equal((on, off), (ObstacleAnimatorDistanceCullManager.EnableDistance, ObstacleAnimatorDistanceCullManager.DisableDistance));
        Assert.Equal(width, screen.Width);
    }

    [Fact]
    public void A_start_applies_the_stored_tier_and_pace_and_a_change_of_tier_leaves_v_sync_on()
    {
        // Written past the property, so nothing is applied until AutoApplyOnLaunch reads it. The 9
        // then becomes tier 2.
        Saves.Save("QualityLevel", 9);
        Saves.Save("Framerate", 90);
        MobileQualityManager.AutoApplyOnLaunch();
        Assert.Equal((2, false, 90), (QualityLevel, Screen.Current.VSync, World.Current.MainLoop.FrameRate));

        VSync = true;
        QualityLevel = 0;
        // With v-sync on the main loop has no rate of its own, shown as -1, and the new tier must
        // not bring the 90 back.
        Assert.Equal((true, -1), (Screen.Current.VSync, World.Current.MainLoop.FrameRate));
    }

    private TestWorld Start() => new(usual => usual with { DataFolder = _folder.FullName });

    /// <summary>
    /// Disposes before starting, so that two worlds never hold the same folder at once.
    /// </summary>
    private void Restart()
    {
        _world.Dispose();
        _world = Start();
    }
}

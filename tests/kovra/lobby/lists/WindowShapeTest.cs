/*
 * Checks that controls neither leave the window nor cover each other, for each panel, two
 * languages and five window shapes. The test switches panel and size, and AssertFits compares the
 * controls' corners on screen with the window and with one another.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Lists;

public sealed class WindowShapeTest(LobbyServices services) : SignedInTest(services)
{
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void On_every_panel_the_controls_lie_apart_and_inside_the_window_whatever_its_shape(int language)
    {
        var lobby = SignIn(before: () => ClientSessionManager.LanguageIndex = language);
        foreach (var panel in lobby.Screens.panels)
        {
            lobby.Navigation.NavigateTo(panel!.Name, true);
            // The shapes reach from upright (500 by 900) to very flat (1900 by 500).
            foreach (var (width, height) in ((int, int)[])[(1280, 720), (1920, 1080), (960, 1080), (500, 900), (1900, 500)])
            {
                Screen.Current.Resize(width, height);
                // The layout follows a new size only as frames run, so the corners are read after
                // two of them.
                lobby.Frames(2);
                AssertFits(lobby, new Vector2(width, height));
            }
        }
    }

    private static void AssertFits(TestLobby lobby, Vector2 window)
    {
        // A list may be longer than its window.
        var controls = lobby["Screen"].FindAllInChildren<Control>()
            .FindAll(control => control.SceneObject.FindInParents<ScrollView>() == null);
        // With nothing found the loops below would pass without checking, so more than one control
        // is demanded.
        Assert.True(controls.Count > 1);
        foreach (var (index, control) in controls.Index())
        {
            var (low, high) = Corners(control);
            // Each comparison holds only if both axes are within bounds: a low corner of (-1, 5)
            // becomes (0, 5) and no longer equals itself.
            Assert.True(Vector2.Max(low, default) == low && Vector2.Min(high, window) == high, $"{control} is cut off at {window}.");
            foreach (var other in controls.Skip(index + 1).Where(other => !IsEyeOfPassword(other)))
            {
                // The size of the common area, negative on an axis where the two lie apart. Boxes
                // from 0 to 100 and from 99.5 to 200 share 0.5 and count as touching, as only more
                // than 1 on both axes is an overlap.
                var shared = Vector2.Min(high, Corners(other).High) - Vector2.Max(low, Corners(other).Low);
                Assert.False(shared is { X: > 1, Y: > 1 }, $"{control} and {other} overlap at {window}.");
            }
        }
    }

    /// <summary>
    /// This button lies inside its password field on purpose, so its overlap is no fault.
    /// </summary>
    private static bool IsEyeOfPassword(Control control) => control.SceneObject.FindInParents<PasswordToggle>()?.toggleButton == control;

    private static (Vector2 Low, Vector2 High) Corners(Control control)
    {
        var area = control.Rect.Rect;
        return (OnScreen(area.X, area.Y), OnScreen(area.XMax, area.YMax));

        Vector2 OnScreen(float x, float y) => control.Rect.ToWorldPoint(new Vector3(x, y, 0)).AsVector2();
    }
}

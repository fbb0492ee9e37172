using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Lets a window play a phone: the mouse is a finger, and while a text is edited a keyboard covers the foot of the screen
/// as the phone's own would.
/// </summary>
internal sealed class PhoneSimulator
{
    private const int AboveAllScreens = 30000;

    /// <summary>The share of the screen's height that the keyboard takes.</summary>
    private const float UprightShare = 0.34f, SidewaysShare = 0.55f;

    private readonly World _world;
    private RectTransform? _keys;

    private PhoneSimulator(World world) => _world = world;

    public static void Begin(World world)
    {
        world.Input.MouseIsFinger = true;
        world.Input.FeedWindowSize(new Vector2(world.Settings.WindowSize.Width, world.Settings.WindowSize.Height));
        world.On(FrameStep.Animate, new PhoneSimulator(world).FollowTextEntry);
    }

    private void FollowTextEntry()
    {
        var input = _world.Input;
        if (input.TextEntry is not { WantsOnScreenKeyboard: true })
        {
            if (_keys != null) Hide();
            return;
        }
        var share = input.WindowSize.X < input.WindowSize.Y ? UprightShare : SidewaysShare;
        _keys ??= MakeKeys();
        _keys.AnchorMax = new Vector2(1, share);
        input.OnScreenKeyboard.Height = (int)MathF.Ceiling(input.WindowSize.Y * share);
    }

    private void Hide()
    {
        _keys.OrNone()?.Parent!.SceneObject.Destroy();
        _keys = null;
        _world.Input.OnScreenKeyboard.Height = 0;
    }

    private RectTransform MakeKeys()
    {
        var sheet = new SceneObject("Phone Keyboard", _world.Scenes.Persistent);
        sheet.Add<Canvas>().Order = AboveAllScreens;
        sheet.Add<CanvasScaler>().PhoneSize = new Vector2(400);
        var ground = new SceneObject("Ground", sheet.Transform).Add<Image>();
        ground.Color = Theme.Surface;
        ground.Rect.Place = Place.Fill;
        ground.SceneObject.Add<HeadsetKeyboard>(keyboard => keyboard.IsCompact = true);
        return ground.Rect;
    }
}

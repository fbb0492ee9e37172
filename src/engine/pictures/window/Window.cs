using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using SDL;
using static SDL.SDL3;

namespace Kovra.Engine;

/// <summary>
/// The native window with its OpenGL context. It feeds keys, mouse and fingers to the world's input, follows the
/// world's <see cref="Screen"/>, and shows what the world draws. It closes with the world.
/// </summary>
public sealed unsafe class Window : IDisposable
{
    private static readonly TimeSpan MinimizedFrame = TimeSpan.FromSeconds(1 / 20.0);
    private static readonly TimeSpan UnchangedFrame = TimeSpan.FromSeconds(1 / 60.0);

    private readonly World _world;
    private readonly Screen _screen;
    private readonly SDL_Window* _window;
    private readonly SDL_GLContextState* _context;
    private readonly ScenePainter _painter;
    private readonly GCHandle _self;

    // What the system has been told so far; see Follow.
    private (int Width, int Height) _size;
    private string _title;
    private bool _fullScreen, _cursorLocked, _minimized, _isTakingEvents, _isClosed;
    private bool _cursorVisible = true;
    private bool? _vSync;
    private TextEntry? _textEntry;
    private SDL_Event? _heldBack;
    private Vector2 _lockedAt;

    private Window(World world, SDL_Window* window, SDL_GLContextState* context)
    {
        (_world, _screen) = (world, Screen.Of(world));
        _window = window;
        _context = context;
        _title = _screen.Title;
        _painter = new ScenePainter(world, name => SDL_GL_GetProcAddress(name));
        world.Input.Clipboard = new SystemClipboard();
        world.MainLoop.FrameBegins += TakeInput;
        world.MainLoop.FrameEnds += Show;
        _self = GCHandle.Alloc(this);
        SDL_AddEventWatch(&Watch, GCHandle.ToIntPtr(_self));
        ReadSize();
    }

    /// <summary>
    /// Opens the window that the launch settings ask for. Null where there is no display or no OpenGL 3.3, with a
    /// sentence for the user; null and no sentence where nothing is to be drawn.
    /// </summary>
    public static Window? Open(World world, out string trouble)
    {
        trouble = "";
        var settings = world.Settings;
        if (settings.Display == DisplayKind.None) return null;
        if (settings.Display == DisplayKind.Offscreen)
            SDL_SetHintWithPriority(SDL_HINT_VIDEO_DRIVER, "offscreen"u8, SDL_HintPriority.SDL_HINT_OVERRIDE);
        // Asking for a desktop that is not there would print complaints beside our own sentence.
        else if (OperatingSystem.IsLinux() && Environment.GetEnvironmentVariable("WAYLAND_DISPLAY") is null or "")
            SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "x11"u8);
        // A locked cursor is hidden only when the program says so.
        SDL_SetHint(SDL_HINT_MOUSE_RELATIVE_CURSOR_VISIBLE, "1"u8);
        // Who is in another program and presses "mute" here means it; without this the click only brings the window to the front.
        SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"u8);
        // Text fields show by themselves what the input method has under way.
        SDL_SetHint(SDL_HINT_IME_IMPLEMENTED_UI, "composition"u8);
        if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO))
        {
            trouble = $"Kovra finds no display for its window ({SDL_GetError()}). Start it from a desktop session.";
            return null;
        }

        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, (int)SDL_GLProfile.SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_DEPTH_SIZE, 24);
        var (width, height) = (settings.WindowSize.Width, settings.WindowSize.Height);
        var isOffscreen = settings.Display == DisplayKind.Offscreen;
        if (!isOffscreen) (width, height) = FitDisplay(width, height);
        // Without a display the surface keeps its first size, but a phone is turned.
        var longest = Math.Max(width, height);
        var window = SDL_CreateWindow(Screen.Of(world).Title, isOffscreen ? longest : width, isOffscreen ? longest : height,
            SDL_WindowFlags.SDL_WINDOW_OPENGL | SDL_WindowFlags.SDL_WINDOW_RESIZABLE | SDL_WindowFlags.SDL_WINDOW_HIGH_PIXEL_DENSITY);
        var context = window == null ? null : SDL_GL_CreateContext(window);
        if (isOffscreen && context != null) SDL_SetWindowSize(window, width, height);
        if (context != null) return world.Service(world => new Window(world, window, context));

        trouble = $"Kovra needs a graphics driver with OpenGL 3.3 ({SDL_GetError()}). An update of the driver often helps.";
        if (window != null) SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO);
        return null;
    }

    /// <summary>Tells the user why there is no window. Published for Windows, the program has no console that could show it.</summary>
    public static void Explain(World world, string trouble)
    {
        Log.Error(trouble);
        if (OperatingSystem.IsWindows() && world.Settings.Display == DisplayKind.Window)
            SDL_ShowSimpleMessageBox(SDL_MessageBoxFlags.SDL_MESSAGEBOX_ERROR, Screen.Of(world).Title, trouble, null);
    }

    /// <summary>Before each frame: hands what the user did to the world's input.</summary>
    public void TakeInput()
    {
        (var waiting, _heldBack) = (_heldBack, null);
        _isTakingEvents = true;
        if (waiting is { } key) Take(key);
        else TakeEvents();
        _isTakingEvents = false;
        Follow();
    }

    /// <summary>After each frame: brings the finished picture to the screen. Waits for the display when v-sync is on.</summary>
    public void Show()
    {
        // Nobody sees it and the display sets no pace, but the room goes on.
        if (_minimized) Thread.Sleep(MinimizedFrame);
        else if (_painter.HasNewPicture) SDL_GL_SwapWindow(_window);
        // The display holds back only frames that are shown.
        else if (_world.MainLoop.FrameRate <= 0) Thread.Sleep(UnchangedFrame);
        // Without a display nothing holds frames back. Dozens pile up, and the first change of a picture waits for them all.
        if (_world.Settings.Display == DisplayKind.Offscreen) _painter.Finish();
    }

    public void Dispose()
    {
        if (_isClosed) return;
        _isClosed = true;
        _world.MainLoop.FrameBegins -= TakeInput;
        _world.MainLoop.FrameEnds -= Show;
        SDL_RemoveEventWatch(&Watch, GCHandle.ToIntPtr(_self));
        _self.Free();
        _painter.Dispose();
        SDL_GL_DestroyContext(_context);
        SDL_DestroyWindow(_window);
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO);
    }

    /// <summary>
    /// While somebody holds the window's frame, Windows does not come back from the question for events, and only asks now and
    /// then for a picture. The room goes on meanwhile: others would no longer hear this user.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static SDLBool Watch(nint self, SDL_Event* happened)
    {
        var isHeld = happened->Type == SDL_EventType.SDL_EVENT_WINDOW_EXPOSED && happened->window.data1 != 0;
        if (!isHeld || GCHandle.FromIntPtr(self).Target is not Window { _isTakingEvents: true } window) return true;
        window._isTakingEvents = false;
        window._world.MainLoop.RunFrame();
        window._isTakingEvents = true;
        return true;
    }

    /// <summary>
    /// A frame does not know whether a key came before or after its text, and has room for one press of each key. So where the order
    /// matters, the key gets a frame alone.
    /// </summary>
    private void TakeEvents()
    {
        SDL_Event happened;
        var hasBegun = false;
        while (SDL_PollEvent(&happened))
        {
            if (ActsOnText(happened))
            {
                if (hasBegun) _heldBack = happened;
                else Take(happened);
                return;
            }
            hasBegun |= happened.Type is SDL_EventType.SDL_EVENT_TEXT_INPUT or SDL_EventType.SDL_EVENT_KEY_UP;
            Take(happened);
        }
    }

    private bool ActsOnText(in SDL_Event happened) =>
        _textEntry != null && happened.Type == SDL_EventType.SDL_EVENT_KEY_DOWN && !happened.key.repeat
        && KeyTable.ToKey(happened.key.key) is Key.Tab or Key.Return or Key.KeypadEnter or Key.Backspace or Key.Delete;

    private void Take(in SDL_Event happened)
    {
        var input = _world.Input;
        switch (happened.Type)
        {
            case SDL_EventType.SDL_EVENT_QUIT:
            case SDL_EventType.SDL_EVENT_WINDOW_CLOSE_REQUESTED:
                _world.MainLoop.Quit();
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
            case SDL_EventType.SDL_EVENT_WINDOW_DISPLAY_CHANGED:
                ReadSize();
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_MINIMIZED: _minimized = true; break;
            case SDL_EventType.SDL_EVENT_WINDOW_RESTORED:
            case SDL_EventType.SDL_EVENT_WINDOW_MAXIMIZED:
                _minimized = false;
                _painter.ForgetScreen();
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_EXPOSED: _painter.ForgetScreen(); break;
            // Left by a shortcut of the system.
            case SDL_EventType.SDL_EVENT_WINDOW_ENTER_FULLSCREEN: _screen.FullScreen = _fullScreen = true; break;
            case SDL_EventType.SDL_EVENT_WINDOW_LEAVE_FULLSCREEN: _screen.FullScreen = _fullScreen = false; break;
            case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_GAINED: input.FeedFocus(true); break;
            case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST: input.FeedFocus(false); break;

            case SDL_EventType.SDL_EVENT_KEY_DOWN:
            case SDL_EventType.SDL_EVENT_KEY_UP:
                input.FeedKey(KeyTable.ToKey(happened.key.key), happened.key.down);
                break;
            case SDL_EventType.SDL_EVENT_TEXT_INPUT:
                input.FeedText(Marshal.PtrToStringUTF8((nint)happened.text.text) ?? "");
                break;
            case SDL_EventType.SDL_EVENT_TEXT_EDITING:
                input.FeedComposition(Marshal.PtrToStringUTF8((nint)happened.edit.text) ?? "");
                break;

            // Fingers come as mouse events a second time; only real mice count here.
            case SDL_EventType.SDL_EVENT_MOUSE_MOTION when happened.motion.which != SDL_TOUCH_MOUSEID:
                var scale = SDL_GetWindowPixelDensity(_window);
                var place = _cursorLocked ? new Vector2(_size.Width, _size.Height) / 2
                    : FromTop(new Vector2(happened.motion.x, happened.motion.y) * scale);
                input.FeedMouse(place, new Vector2(happened.motion.xrel, -happened.motion.yrel) * scale);
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN when happened.button.which != SDL_TOUCH_MOUSEID:
            case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP when happened.button.which != SDL_TOUCH_MOUSEID:
                // The system counts 1 left, 2 middle, 3 right.
                input.FeedMouseButton(
                    happened.button.button switch { 1 => 0, 2 => 2, 3 => 1, var other => other - 1 }, happened.button.down);
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_WHEEL:
                input.FeedWheel(new Vector2(happened.wheel.x, happened.wheel.y));
                break;

            case SDL_EventType.SDL_EVENT_FINGER_DOWN: TakeFinger(happened.tfinger, TouchPhase.Began); break;
            case SDL_EventType.SDL_EVENT_FINGER_MOTION: TakeFinger(happened.tfinger, TouchPhase.Moved); break;
            case SDL_EventType.SDL_EVENT_FINGER_UP: TakeFinger(happened.tfinger, TouchPhase.Ended); break;
            case SDL_EventType.SDL_EVENT_FINGER_CANCELED: TakeFinger(happened.tfinger, TouchPhase.Canceled); break;
        }
    }

    private void TakeFinger(in SDL_TouchFingerEvent finger, TouchPhase phase)
    {
        // Systems number fingers as they like; ours must not be taken for the mouse or a ray.
        var number = (int)((ulong)finger.fingerID % PointerEvent.FirstRay);
        _world.Input.FeedTouch(number, FromTop(new Vector2(finger.x * _size.Width, finger.y * _size.Height)), phase);
    }

    private Vector2 FromTop(Vector2 pixels) => pixels with { Y = _size.Height - pixels.Y };

    private void ReadSize()
    {
        int width, height;
        SDL_GetWindowSizeInPixels(_window, &width, &height);
        _size = (width, height);
        _screen.Resize(width, height);
        _painter.ForgetScreen();
        SDL_Rect display;
        if (SDL_GetDisplayBounds(SDL_GetDisplayForWindow(_window), &display)) _screen.DisplaySize = new Vector2(display.w, display.h);
    }

    /// <summary>Whatever the program changed on its screen since the last frame is done to the window.</summary>
    private void Follow()
    {
        if (_title != _screen.Title) SDL_SetWindowTitle(_window, _title = _screen.Title);
        if (_vSync != _screen.VSync) SDL_GL_SetSwapInterval((_vSync = _screen.VSync) == true ? 1 : 0);
        if (_fullScreen != _screen.FullScreen) SDL_SetWindowFullscreen(_window, _fullScreen = _screen.FullScreen);
        if (_size != (_screen.Width, _screen.Height))
        {
            var density = SDL_GetWindowPixelDensity(_window);
            _size = (_screen.Width, _screen.Height);
            SDL_SetWindowSize(_window, (int)(_size.Width / density), (int)(_size.Height / density));
            KeepOnDisplay((int)(_size.Width / density), (int)(_size.Height / density));
        }
        // A phone has no cursor to lock, and whoever plays one needs the mouse as a finger.
        var isLocked = _screen.CursorLocked && !_world.Input.MouseIsFinger;
        if (_cursorLocked != isLocked) FollowLock(isLocked);
        if (_cursorVisible != _screen.CursorVisible)
        {
            _cursorVisible = _screen.CursorVisible;
            if (_cursorVisible) SDL_ShowCursor();
            else SDL_HideCursor();
        }
        if (_textEntry != _world.Input.TextEntry) FollowTextEntry(_world.Input.TextEntry);
    }

    private void FollowLock(bool isLocked)
    {
        if (isLocked)
        {
            float x, y;
            SDL_GetMouseState(&x, &y);
            _lockedAt = new Vector2(x, y);
        }
        // Asked for before it is free, this is the place that it comes back to. Without focus, the user needs it elsewhere.
        else if (_world.Input.HasFocus)
        {
            var middle = new Vector2(_size.Width, _size.Height) / 2 / SDL_GetWindowPixelDensity(_window);
            var place = _screen.IsCursorToCenter ? middle : _lockedAt;
            SDL_WarpMouseInWindow(_window, place.X, place.Y);
        }
        _screen.IsCursorToCenter = false;
        SDL_SetWindowRelativeMouseMode(_window, _cursorLocked = isLocked);
    }

    /// <summary>An upright phone is higher than many a laptop's display. It keeps its shape.</summary>
    private static (int Width, int Height) FitDisplay(int width, int height)
    {
        SDL_Rect free;
        if (!SDL_GetDisplayUsableBounds(SDL_GetPrimaryDisplay(), &free) || free.w <= 0 || free.h <= 0) return (width, height);
        var share = Math.Min(1, Math.Min((float)free.w / width, (float)free.h / height));
        return ((int)(width * share), (int)(height * share));
    }

    /// <summary>A phone that is turned would stick out at the side.</summary>
    private void KeepOnDisplay(int width, int height)
    {
        SDL_Rect free;
        int left, top;
        if (!SDL_GetDisplayUsableBounds(SDL_GetDisplayForWindow(_window), &free) || !SDL_GetWindowPosition(_window, &left, &top)) return;
        SDL_SetWindowPosition(_window,
            Math.Max(free.x, Math.Min(left, free.x + free.w - width)), Math.Max(free.y, Math.Min(top, free.y + free.h - height)));
    }

    private void FollowTextEntry(TextEntry? wanted)
    {
        var wasTyping = _textEntry != null;
        _textEntry = wanted;
        if (wanted == null)
        {
            SDL_StopTextInput(_window);
            return;
        }
        var (area, density) = (wanted.Area, SDL_GetWindowPixelDensity(_window));
        var place = new SDL_Rect
        {
            x = (int)(area.X / density),
            y = (int)((_size.Height - area.YMax) / density),
            w = (int)(area.Width / density),
            h = (int)(area.Height / density),
        };
        SDL_SetTextInputArea(_window, &place, 0);
        if (!wasTyping) SDL_StartTextInput(_window);
    }

    private sealed class SystemClipboard : IClipboard
    {
        public string Text
        {
            get => SDL_GetClipboardText() ?? "";
            set => SDL_SetClipboardText(value);
        }
    }
}

/*
 * Checks that text and keys reach a TextField in the order in which they were typed. Type puts the
 * events of a whole string into SDL's own queue before a frame runs, and Frames then lets the
 * Window take them in and the World step. The tests read the fields afterwards.
 */
using System.Runtime.InteropServices;
using Kovra.Engine;
using SDL;
using static SDL.SDL3;

namespace Kovra.Tests;

/// <summary>Keys that wait in the system's queue all at once, as they do after a slow frame.</summary>
public sealed unsafe class WindowKeysTest : IDisposable
{
    /// <summary>
    /// Signs in a typed string that stand for a key; other characters go in as text.
    /// </summary>
    private static readonly Dictionary<char, SDL_Keycode> Keys = new()
    {
        ['⇥'] = SDL_Keycode.SDLK_TAB,
        ['⏎'] = SDL_Keycode.SDLK_RETURN,
        ['⌤'] = SDL_Keycode.SDLK_KP_ENTER,
        ['⌫'] = SDL_Keycode.SDLK_BACKSPACE,
        ['⌦'] = SDL_Keycode.SDLK_DELETE,
        ['←'] = SDL_Keycode.SDLK_LEFT,
    };

    private readonly Studio _studio = new(640, 360);
    /// <summary>
    /// Unmanaged copies of the letters, owned here and freed in Dispose, only after the studio is
    /// gone.
    /// </summary>
    private readonly List<nint> _letters = [];

    [Theory]
    [InlineData("ab⇥cd", "ab", "cd")]
    [InlineData("⇥cd", "", "cd")]
    [InlineData("ax⌫b", "ab", "")]
    [InlineData("axy⌫⌫b", "ab", "")]
    [InlineData("a⇥b⏎c⌤d", "a", "b\nc\nd")]
    public void Letters_and_keys_count_in_the_order_in_which_they_were_typed(string typed, string inTitle, string inNote)
    {
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        var (title, note) = (AddField(canvas, 100), AddField(canvas, -100));
        note.Multiline = true;
        title.Activate();
        // The field gets time to become active before the first event comes.
        Frames(2);

        Type(typed);

        Assert.Equal((inTitle, inNote), (title.Text, note.Text));
    }

    [Fact]
    public void Delete_takes_what_was_selected_before_the_next_letter_can()
    {
        var field = AddField(new SceneObject("Canvas").Add<Canvas>(), 0);
        field.Activate();
        Frames(2);
        Type("xb");
        // The cursor goes between x and b; the second step to the left, with shift held, selects
        // the x.
        Type("←");
        _studio.World.Input.FeedKey(Key.LeftShift, true);
        Type("←");
        _studio.World.Input.FeedKey(Key.LeftShift, false);
        Assert.Equal("x", field.SelectedText);

        // Delete removes the x, and a lands before b. Were the letter first, it would replace the
        // x, and Delete would then take the b.
        Type("⌦a");

        Assert.Equal("ab", field.Text);
    }

    public void Dispose()
    {
        _studio.Dispose();
        _letters.ForEach(Marshal.FreeCoTaskMem);
    }

    private static TextField AddField(Canvas canvas, float y)
    {
        var thing = new SceneObject("Field", canvas.Transform);
        ((RectTransform)thing.Transform).AnchoredPosition = new(0, y);
        return thing.Add<TextField>();
    }

    private void Type(string typed)
    {
        foreach (var sign in typed)
        {
            if (Keys.TryGetValue(sign, out var key))
            {
                Queue(new SDL_Event { key = new() { type = SDL_EventType.SDL_EVENT_KEY_DOWN, key = key, down = true } });
                Queue(new SDL_Event { key = new() { type = SDL_EventType.SDL_EVENT_KEY_UP, key = key } });
                continue;
            }
            // The queue keeps only the address.
            _letters.Add(Marshal.StringToCoTaskMemUTF8($"{sign}"));
            Queue(new SDL_Event { text = new() { type = SDL_EventType.SDL_EVENT_TEXT_INPUT, text = (byte*)_letters[^1] } });
        }
        // One frame more than there are signs, which is enough even if each sign takes a frame of
        // its own.
        Frames(typed.Length + 1);
    }

    private static void Queue(SDL_Event happened) => Assert.True(SDL_PushEvent(&happened), SDL_GetError());

    private void Frames(int count)
    {
        for (var i = 0; i < count; i++)
        {
            // Events must be taken in before the step that is to handle them.
            _studio.Window.TakeInput();
            _studio.World.Step(0.02f);
        }
    }
}

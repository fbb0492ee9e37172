using System.Globalization;

namespace Kovra.Engine;

/// <summary>
/// A text with a caret, a selection and a memory of its former states. Places count characters of the string and never
/// stand inside a letter that is made of several.
/// </summary>
internal sealed class TextEditing
{
    private const int MostSteps = 200;
    private const char HalfSpace = '\u200c', Joiner = '\u200d';

    private readonly List<State> _undo = [];
    private readonly List<State> _redo = [];
    private bool _isTyping;

    public string Text { get; private set; } = "";
    public int Caret { get; private set; }

    /// <summary>The other end of the selection.</summary>
    public int Anchor { get; private set; }

    public int SelectionStart => Math.Min(Caret, Anchor);
    public int SelectionEnd => Math.Max(Caret, Anchor);
    public bool HasSelection => Caret != Anchor;
    public string Selected => Text[SelectionStart..SelectionEnd];

    /// <summary>A new text from outside: nothing of the former one can be brought back.</summary>
    public void Reset(string text)
    {
        Text = text;
        _undo.Clear();
        _redo.Clear();
        _isTyping = false;
        MoveTo(Caret, false);
    }

    /// <summary>Puts text in place of the selection. Letters typed one after the other are undone together.</summary>
    public void Insert(string text)
    {
        if (text.Length == 0 && !HasSelection) return;
        var typing = text.Length == 1 && !HasSelection && !char.IsWhiteSpace(text[0]);
        if (!typing || !_isTyping) Remember();
        _isTyping = typing;
        var place = SelectionStart + text.Length;
        Text = string.Concat(Text.AsSpan(0, SelectionStart), text, Text.AsSpan(SelectionEnd));
        (Caret, Anchor) = (place, place);
    }

    /// <summary>Removes the selection, or a letter or word beside the caret.</summary>
    public void Delete(int way, bool word)
    {
        if (!HasSelection) Anchor = way < 0 && !word && FollowsOwnStroke(Caret) ? Caret - 1 : Step(Caret, way, word);
        Insert("");
    }

    public void MoveTo(int place, bool select)
    {
        Caret = LetterStart(place);
        if (!select) Anchor = Caret;
        _isTyping = false;
    }

    public void Select(int start, int end)
    {
        Anchor = LetterStart(start);
        MoveTo(end, true);
    }

    public void SelectWordAt(int place)
    {
        var (start, end) = (Math.Clamp(place, 0, Text.Length), Math.Clamp(place, 0, Text.Length));
        while (start > 0 && IsOfWord(start - 1)) start--;
        while (end < Text.Length && IsOfWord(end)) end++;
        Select(start, end);
    }

    /// <summary>The next place before or after this one.</summary>
    public int Step(int from, int way, bool word)
    {
        if (word) return WordStep(from, way);
        if (way > 0) return from >= Text.Length ? from : from + StringInfo.GetNextTextElementLength(Text, from);
        var before = 0;
        foreach (var start in StringInfo.ParseCombiningCharacters(Text))
        {
            if (start >= from) break;
            before = start;
        }
        return before;
    }

    public bool Undo() => Swap(_undo, _redo);
    public bool Redo() => Swap(_redo, _undo);

    /// <summary>The place itself, or the one before the letter in which it lies.</summary>
    private int LetterStart(int place) => place >= Text.Length ? Text.Length : Step(Math.Max(place, 0) + 1, -1, word: false);

    private int WordStep(int place, int way)
    {
        if (way > 0)
        {
            while (place < Text.Length && !IsOfWord(place)) place++;
            while (place < Text.Length && IsOfWord(place)) place++;
            return place;
        }
        while (place > 0 && !IsOfWord(place - 1)) place--;
        while (place > 0 && IsOfWord(place - 1)) place--;
        return place;
    }

    // A half space or a vowel mark counts as part of the letter before it, but was typed after it and goes alone.
    private bool FollowsOwnStroke(int place) => place > 0 && Text[place - 1] is HalfSpace or >= '\u064b' and <= '\u0655';

    // The half space of Persian joins two parts of one word, and the joiner several signs to one emoji.
    private bool IsOfWord(int place) =>
        char.IsLetterOrDigit(Text, place) || char.IsSurrogate(Text[place]) || Text[place] is '_' or '\'' or HalfSpace or Joiner
        || CharUnicodeInfo.GetUnicodeCategory(Text[place]) == UnicodeCategory.NonSpacingMark;

    private void Remember()
    {
        _undo.Add(new State(Text, Caret, Anchor));
        if (_undo.Count > MostSteps) _undo.RemoveAt(0);
        _redo.Clear();
    }

    private bool Swap(List<State> from, List<State> to)
    {
        if (from.Count == 0) return false;
        to.Add(new State(Text, Caret, Anchor));
        (Text, Caret, Anchor) = from[^1];
        from.RemoveAt(from.Count - 1);
        _isTyping = false;
        return true;
    }

    private readonly record struct State(string Text, int Caret, int Anchor);
}

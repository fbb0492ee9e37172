/*
 * Reads the text of a Lua pattern once, from left to right, into items that PatternSearch can run
 * without looking at the text again. The constructor calls ReadItem until the text is used up, and
 * all readers move the shared position _at. Letters and classes become a ByteSet, a bit mask that
 * answers with one shift whether a letter belongs. Malformed patterns raise a FormatException
 * here, so the search can rely on closed captures and valid capture numbers.
 */
using System.Runtime.CompilerServices;

namespace Kovra.Scripting;

/// <summary>A Lua pattern, read into a list of items for <see cref="PatternSearch"/>.</summary>
internal sealed class Pattern
{
    public const int MostCaptures = 32;

    private readonly string _text;
    private readonly List<Item> _items = [];
    private readonly Stack<int> _openCaptures = [];
    private int _at;

    public Pattern(string text)
    {
        _text = text.Length <= LuaText.Longest ? text : throw new FormatException("pattern too complex");
        // Only a "^" at the very start anchors; later ones are read as plain letters.
        IsAnchored = TryTake('^');
        while (_at < text.Length) _items.Add(ReadItem());
        if (_openCaptures.Count > 0) throw new FormatException("unfinished capture");
        Items = [.. _items];
    }

    /// <summary>
    /// Most is "*", MostButOne is "+" and needs at least one letter, Fewest is "-".
    /// </summary>
    public enum Kind { One, Optional, Most, MostButOne, Fewest, Open, Close, Position, SameAsCapture, Balanced, Frontier, End }

    public bool IsAnchored { get; }
    public Item[] Items { get; }
    public int Captures { get; private set; }

    private Item ReadItem()
    {
        if (TryTake('('))
        {
            if (Captures == MostCaptures) throw new FormatException("too many captures");
            // "()" notes a place and is complete at once, so it is not put on the stack of open
            // captures.
            if (TryTake(')')) return new Item(Kind.Position, Capture: Captures++);
            // Captures are numbered by their opening. In "((a)b)" the outer one is 0 and the inner
            // 1, and the first ")" pops 1.
            _openCaptures.Push(Captures);
            return new Item(Kind.Open, Capture: Captures++);
        }
        if (TryTake(')'))
            return _openCaptures.TryPop(out var open)
                ? new Item(Kind.Close, Capture: open)
                : throw new FormatException("invalid pattern capture");
        // "$" means the end only as the last letter; in "a$b" it is a plain letter.
        if (_at == _text.Length - 1 && TryTake('$')) return new Item(Kind.End);
        // These items take no repeat sign, so in "%1+" the "+" is read next, as a letter of its
        // own.
        if (_text.AsSpan(_at) is ['%', 'b' or 'f' or (>= '0' and <= '9'), ..]) return ReadEscapedItem();

        var set = ReadSet();
        var kind = TryTake('?') ? Kind.Optional
            : TryTake('*') ? Kind.Most
            : TryTake('+') ? Kind.MostButOne
            : TryTake('-') ? Kind.Fewest
            : Kind.One;
        return new Item(kind, set);
    }

    private Item ReadEscapedItem()
    {
        var letter = _text[_at + 1];
        _at += 2;
        if (letter == 'b')
            return new Item(Kind.Balanced, Opener: Take("missing arguments to '%b'"), Closer: Take("missing arguments to '%b'"));
        if (letter == 'f')
            return new Item(Kind.Frontier, TryTake('[') ? ReadBrackets() : throw new FormatException("missing '[' after '%f' in pattern"));
        // "%1" means capture 0, and "%0" gives -1 and is refused. The capture must already be
        // closed, so "(a%1)" fails too.
        var capture = letter - '1';
        return capture >= 0 && capture < Captures && !_openCaptures.Contains(capture)
            ? new Item(Kind.SameAsCapture, Capture: capture)
            : throw new FormatException($"invalid capture index %{letter}");
    }

    /// <summary>
    /// The letter is taken before the arm runs, so Take and ReadBrackets go on behind it. The
    /// caller must make sure that a letter is left.
    /// </summary>
    private ByteSet ReadSet() => _text[_at++] switch
    {
        '.' => ByteSet.Range('\0', '\xff'),
        '%' => ByteSet.OfClass(Take("ends with '%'")),
        '[' => ReadBrackets(),
        var letter => ByteSet.Range(letter, letter),
    };

    /// <summary>
    /// Expects the opening "[" to be taken already.
    /// </summary>
    private ByteSet ReadBrackets()
    {
        const string unclosed = "missing ']'";
        var isInverted = TryTake('^');
        var set = default(ByteSet);
        do // The first one may be "]" itself.
        {
            var letter = Take(unclosed);
            // A "-" makes a range only with an end behind it: "[a-]" holds "a" and "-". After a
            // class such as "%a" it is a letter too.
            var isRange = letter != '%' && _text.AsSpan(_at) is ['-', not ']', ..] && TryTake('-');
            set = set.With(letter == '%' ? ByteSet.OfClass(Take(unclosed)) : ByteSet.Range(letter, isRange ? Take(unclosed) : letter));
        }
        while (!TryTake(']'));
        return isInverted ? set.Inverted : set;
    }

    private bool TryTake(char letter)
    {
        if (_at == _text.Length || _text[_at] != letter) return false;
        _at++;
        return true;
    }

    private char Take(string lack) => _at < _text.Length ? _text[_at++] : throw new FormatException($"malformed pattern ({lack})");

    /// <summary>
    /// Kind decides which fields count: Set for the single letter kinds and Frontier, Capture for
    /// Open, Close, Position and SameAsCapture, Opener and Closer for Balanced.
    /// </summary>
    public readonly record struct Item(Kind Kind, ByteSet Set = default, int Capture = 0, char Opener = '\0', char Closer = '\0');

    /// <summary>One bit for each of the 256 bytes.</summary>
    public readonly record struct ByteSet(UInt128 Low, UInt128 High)
    {
        private static readonly IReadOnlyDictionary<char, ByteSet> Classes = new Dictionary<char, ByteSet>
        {
            ['a'] = Ascii(char.IsAsciiLetter),
            ['c'] = Ascii(char.IsControl),
            ['d'] = Ascii(char.IsAsciiDigit),
            ['g'] = Range('!', '~'),
            ['l'] = Ascii(char.IsAsciiLetterLower),
            ['p'] = Ascii(letter => letter is >= '!' and <= '~' && !char.IsAsciiLetterOrDigit(letter)),
            ['s'] = Range('\t', '\r').With(Range(' ', ' ')),
            ['u'] = Ascii(char.IsAsciiLetterUpper),
            ['w'] = Ascii(char.IsAsciiLetterOrDigit),
            ['x'] = Ascii(char.IsAsciiHexDigit),
            ['z'] = Range('\0', '\0'),
        };

        /// <summary>
        /// Covers 128 to 255 as well, so "%D" also holds bytes that are not ASCII.
        /// </summary>
        public ByteSet Inverted => new(~Low, ~High);

        /// <summary>What "%" and this letter stand for.</summary>
        public static ByteSet OfClass(char letter) =>
            !char.IsAsciiLetter(letter) || !Classes.TryGetValue(char.ToLowerInvariant(letter), out var set) ? Range(letter, letter)
            : char.IsAsciiLetterUpper(letter) ? set.Inverted
            : set;

        public static ByteSet Range(char first, char last) => new(Bits(first, last), Bits(first - 128, last - 128));

        public ByteSet With(ByteSet other) => new(Low | other.Low, High | other.High);

        [MethodImpl(MethodImplOptions.AggressiveInlining)]
        public bool Contains(char letter) => ((ulong)((letter < 128 ? Low : High) >> (letter & 127)) & 1) != 0;

        /// <summary>
        /// The part of a range that falls into one half. For 100 to 200, Low gets bits 100 to 127
        /// and High gets -28 to 72, cut to 0 to 72. The tests come first because shifts count
        /// modulo 128: a last of -6 would shift by 133, which acts as 5. A reversed range is empty.
        /// </summary>
        private static UInt128 Bits(int first, int last) => last < 0 || first > 127 || first > last
            ? 0
            : (UInt128.MaxValue << Math.Max(first, 0)) & (UInt128.MaxValue >> (127 - Math.Min(last, 127)));

        /// <summary>
        /// Stops at 127, which keeps out the control characters that .NET also sees from 128 to
        /// 159.
        /// </summary>
        private static ByteSet Ascii(Func<char, bool> belongs) => Enumerable.Range(0, 128).Select(code => (char)code).Where(belongs)
            .Aggregate(default(ByteSet), (set, letter) => set.With(Range(letter, letter)));
    }
}

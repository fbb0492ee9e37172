/*
 * Turns a marked-up string into pieces of one look each, which ShapedText joins into its plain
 * text and shapes in order. Split goes from one '<' to the next, holding the current look and a
 * stack of the looks before each open tag. TryOpen works out the look a tag leads to, with
 * TryColor for its colours. A refused tag moves nothing, so its characters go out with the next
 * piece.
 */
using System.Globalization;

namespace Kovra.Engine;

/// <summary>A stretch of text that looks the same throughout.</summary>
internal readonly record struct TextPiece(string Text, bool Bold, bool Italic, bool Underlined, bool Struck, Color Color, float Size);

/// <summary>
/// Splits text at its tags: b, i, u, s, color=#RRGGBB, size=20 or size=120%, alpha=#80, br. What is no known tag stays as it
/// stands, so that "a &lt; b" needs no care.
/// </summary>
internal static class Markup
{
    public static List<TextPiece> Split(string text, TextStyle style)
    {
        var pieces = new List<TextPiece>();
        var now = new TextPiece("", style.Bold, style.Italic, false, false, style.Color, style.Size);
        // Closing a tag brings back the look from before it instead of switching one property off:
        // in "<b><b>x</b>y</b>" the y is still bold.
        var open = new Stack<(string Tag, TextPiece Before)>();
        var start = 0;
        for (var at = text.IndexOf('<'); at >= 0; at = text.IndexOf('<', at + 1))
        {
            var end = text.IndexOf('>', at + 1);
            if (end < 0) break;
            var tag = text.AsSpan(at + 1, end - at - 1);
            var next = now;
            if (tag.Equals("br", StringComparison.OrdinalIgnoreCase))
            {
                Add(text[start..at] + "\n");
            }
            else if (tag.StartsWith("/"))
            {
                var name = tag[1..].ToString().ToLowerInvariant();
                // Checked before anything is popped, since the loop below relies on finding the
                // name. A closing tag without a partner stays in the text.
                if (!open.Any(entry => entry.Tag == name)) continue;
                Add(text[start..at]);
                // Tags that were left open inside end with it.
                while (open.Pop() is var entry)
                {
                    next = entry.Before;
                    if (entry.Tag == name) break;
                }
            }
            else
            {
                // The search resumes just behind this '<', not behind the '>'. In "a < b <i>c" the
                // first try reads " b <i" and fails, the second finds the i.
                if (!TryOpen(tag, now, style, out var name, out next)) continue;
                Add(text[start..at]);
                open.Push((name, now));
            }
            // Only now, because Add gives its piece the look in now, and the text before the tag
            // still has the old one.
            now = next;
            start = end + 1;
            at = end;
        }
        Add(text[start..]);
        return pieces;

        void Add(string part)
        {
            if (part.Length > 0) pieces.Add(now with { Text = part });
        }
    }

    private static bool TryOpen(ReadOnlySpan<char> tag, TextPiece now, TextStyle style, out string name, out TextPiece next)
    {
        var equals = tag.IndexOf('=');
        name = (equals < 0 ? tag : tag[..equals]).ToString().ToLowerInvariant();
        var value = equals < 0 ? "" : tag[(equals + 1)..].Trim('"').ToString();
        next = now;
        switch (name)
        {
            case "b": next = now with { Bold = true }; return true;
            case "i": next = now with { Italic = true }; return true;
            case "u": next = now with { Underlined = true }; return true;
            case "s": next = now with { Struck = true }; return true;
            case "color":
                if (!TryColor(value, out var color)) return false;
                // Multiplied, so that text faded by its style stays faded: opaque red in a style
                // of alpha 0.5 gets 0.5.
                next = now with { Color = color.WithAlpha(color.A * style.Color.A) };
                return true;
            case "alpha":
                if (!Color.TryParse("#000000" + value.TrimStart('#'), out var alpha)) return false;
                next = now with { Color = now.Color.WithAlpha(alpha.A) };
                return true;
            case "size":
                var percent = value.EndsWith('%');
                if (!float.TryParse(value.TrimEnd('%'), NumberStyles.Float, CultureInfo.InvariantCulture, out var size)) return false;
                // Percentages refer to the style, not to the tag around them: at size 20, 50%
                // inside 120% gives 10, not 12.
                next = now with { Size = Math.Clamp(percent ? style.Size * size / 100 : size, 1, 500) };
                return true;
            default: return false;
        }
    }

    private static bool TryColor(string value, out Color color)
    {
        color = value.ToLowerInvariant() switch
        {
            "white" => Color.White,
            "black" => Color.Black,
            "red" => new Color(1, 0, 0),
            "green" => new Color(0, 0.5f, 0),
            "blue" => new Color(0, 0, 1),
            "yellow" => new Color(1, 0.92f, 0.02f),
            "orange" => new Color(1, 0.65f, 0),
            "grey" or "gray" => new Color(0.5f, 0.5f, 0.5f),
            _ => Color.Clear,
        };
        // Clear stands for "no such name", and only then is the value parsed.
        return color.A > 0 || Color.TryParse(value, out color);
    }
}

using System.Text.RegularExpressions;
using YamlDotNet.Core;
using YamlDotNet.Core.Events;

namespace Kovra.Engine;

/// <summary>Reads YAML into nodes that know their line.</summary>
internal static partial class Yaml
{
    private const int DeepestNesting = 200; // A document from outside must not exhaust the stack.

    [GeneratedRegex(@"[:,[] *(#[0-9A-Fa-f]{6})\b")]
    private static partial Regex BareColor { get; }

    /// <summary>Null, and a mistake noted, when the text is no YAML. An empty document is an empty map.</summary>
    public static Node? Read(string text, string file, List<DocumentMistake> mistakes)
    {
        var parser = new Parser(new StringReader(text));
        try
        {
            parser.Consume<StreamStart>();
            if (!parser.Accept<DocumentStart>(out _)) return new MapNode(1, []);
            parser.Consume<DocumentStart>();
            var read = ReadNode(parser, 0);
            parser.Consume<DocumentEnd>();
            if (parser.Accept<DocumentStart>(out var next))
                Report((int)next.Start.Line, "Nothing is read from here on. Take out the \"---\".");
            return read;
        }
        catch (YamlException failure)
        {
            // The parser stumbles over what comes next, which is often a line or two after the mistake.
            var place = failure is SemanticErrorException ? "This line, or one just before it," : "This";
            Report((int)failure.Start.Line, $"{place} cannot be read. {failure.Message}");
        }
        catch (InvalidOperationException)
        {
            // So the library answers a line that begins further left than the brackets it stands in.
            Report((int)(parser.Current?.End.Line ?? 1), "A bracket that is open here is never closed.");
        }
        return null;

        void Report(int line, string problem)
        {
            // After a bare "#" the rest of the line is a remark, with the bracket that closes it.
            foreach (var (index, written) in text.Split('\n').Take(line).Index().Reverse())
                if (BareColor.Match(written) is { Success: true } color)
                {
                    (line, problem) = (index + 1, $"A colour needs quotation marks: \"{color.Groups[1].Value}\".");
                    break;
                }
            mistakes.Add(new DocumentMistake(file, line, "", problem));
        }
    }

    private static Node ReadNode(IParser parser, int depth)
    {
        var start = parser.Current!.Start;
        var line = (int)start.Line;
        if (depth > DeepestNesting) throw new YamlException(start, start, "It is nested too deeply.");
        if (parser.TryConsume<Scalar>(out var scalar)) return new TextNode(line, scalar.Value, scalar.Style != ScalarStyle.Plain);
        if (parser.TryConsume<SequenceStart>(out _))
        {
            var items = new List<Node>();
            while (!parser.TryConsume<SequenceEnd>(out _)) items.Add(ReadNode(parser, depth + 1));
            return new ListNode(line, items);
        }
        if (parser.TryConsume<MappingStart>(out _))
        {
            var entries = new List<(TextNode, Node)>();
            while (!parser.TryConsume<MappingEnd>(out _))
            {
                if (!parser.TryConsume<Scalar>(out var key))
                    throw new YamlException(parser.Current!.Start, parser.Current.End, "A name is expected here.");
                entries.Add((new TextNode((int)key.Start.Line, key.Value, key.Style != ScalarStyle.Plain), ReadNode(parser, depth + 1)));
            }
            return new MapNode(line, entries);
        }
        throw new YamlException(start, start, "Signs with & and * are not understood. Use a template for what stands in several places.");
    }
}

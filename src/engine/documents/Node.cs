namespace Kovra.Engine;

/// <summary>A piece of a document as it was written, before anyone asked what it means.</summary>
internal abstract record Node(int Line);

/// <summary>A name, number or text. One in quotation marks is never taken for "nothing".</summary>
internal sealed record TextNode(int Line, string Text, bool IsQuoted) : Node(Line)
{
    public bool IsEmpty => !IsQuoted && Text is "" or "~" or "null";
}

internal sealed record ListNode(int Line, IReadOnlyList<Node> Items) : Node(Line);

/// <summary>Names with their values, in the order in which they stand.</summary>
internal sealed record MapNode(int Line, IReadOnlyList<(TextNode Key, Node Value)> Entries) : Node(Line);

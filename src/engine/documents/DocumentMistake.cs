namespace Kovra.Engine;

/// <summary>Something in a document that its author should mend. The rest of the document is used all the same.</summary>
public sealed record DocumentMistake(string File, int Line, string Object, string Text)
{
    public override string ToString() => Object.Length == 0 ? $"{File}({Line}): {Text}" : $"{File}({Line}): {Object}: {Text}";
}

/*
 * Carries the generator's results in a form that compares by value. Records compare their members,
 * and EquatableList supplies the comparison item by item that an array or List lacks; equal
 * results let the incremental pipeline skip its later steps.
 */
using System.Collections;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Text;

namespace Kovra.Netcode.Generator;

/// <summary>One result of the generator. Compares by content, so that an editor does nothing while nothing changes.</summary>
sealed record GeneratedFile(string Name, string Text, EquatableList<Problem> Problems);

/// <summary>A wrong use, with its place and the words that fill its message.</summary>
sealed record Problem(DiagnosticDescriptor Kind, string Path, TextSpan Span, LinePositionSpan Lines, EquatableList<string> Words)
{
    /// <summary>
    /// Keeps path and spans instead of the Location, which is tied to a syntax tree and would
    /// differ after each edit of the file.
    /// </summary>
    public static Problem At(ISymbol symbol, DiagnosticDescriptor kind, params string[] words)
    {
        var place = symbol.Locations[0];
        var file = place.SourceTree?.FilePath ?? "";
        return new Problem(kind, file, place.SourceSpan, place.GetLineSpan().Span, new EquatableList<string>(words));
    }

    public Diagnostic ToDiagnostic() => Diagnostic.Create(Kind, Location.Create(Path, Span, Lines), Words.ToArray<object>());
}

sealed class EquatableList<T>(IEnumerable<T> items) : IReadOnlyList<T>, IEquatable<EquatableList<T>>
{
    private readonly T[] _items = items.ToArray();

    public int Count => _items.Length;
    public T this[int index] => _items[index];
    public bool Equals(EquatableList<T>? other) => other != null && _items.SequenceEqual(other._items);
    public override bool Equals(object? other) => Equals(other as EquatableList<T>);
    /// <summary>
    /// Depends on the order of the items, as Equals does, and starts from the length. Items must
    /// not be null.
    /// </summary>
    public override int GetHashCode() => _items.Aggregate(_items.Length, static (hash, item) => hash * 31 + item!.GetHashCode());
    public IEnumerator<T> GetEnumerator() => ((IEnumerable<T>)_items).GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => _items.GetEnumerator();
}

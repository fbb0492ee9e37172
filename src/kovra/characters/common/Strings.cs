/*
 * Extensions for strings, of which the blank checks also accept null.
 */
using System.Diagnostics.CodeAnalysis;
using Kovra.Engine;

namespace Kovra.Npc;

public static class Strings
{
    public static bool IsBlank([NotNullWhen(false)] this string? text) => string.IsNullOrWhiteSpace(text);

    public static string TrimmedOr(this string? text, string whenBlank) => text.IsBlank() ? whenBlank : text.Trim();

    /// <summary>
    /// The ending is not counted in max, so a cut text may exceed it.
    /// </summary>
    public static string Truncate(this string text, int max, string ending = "…") => text.Length <= max ? text : text.CutTo(max) + ending;
}

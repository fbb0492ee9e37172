/*
 * Lists the compile errors that the generator can raise, one descriptor for each kind of mistake.
 * The writers pick one and hand Problem.At the words for its placeholders, so the number and order
 * of words at those calls must match {0}, {1} and {2} here.
 */
using Microsoft.CodeAnalysis;

namespace Kovra.Netcode.Generator;

/// <summary>What can be wrong with a networked class. Every message ends with the way out.</summary>
static class Problems
{
    public static readonly DiagnosticDescriptor NotNetworked = Make(1, "Only networked components can have marked members",
        "{0} is marked, but {1} is no networked component. Derive {1} from NetworkComponent.");

    /// <summary>
    /// {1} is a whole declaration to copy; its own braces need no doubling, as it is put in as an
    /// argument.
    /// </summary>
    public static readonly DiagnosticDescriptor NotPartial = Make(2, "A marked member leaves its body to the generator",
        "{0} has to leave its body open. Write it as: {1}");

    public static readonly DiagnosticDescriptor UnknownType = Make(3, "This type cannot travel",
        "{0} is of the type {1}, which cannot travel. Use bool, a number, string, an enum, Vector3, Quaternion, Color, NetworkObject, "
            + "or an array of byte, bool, float, Vector3 or string.");

    /// <summary>
    /// Doubled braces come out as single ones when the message is formatted.
    /// </summary>
    public static readonly DiagnosticDescriptor NoHook = Make(4, "The change hook is missing",
        "{0} names the hook {1}, which does not exist. Write: private void {1}({2} before, {2} now) {{ }}");

    public static readonly DiagnosticDescriptor NoWork = Make(5, "The work of a command or call is missing",
        "{0} has nothing to run where it arrives. Write: private void Run{0}({1}) {{ }}");

    /// <summary>
    /// {0} is the method met first and {1} the one at which the error is shown.
    /// </summary>
    public static readonly DiagnosticDescriptor SameId = Make(6, "Two commands or calls have one number on the wire",
        "{0} and {1} have the same number on the wire. Give one of them another name.");

    /// <summary>
    /// Both numbers are plain text and have to follow ClassWriter.MostSynced.
    /// </summary>
    public static readonly DiagnosticDescriptor TooMany = Make(7, "Too many synchronised members",
        "{0} is the 65th synchronised member of its class and the classes below it; 64 are possible. Move some to a second component.");

    public static readonly DiagnosticDescriptor NoStream = Make(8, "Only numbers can be streamed",
        "{0} is of the type {1}, which cannot be streamed. Use float, or leave out IsStream.");

    /// <summary>
    /// The number gets two digits, so 7 gives KOVRA07.
    /// </summary>
    private static DiagnosticDescriptor Make(int number, string title, string message) =>
        new($"KOVRA{number:00}", title, message, "Networked classes", DiagnosticSeverity.Error, isEnabledByDefault: true);
}

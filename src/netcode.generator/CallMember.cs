/*
 * Turns a marked method into two pieces of generated text. Of checks the method and settles how
 * its parameters travel; Body then gives the sending half and its static rule, and Case gives the
 * branch that reads the parameters back and runs the method named Run plus the name. Both walk the
 * parameters in their declared order, and this shared order is the wire format, so a change to
 * what one writes needs the same change in the other.
 */
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;

namespace Kovra.Netcode.Generator;

/// <summary>One command or call of a class: the code that sends it, and the code that runs it where it arrives.</summary>
sealed class CallMember
{
    private readonly IMethodSymbol _method;
    private readonly string _kind;
    private readonly AttributeData _mark;
    /// <summary>
    /// Runs parallel to the parameters. Null stands for a connection, which is not written; a type
    /// that cannot travel does not get this far, as Of returns null for it.
    /// </summary>
    private readonly WireType?[] _wires;
    private readonly bool _hasWork;

    private CallMember(IMethodSymbol method, string kind, AttributeData mark, WireType?[] wires, bool hasWork)
    {
        _method = method;
        _kind = kind;
        _mark = mark;
        _wires = wires;
        _hasWork = hasWork;
    }

    public string Rule => $"__rule_{_method.Name}";
    public string Id => $"0x{Signature.IdOfCall(_method):X4}";

    /// <summary>
    /// Null without a problem means the method carries no mark. Null with a problem means that no
    /// code can be made. Missing work is reported too, but the member still comes back so that the
    /// open method gets its body.
    /// </summary>
    public static CallMember? Of(IMethodSymbol method, List<Problem> problems)
    {
        if (KindOf(method) is not var (kind, mark)) return null;
        if (!method.IsPartialDefinition || !method.ReturnsVoid || method.IsStatic || method.IsGenericMethod
            || method.Parameters.Any(static parameter => parameter.RefKind != RefKind.None))
        {
            problems.Add(Problem.At(method, Problems.NotPartial, method.Name, $"public partial void {method.Name}({Parameters(method)});"));
            return null;
        }
        var wires = new WireType?[method.Parameters.Length];
        for (var i = 0; i < wires.Length; i++)
        {
            var parameter = method.Parameters[i];
            if (IsConnection(parameter)) continue;
            wires[i] = WireType.Of(parameter.Type);
            if (wires[i] != null) continue;
            problems.Add(Problem.At(parameter, Problems.UnknownType, parameter.Name, parameter.Type.ToDisplayString()));
            return null;
        }
        // The work must return void, stand in the same class and take the same parameter types in
        // the same order, connection included.
        var hasWork = method.ContainingType.GetMembers("Run" + method.Name).OfType<IMethodSymbol>().Any(work => work.ReturnsVoid
            && work.Parameters.Select(static parameter => parameter.Type)
                .SequenceEqual(method.Parameters.Select(static parameter => parameter.Type), SymbolEqualityComparer.Default));
        if (!hasWork) problems.Add(Problem.At(method, Problems.NoWork, method.Name, Parameters(method)));
        return new CallMember(method, kind, mark, wires, hasWork);
    }

    /// <summary>"Command", "ClientCall" or "TargetCall" with its mark; null for any other method.</summary>
    public static (string Kind, AttributeData Mark)? KindOf(IMethodSymbol method)
    {
        foreach (var mark in method.GetAttributes())
        {
            switch (mark.AttributeClass?.ToDisplayString())
            {
                case Names.Command: return ("Command", mark);
                case Names.ClientCall: return ("ClientCall", mark);
                case Names.TargetCall: return ("TargetCall", mark);
            }
        }
        return null;
    }

    public string Body
    {
        get
        {
            // Both halves of a partial method must agree in their modifiers and in params, so
            // these are copied from the declaration.
            var declaration = (MethodDeclarationSyntax)_method.DeclaringSyntaxReferences[0].GetSyntax();
            var parameters = string.Join(", ", _method.Parameters.Select(static parameter =>
                $"{(parameter.IsParams ? "params " : "")}{WireType.NameOf(parameter.Type)} {Escaped(parameter)}"));
            var writes = string.Concat(_method.Parameters.Select((parameter, i) =>
                _wires[i] is { } wire ? $"        {wire.Write("__writer", Escaped(parameter))};\n" : ""));
            // Of several connections the first is the target. Other kinds of call pass none to
            // BeginCall and SendCall.
            var target = _kind == "TargetCall" && _method.Parameters.FirstOrDefault(IsConnection) is { } connection
                ? $", {Escaped(connection)}"
                : "";
            return $$"""
                    {{string.Concat(declaration.Modifiers.Select(static word => word.Text + " "))}}void {{_method.Name}}({{parameters}})
                    {
                        if (BeginCall({{Rule}}{{target}}) is not { } __writer) return;
                {{writes}}        SendCall({{Rule}}, __writer{{target}});
                    }
                    private static readonly ~CallRule {{Rule}} = new(~CallKind.{{_kind}}, "{{_method.Name}}", {{Id}}, {{Options}});

                """;
        }
    }

    /// <summary>The case of this call in the method that runs what has arrived.</summary>
    public string Case
    {
        get
        {
            if (!_hasWork) return "";
            // The prefix keeps a parameter named reader or id from clashing with those of the
            // RunCall method around it.
            var reads = string.Concat(_method.Parameters.Select((parameter, i) => _wires[i] is { } wire
                ? $"                var __{parameter.Name} = {wire.Read};\n"
                : ""));
            // An object that was destroyed while the call was under way is nobody's fault.
            var missing = string.Concat(_method.Parameters.Where(static parameter =>
                    WireType.IsObject(parameter.Type) && parameter.NullableAnnotation != NullableAnnotation.Annotated)
                .Select(static parameter => $"                if (__{parameter.Name} == null) return true;\n"));
            // A connection parameter receives the sender, whatever was passed on the sending side.
            var arguments =
                string.Join(", ", _method.Parameters.Select((parameter, i) => _wires[i] == null ? "Sender!" : "__" + parameter.Name));
            // Leftover data counts as a failure just as a failed read does, and both are checked
            // before the work runs, so it is not started with half-read arguments.
            return $$"""
                            case {{Id}}:
                            {
                {{reads}}                if (reader.Failed || reader.Remaining > 0) return false;
                {{missing}}                Run{{_method.Name}}({{arguments}});
                                return true;
                            }

                """;
        }
    }

    private string Options
    {
        get
        {
            // An enum in an attribute arrives as its underlying number, hence the comparison with
            // 1; without a Channel the call is reliable. Channel 1 with Skippable set gives
            // "~Channel.Unreliable, Skippable: true".
            var options = _mark.NamedArguments.ToDictionary(static option => option.Key, static option => option.Value.Value);
            var channel = options.TryGetValue("Channel", out var chosen) && Convert.ToInt32(chosen) == 1 ? "Unreliable" : "Reliable";
            var text = $"~Channel.{channel}";
            foreach (var flag in new[] { "FromAnyone", "ExceptOwner", "Skippable" })
                if (options.TryGetValue(flag, out var value) && value is true) text += $", {flag}: true";
            return text;
        }
    }

    private static bool IsConnection(IParameterSymbol parameter) => Signature.FullName(parameter.Type) == Names.NetworkConnection;

    private static string Escaped(IParameterSymbol parameter) =>
        SyntaxFacts.GetKeywordKind(parameter.Name) == SyntaxKind.None ? parameter.Name : "@" + parameter.Name;

    private static string Parameters(IMethodSymbol method) => string.Join(", ", method.Parameters.Select(static parameter =>
        $"{parameter.Type.ToDisplayString(SymbolDisplayFormat.MinimallyQualifiedFormat)} {parameter.Name}"));
}

using System.Collections.Immutable;
using Microsoft.CodeAnalysis;

namespace Kovra.Netcode.Generator;

/// <summary>
/// Completes networked classes and messages: what their marked members leave open, and how they are written, read and
/// called. What is marked wrongly becomes a compile error that says what to do.
/// </summary>
[Generator]
public sealed class NetcodeGenerator : IIncrementalGenerator
{
    public void Initialize(IncrementalGeneratorInitializationContext context)
    {
        var classes = new[] { Names.Synced, Names.Command, Names.ClientCall, Names.TargetCall }
            .Select(mark => context.SyntaxProvider.ForAttributeWithMetadataName(mark, static (_, _) => true,
                static (marked, _) => ClassWriter.Complete(marked.TargetSymbol.ContainingType)).Collect())
            .Aggregate((some, more) => some.Combine(more).Select(static (both, _) => both.Left.AddRange(both.Right)))
            // A class comes once for each of its marked members.
            .SelectMany(static (files, _) => files.Distinct());
        var messages = context.SyntaxProvider.ForAttributeWithMetadataName(Names.NetworkMessage, static (_, _) => true,
            static (marked, _) => MessageStructWriter.Complete((INamedTypeSymbol)marked.TargetSymbol));
        context.RegisterSourceOutput(classes, Add);
        context.RegisterSourceOutput(messages, Add);
    }

    private static void Add(SourceProductionContext context, GeneratedFile file)
    {
        foreach (var problem in file.Problems) context.ReportDiagnostic(problem.ToDiagnostic());
        context.AddSource(file.Name, file.Text);
    }
}

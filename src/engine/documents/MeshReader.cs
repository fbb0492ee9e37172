/*
 * Makes a mesh from a map with one entry, whose key is the name of a SimpleMesh method and whose
 * value holds its arguments. The methods are found by reflection, so every public static one that
 * returns a Mesh can be called from documents, and its parameter names show up in the message.
 * Read tries each method of that name until ArgumentsFor can fit the numbers.
 */
using System.Reflection;

namespace Kovra.Engine;

/// <summary>
/// Reads plain bodies such as "{ box: [2, 1, 0.5] }" or "{ cylinder: [0.1, 0.7] }", as <see cref="SimpleMesh"/> makes them.
/// </summary>
internal sealed class MeshReader(DocumentContext context)
{
    private const int MostSegments = 256; // A downloaded room may ask for any number, and vertices grow with its square.

    private static readonly MethodInfo[] Bodies =
        [.. typeof(SimpleMesh).GetMethods(BindingFlags.Static | BindingFlags.Public).Where(method => method.ReturnType == typeof(Mesh))];

    public Mesh? Read(MapNode node, ObjectPlan plan)
    {
        if (node.Entries is [var (body, size)])
        {
            // "[0.1, 0.7]" and the text "0.1, 0.7" give the same two numbers. An empty value gives
            // none, which fits if all parameters have defaults.
            string[] numbers = size switch
            {
                ListNode list => [.. list.Items.OfType<TextNode>().Select(item => item.Text)],
                TextNode { IsEmpty: false } text => text.Text.Split(','),
                _ => [],
            };
            foreach (var method in Bodies.Where(method => method.Name.Equals(body.Text, StringComparison.OrdinalIgnoreCase)))
                if (ArgumentsFor(method, numbers) is { } arguments) return (Mesh)method.Invoke(null, arguments)!;
        }
        context.Report(node, plan, "Write the name of a mesh, or a body with its sizes in metres: "
            + $"{string.Join(", ", Bodies.Select(Describe).Distinct())}.");
        return null;
    }

    /// <summary>Null when the numbers do not fit. Those that are left out take their default values.</summary>
    private static object?[]? ArgumentsFor(MethodInfo method, string[] numbers)
    {
        var parameters = method.GetParameters();
        // A single parameter may take several numbers, so 2, 1 and 0.5 are joined to "2,1,0.5" and
        // read as one value.
        if (parameters.Length == 1 && numbers.Length > 1) numbers = [string.Join(',', numbers)];
        if (numbers.Length > parameters.Length) return null;
        var arguments = Array.ConvertAll(parameters, parameter => parameter.HasDefaultValue ? parameter.DefaultValue : null);
        for (var i = 0; i < numbers.Length; i++)
        {
            if (!TextValue.TryRead(numbers[i], parameters[i].ParameterType, out arguments[i])) return null;
            // Whole numbers are kept from 3 to 256: 1 becomes 3, and 1000 becomes 256.
            if (arguments[i] is int segments) arguments[i] = Math.Clamp(segments, 3, MostSegments);
        }
        // A null left over belongs to a parameter that got neither a number nor a default, so this
        // method does not fit.
        return Array.Exists(arguments, argument => argument == null) ? null : arguments;
    }

    private static string Describe(MethodInfo method) =>
        $"{{ {method.Name.ToLowerInvariant()}: {string.Join(", ", method.GetParameters().Select(parameter => parameter.Name))} }}";
}

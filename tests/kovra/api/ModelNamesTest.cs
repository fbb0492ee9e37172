using System.Text.Json;
using Kovra.API;
using Kovra.API.Models;

namespace Kovra.Tests.Api;

public sealed class ModelNamesTest
{
    /// <summary>Names are read in any letter case, so that a field "spaces" and a property "Spaces" are in each other's way.</summary>
    [Fact]
    public void Every_answer_of_the_backend_can_be_read() => Assert.All(
        typeof(UserSpace).Assembly.GetExportedTypes()
            .Where(type => type.Name.EndsWith("Response", StringComparison.Ordinal) && !type.IsAbstract),
        type => Assert.NotNull(JsonSerializer.Deserialize("{}", type, ApiJsonSettings.Deserialize)));
}

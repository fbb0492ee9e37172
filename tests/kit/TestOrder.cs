using System.Security.Cryptography;
using System.Text;
using Kovra.Tests;
using Xunit.Sdk;
using Xunit.v3;

[assembly: TestCollectionOrderer(typeof(TestOrder))]
[assembly: TestMethodOrderer(typeof(TestOrder))]
[assembly: TestCaseOrderer(typeof(TestOrder))]

namespace Kovra.Tests;

/// <summary>
/// The usual order follows the path of the clone, so a test that leans on another could pass here and fail there. This one is
/// the same everywhere, and each value of TEST_ORDER gives another.
/// </summary>
public sealed class TestOrder : ITestCollectionOrderer, ITestMethodOrderer, ITestCaseOrderer
{
    private static readonly string Seed = Environment.GetEnvironmentVariable("TEST_ORDER") ?? "";

    public IReadOnlyCollection<T> OrderTestCollections<T>(IReadOnlyCollection<T> testCollections) where T : ITestCollection =>
        Shuffle(testCollections, collection => WithoutId(collection.TestCollectionDisplayName));

    public IReadOnlyCollection<T?> OrderTestMethods<T>(IReadOnlyCollection<T?> testMethods) where T : notnull, ITestMethod =>
        Shuffle(testMethods, method => method?.MethodName);

    public IReadOnlyCollection<T> OrderTestCases<T>(IReadOnlyCollection<T> testCases) where T : notnull, ITestCase =>
        Shuffle(testCases, test => test.TestCaseDisplayName);

    private static string WithoutId(string name) => name.Split(" (id:")[0];

    private static T[] Shuffle<T>(IEnumerable<T> all, Func<T, string?> nameOf) =>
        [.. all.OrderBy(one => BitConverter.ToUInt64(SHA256.HashData(Encoding.UTF8.GetBytes($"{Seed} {nameOf(one)}"))))];
}

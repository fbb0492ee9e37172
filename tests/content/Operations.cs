using Kovra.Engine;

namespace Kovra.Tests.Content;

/// <summary>Steps a world until an operation of the content system has ended.</summary>
internal static class Operations
{
    public static T Finish<T>(this TestWorld test, T operation) where T : ContentOperation
    {
        test.Until(() => operation.IsDone);
        Assert.Null(operation.Failure);
        return operation;
    }

    public static Exception FailureOf(this TestWorld test, ContentOperation operation)
    {
        test.Until(() => operation.IsDone);
        Assert.NotNull(operation.Failure);
        return operation.Failure;
    }
}

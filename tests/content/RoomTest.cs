/*
 * Takes one room through its whole life: its size is asked, it is downloaded, loaded from the
 * cache while the service answers with 404, and released, after which both scene and handle are
 * invalid.
 */
using Kovra.Engine;

namespace Kovra.Tests.Content;

/// <summary>The rooms as "./run content" packed them, loaded through the service.</summary>
public sealed class RoomTest : IDisposable
{
    private readonly LocalContent _service = new();
    private readonly TestWorld _test = new();

    public void Dispose()
    {
        _test.Dispose();
        _service.Dispose();
    }

    /// <summary>
    /// Steps the world until the operation is done, and fails here if it failed. Returning the
    /// operation with its own type lets the caller read Result in the same expression.
    /// </summary>
    private T Finish<T>(T operation) where T : ContentOperation
    {
        _test.Until(() => operation.IsDone);
        Assert.Null(operation.Failure);
        return operation;
    }

    [Theory]
    [InlineData("rooms/atrium")]
    public void A_room_is_fetched_once_and_then_loads_from_the_cache(string address)
    {
        var content = RemoteContent.Current;
        Finish(content.LoadCatalog(_service.Catalog));
        Assert.True(Finish(content.GetDownloadSize(address)).Result > 0);
        Finish(content.Download(address));
        Assert.Equal(0, Finish(content.GetDownloadSize(address)).Result);

        _service.Trouble(new { path = "", status = 404, times = 0 });
        var room = Finish(content.LoadScene(address));
        Assert.True(room.Result!.IsLoaded);
        Assert.NotEmpty(room.Result.Roots);

        room.Release();
        Assert.False(room.Result.IsLoaded);
        Assert.False(room.IsValid);
    }
}

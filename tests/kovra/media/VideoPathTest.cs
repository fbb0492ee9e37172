using Kovra.Engine;

namespace Kovra.Tests.Media;

public sealed class VideoPathTest
{
    /// <summary>On Windows, looking for it would sign the user in at a host that a room's author names.</summary>
    [Fact]
    public void A_file_of_this_machine_is_found_and_none_of_another_is_looked_for()
    {
        using var world = new World();
        var file = Path.GetTempFileName();
        try
        {
            Assert.Equal(VideoPathUtility.ToFileUrl(file), VideoPathUtility.ResolvePlaybackUrl(file));
            Assert.Equal($"/{file}", VideoPathUtility.ResolvePlaybackUrl($"/{file}"));
        }
        finally { File.Delete(file); }
    }
}

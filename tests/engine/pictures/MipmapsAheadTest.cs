/*
 * Checks the smaller levels that a picture makes for itself, and that a change drops them.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class MipmapsAheadTest
{
    [Fact]
    public void Each_level_is_the_mean_of_the_one_before_in_the_size_that_a_GPU_expects_until_the_picture_changes()
    {
        var picture = new Picture(5, 2);
        picture.Pixels[4] = 200;
        picture.Pixels[(5 + 3) * 4 + 1] = 100;
        picture.MakeMipmapsAhead();
        Assert.Equal([(2, 1), (1, 1)], picture.SmallerLevels!.Select(level => (level.Width, level.Height)));
        // Column 1 gives 200 / 4 = 50 and column 3 gives 100 / 4 = 25; the fifth column is
        // dropped.
        Assert.Equal([50, 0, 0, 0, 0, 25, 0, 0], picture.SmallerLevels![0].Pixels);

        picture.MarkChanged();
        Assert.Null(picture.SmallerLevels);
    }
}

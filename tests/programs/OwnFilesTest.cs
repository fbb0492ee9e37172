using Kovra.Launcher;

namespace Kovra.Tests;

public sealed class OwnFilesTest
{
    [Fact]
    public void A_photo_of_ones_own_comes_to_all_demo_people_and_a_film_that_is_too_large_is_called_so()
    {
        using var backend = new LocalBackend();
        var folder = Directory.CreateTempSubdirectory();
        var (photo, film) = (Path.Combine(folder.FullName, "تعطیلات.JPEG"), Path.Combine(folder.FullName, "Holiday.mp4"));
        File.WriteAllBytes(photo, [0xFF, 0xD8]);
        using (var file = File.Create(film)) file.SetLength(70 << 20);

        OwnFiles.Add(backend.Address, photo);
        Assert.Equal([200, 200, 200, 200], backend.Requests("/api/v1/uploadUserFile").Select(request => (int)request["status"]!));
        Assert.Contains("too large", Assert.Throws<LaunchException>(() => OwnFiles.Add(backend.Address, film)).Message);
        folder.Delete(recursive: true);
    }
}

/*
 * Adds a photo to a local backend through OwnFiles, then signs up a fresh account over HTTP and
 * expects to see that photo in its list. A film above the size limit must be refused with a
 * message that says so.
 */
using System.Text.Json.Nodes;
using Kovra.Launcher;

namespace Kovra.Tests;

public sealed class OwnFilesTest
{
    [Fact]
    public void A_photo_of_ones_own_comes_to_whoever_has_an_account_and_a_film_that_is_too_large_is_called_so()
    {
        using var backend = new LocalBackend();
        var folder = Directory.CreateTempSubdirectory();
        var (photo, film) = (Path.Combine(folder.FullName, "تعطیلات.JPEG"), Path.Combine(folder.FullName, "Holiday.mp4"));
        File.WriteAllBytes(photo, [0xFF, 0xD8]);
        // SetLength makes a file of 70 × 1,048,576 = 73,400,320 bytes without writing any content.
        using (var file = File.Create(film)) file.SetLength(70 << 20);

        // The photo is passed by its bare name, which leads to this folder through CALLED_FROM.
        // The film below has a full path.
        Environment.SetEnvironmentVariable("CALLED_FROM", folder.FullName);
        OwnFiles.Add(backend.Address, Path.GetFileName(photo));
        Assert.Equal("تعطیلات.JPEG", NewestFileOfNewcomer(backend.Address));
        Assert.Contains("too large", Assert.Throws<LaunchException>(() => OwnFiles.Add(backend.Address, film)).Message);
        folder.Delete(recursive: true);
    }

    private static string NewestFileOfNewcomer(string backend)
    {
        // The slash at the end matters: without it, "signup" would replace "v1" instead of
        // following it.
        using var http = new HttpClient { BaseAddress = new Uri($"{backend}/api/v1/") };
        using var form = new FormUrlEncodedContent(
            [new("mobileNumber", "09300000000"), new("password", "long enough"), new("username", "lena")]);
        using var answer = http.PostAsync("signup", form).Result;
        var account = JsonNode.Parse(answer.Content.ReadAsStringAsync().Result)!["data"]!;
        http.DefaultRequestHeaders.Add("Authorization", $"Token {account["token"]}");
        // The code is requested before it is submitted, and both calls need the token from the
        // sign-up.
        Assert.NotEmpty(http.GetStringAsync("sendSmsVerification").Result);
        using var code = new FormUrlEncodedContent([new("verificationSmsCode", "12345")]);
        Assert.True(http.PostAsync("submitSmsVerification", code).Result.IsSuccessStatusCode);
        return (string)JsonNode.Parse(http.GetStringAsync("userFiles").Result)!["data"]!["files"]![0]!["name"]!;
    }
}

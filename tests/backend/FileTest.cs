/*
 * Checks how files of an account are uploaded, listed, shared and limited. Most tests use the
 * shared backend and keep apart by signing up new guests, while the test of the storage limit
 * starts its own because it has to reach into the data folder. Uploads go through Caller, except
 * where a request must stay unfinished; BeginUpload writes those by hand on a bare TCP connection.
 */
using System.Net.Sockets;
using System.Text;

namespace Kovra.Tests;

public sealed class FileTest(SharedBackend shared) : IClassFixture<SharedBackend>
{
    /// <summary>
    /// The same bytes are taken as a picture, a model and a video below, so the kind has to come
    /// from the file name and the type that are sent along.
    /// </summary>
    private static readonly byte[] Bytes = [0xFF, 0xD8, 1, 2, 3, 4];

    [Fact]
    public void An_uploaded_picture_is_listed_and_its_link_can_be_shared()
    {
        var guest = shared.Guest();
        Assert.Equal(200, guest.Upload("screenshot_1", Bytes, "../../screenshot.jpg", "image/jpeg").Status);

        // Guests own sample files from the start, pictures among them, so finding the upload at
        // index 0 also shows that new files come first.
        var file = guest.Get("userFiles?type=image")["data"]!["files"]![0]!;
        Assert.Equal(("screenshot_1", "image", "image/jpeg"), ((string)file["name"]!, (string)file["type"]!, (string)file["mimeType"]!));
        // The link holds a full address and works without a token. The way by id is different: it
        // works for the owner, and another guest gets 404.
        Assert.Equal(Bytes, shared.Stranger.Get((string)file["url"]!).Body);

        Assert.Equal(Bytes, guest.Get($"userFile/{file["id"]}").Body);
        Assert.Equal(404, shared.Guest().Get($"userFile/{file["id"]}").Status);
    }

    [Fact]
    public void Everybody_finds_sample_files()
    {
        var files = shared.Guest().Get("userFiles")["data"]!["files"]!.AsArray();
        // Distinct keeps the order of first appearance, so this compares the order of the kinds
        // too.
        Assert.Equal(["pdf", "video", "image", "model"], files.Select(file => (string)file!["type"]!).Distinct());
        // A sample file is answered with a redirect, which Caller does not follow, so its target
        // can be compared with the listed link.
        Assert.Equal((string)files[0]!["url"]!, shared.Guest().Get($"userFile/{files[0]!["id"]}").Location);
    }

    /// <summary>
    /// The rows cover both ways to find the kind. With a type that says nothing, such as
    /// application/octet-stream, the ending of the name decides, in capitals too; "talk" has no
    /// ending, so video/webm decides. Stored endings are made uniform: .JPEG becomes .jpg.
    /// </summary>
    [Theory]
    [InlineData("chair.fbx", "application/octet-stream", "model", ".fbx")]
    [InlineData("CHAIR.OBJ", "text/plain", "model", ".obj")]
    [InlineData("IMG_2.JPEG", "application/octet-stream", "image", ".jpg")]
    [InlineData("talk", "video/webm", "video", ".webm")]
    [InlineData("phone.MOV", "video/quicktime", "video", ".mov")]
    public void Whatever_a_room_can_show_is_taken(string fileName, string mimeType, string type, string ending)
    {
        var guest = shared.Guest();
        Assert.Equal(200, guest.Upload("Thing", Bytes, fileName, mimeType).Status);
        var file = guest.Get("userFiles")["data"]!["files"]![0]!;
        Assert.Equal(("Thing", type), ((string)file["name"]!, (string)file["type"]!));
        Assert.EndsWith(ending, (string)file["url"]!);
    }

    [Fact]
    public void Kinds_that_no_room_can_show_and_files_without_a_name_are_refused()
    {
        // A name of blanks counts as none. Both mistakes are reported in one answer, hence two
        // errors.
        var answer = shared.Guest().Upload(" ", Bytes, "page.html", "text/html");
        Assert.Equal((400, 2), (answer.Status, answer["data"]!["errors"]!.AsObject().Count));
    }

    [Fact]
    public void The_files_of_an_account_have_a_limit()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-backend-");
        try
        {
            using var backend = new LocalBackend(folder.FullName);
            var (mina, jonas) = (SignIn("09123456789"), SignIn("09120000002"));
            Assert.Equal(200, mina.Upload("Film", Bytes, "film.mp4", "video/mp4").Status);
            // Stretches the stored film to 512 MiB (512 << 20 = 536,870,912 bytes) without sending
            // that much. The backend is not told, so the refusal that follows shows that it goes
            // by the size on disk. The inner using closes the file before the next upload.
            using (var film = File.OpenWrite(Directory.GetFiles($"{folder}/files").Single())) film.SetLength(512 << 20);
            Assert.Equal(403, mina.Upload("Photo", Bytes, "photo.jpg", "image/jpeg").Status);
            Assert.Equal(200, jonas.Upload("Photo", Bytes, "photo.jpg", "image/jpeg").Status);

            Caller SignIn(string number) => new(backend.Address, (string)new Caller(backend.Address)
                .Post("login", ("mobileNumber", number), ("password", "kovra-demo"))["data"]!["token"]!);
        }
        finally { folder.Delete(recursive: true); }
    }

    [Fact]
    public void Uploads_that_never_end_keep_only_their_own_account_waiting_until_one_breaks_off()
    {
        var (mina, jonas) = (shared.Guest(), shared.Guest());
        // Four unfinished uploads take up all the places of this account, so the fifth, whole one
        // has to wait.
        var endless = Enumerable.Range(0, 4).Select(_ => BeginUpload(mina)).ToList();
        var whole = Task.Run(() => Upload(mina));
        // These 20 uploads prove that the other account is not held up, and they give the waiting
        // one ample time in which it would have finished if nothing held it.
        for (var i = 0; i < 20; i++) Assert.Equal(200, Upload(jonas));
        Assert.False(whole.IsCompleted);

        // Breaking off one upload frees one place, and Result blocks until the waiting upload has
        // gone through. Disposing of this line again below does no harm.
        endless[0].Dispose();
        Assert.Equal(200, whole.Result);
        endless.ForEach(static line => line.Dispose());

        static int Upload(Caller person) => person.Upload("Photo", Bytes, "photo.jpg", "image/jpeg").Status;
    }

    /// <summary>Comes back when the backend waits for the file.</summary>
    private TcpClient BeginUpload(Caller person)
    {
        var address = new Uri(shared.Backend.Address);
        var line = new TcpClient(address.Host, address.Port);
        // The head promises a million bytes that never follow. It needs two blank lines at the end
        // because the last line break before the closing quotes is not part of the text, and HTTP
        // wants CRLF whatever the source file uses.
        line.GetStream().Write(Encoding.ASCII.GetBytes($"""
            POST /api/v1/uploadUserFile HTTP/1.1
            Host: {address.Authority}
            Authorization: Token {person.Token}
            Content-Type: multipart/form-data; boundary=part
            Content-Length: 1000000
            Expect: 100-continue


            """.ReplaceLineEndings("\r\n")));
        // The reader is left undisposed on purpose of the connection: disposing of it would close
        // the stream and end the upload.
        Assert.Equal("HTTP/1.1 100 Continue", new StreamReader(line.GetStream()).ReadLine());
        return line;
    }

    /// <summary>
    /// Caller sends Expect: 100-continue with every body, so the 413 can arrive before the 100,000
    /// digits are sent.
    /// </summary>
    [Fact]
    public void A_request_that_is_far_too_big_is_not_even_read() =>
        Assert.Equal(413, shared.Stranger.Post("login", ("mobileNumber", new string('0', 100_000)), ("password", "")).Status);
}

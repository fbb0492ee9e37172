/*
 * Sets up a local backend and a test room, and offers the ways by which tests open files on a
 * tablet. Enter gives each person the address of the backend, so their requests end in Answer,
 * which serves the list, takes uploads and leaves other paths to MediaKit. The list is written
 * anew for each request, so a change to Files or FilesStatus shows at the next one. OpenSlides and
 * OpenVideo build on Open, and that on OpenFiles; each needs the tablet in hand.
 */
using System.Numerics;
using System.Text.Json;
using System.Text.RegularExpressions;
using Kovra.Engine;
using Kovra.Network;
using Kovra.Tests.Media;
using Kovra.UI;

namespace Kovra.Tests.Tablets;

/// <summary>A room with a TV and all spawners, and a backend that gives everybody the same files and takes uploads.</summary>
internal sealed partial class TabletRoom : IDisposable
{
    /// <summary>
    /// The padding alone has the greatest length allowed, so the whole address is surely longer.
    /// The file behind it is a good one and opens on the presenter's own tablet.
    /// </summary>
    private static readonly string TooLongForOthers = "signed.pdf?" + new string('a', SharedAddress.Longest);

    /// <summary>
    /// Contents for paths that need something unusual: text that is no PDF, a glTF of version 1.0,
    /// one triangle as OBJ, and a glTF whose single node has no mesh.
    /// </summary>
    private static readonly (string Path, byte[] Bytes)[] OddFiles =
    [
        ("broken.pdf", "No document"u8.ToArray()),
        (TooLongForOthers, MediaKit.Sample("media/one-page.pdf")),
        ("old.gltf", """{ "asset": { "version": "1.0" } }"""u8.ToArray()),
        ("sail.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n"u8.ToArray()),
        ("empty.gltf", """{ "asset": { "version": "2.0" }, "nodes": [{ "name": "Nobody" }] }"""u8.ToArray()),
    ];

    private readonly LocalServer _backend;

    /// <param name="room">A packed one in place of the bare floor.</param>
    public TabletRoom(string? room = null, Action? scene = null)
    {
        // Filled before the server starts, since Answer reads it. Describe gives each entry the
        // same id, so tests tell them apart by name.
        Files =
        [
            Describe("Meeting well.pdf", "pdf", "media/ten-pages.pdf"),
            Describe("Agenda.pdf", "pdf", "media/one-page.pdf"),
            Describe("Balloons.mp4", "video", "media/balloons.mp4"),
            Describe("Valley.jpg", "image", "media/valley.jpg"),
            Describe("Mina.glb", "model", "avatars/1.glb"),
            Describe("گزارش فصل.pdf", "pdf", "broken.pdf"),
            Describe("Slow.pdf", "pdf", "never"),
            Describe("Signed.pdf", "pdf", TooLongForOthers),
            Describe("Old.gltf", "model", "old.gltf"),
            Describe("Empty.gltf", "model", "empty.gltf"),
            Describe("Sail.obj", "model", "sail.obj"),
            Describe("Gone.png", "image", "gone"),
        ];
        _backend = new LocalServer(Answer);
        // With a packed room the given scene is used as it is, and neither TV nor spawners are
        // added.
        Room = new TestRoom(room != null ? scene : () => Furnish(scene), room);
    }

    public TestRoom Room { get; }
    public List<object> Files { get; }

    /// <summary>With which the backend answers the question for them.</summary>
    public int FilesStatus { get; set; } = 200;

    /// <summary>The backend answers an upload when this is done, with this status.</summary>
    public TaskCompletionSource<int> UploadAnswer { get; set; } = new();

    /// <summary>With the tablet in hand.</summary>
    public Person Enter(string name = "Mina", DeviceKind device = DeviceKind.Desktop, bool admin = true)
    {
        var person = Room.Enter(name, device, admin, usual => usual with { Backend = _backend.Address });
        person.TakeOutTablet();
        return person;
    }

    public void OpenFiles(Person person)
    {
        person.OpenApp("Files");
        var page = person.Find<TabletFileManagerUI>();
        Room.Await(() => !page.loadingPanel!.Active);
    }

    /// <summary>By way of the search, so that it is the first row.</summary>
    public void Open(Person person, string file)
    {
        // Returns right after the press, without waiting for the file to load; OpenSlides and
        // OpenVideo add that wait.
        OpenFiles(person);
        person.Do(() => person.OnTablet<TextField>("Search").Text = file);
        person.Press($"File_{file}");
    }

    public TabletPdfPlayerUI OpenSlides(Person person, string file = "Meeting well.pdf")
    {
        Open(person, file);
        var slides = person.Find<TabletPdfPlayerUI>();
        // Both are needed: a texture may still be that of a document opened before.
        Room.Await(() => !slides.isLoading && slides.tabletScreen!.Texture != null);
        return slides;
    }

    public VideoPlayer OpenVideo(Person person)
    {
        Open(person, "Balloons.mp4");
        var player = person.Find<VideoPlayer>("Video");
        // The film is running on return, so the next press of Play pauses it.
        Room.Await(() => player.IsPlaying);
        return player;
    }

    public void Dispose()
    {
        _backend.Dispose();
        Room.Dispose();
    }

    /// <summary>Backends may leave out their own address.</summary>
    public static object Describe(string name, string type, string path) => new { id = 1, name, type, url = $"/{path}" };

    /// <summary>The field of that name in a form, after the lines that describe it.</summary>
    [GeneratedRegex(@"name=""?name\b.*?\r\n\r\n(.*?)\r\n", RegexOptions.Singleline)]
    private static partial Regex UploadName();

    private static void Furnish(Action? more)
    {
        MediaKit.AddTv(position: new Vector3(0, 2, 8));
        MediaKit.AddSpawners();
        more?.Invoke();
    }

    private async Task Answer(LocalServer.Request request, LocalServer.Reply reply)
    {
        // Compares the beginning only, so a query after the path does no harm. The status goes
        // into the reply and into its body.
        if (request.Path.StartsWith("/api/v1/userFiles"))
            await reply.Send(FilesStatus, JsonSerializer.Serialize(new { status = FilesStatus, data = new { files = Files } }));
        else if (request.Path == "/api/v1/uploadUserFile")
        {
            // Holds the upload until the test sets a result. Once set, it answers later uploads at
            // once, unless the test puts a new source in its place.
            var status = await UploadAnswer.Task;
            // Without a match the group is empty, and the file is listed without a name.
            var name = UploadName().Match(request.Text).Groups[1].Value;
            // The number of files serves as the seconds: 12 for the first upload, 13 for the next,
            // so later ones are newer. It has to stay between 10 and 59 to give a valid time.
            var createdAt = $"2026-06-28T14:30:{Files.Count}Z";
            // Added before the reply, so whoever asks for the list after it finds the upload.
            // Whatever was sent, the entry shows the same picture.
            if (status == 200) Files.Insert(0, new { id = 1, name, type = "image", url = "/media/valley.jpg", createdAt });
            await reply.Send(status, "{}");
        }
        else await MediaKit.Answer(request, reply, OddFiles);
    }
}

/*
 * Builds TVs and media spawners for test rooms from the shipped templates, and runs a small local
 * server with files for them to fetch. The extension methods look things up on one peer, so a test
 * reads that peer's own copy of a TV. AddTv and AddSpawners are meant for a room's scene callback.
 * Serve wraps Answer, which picks its reply by request path: the special paths first, then the
 * files a test passed in, then the samples, and 404 for the rest.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

namespace Kovra.Tests.Media;

/// <summary>TVs and spawners for a bare room, and files for them to fetch.</summary>
public static class MediaKit
{
    public static NetworkVideoController Video(this RoomPeer peer, string? tv = null) => peer.Find<NetworkVideoController>(tv);

    public static NetworkPdfController Pdf(this RoomPeer peer, string? tv = null) => peer.Find<NetworkPdfController>(tv);

    public static Texture? OnScreen(this RoomPeer peer) => peer.Pdf().tvScreen!.Texture;

    public static MediaStatus Status(this RoomPeer peer) => peer.Pdf().status!;

    /// <summary>
    /// Slides, idle card and film are checked together, because either controller could still hold
    /// the screen.
    /// </summary>
    public static bool IsClear(this RoomPeer peer) =>
        peer.OnScreen() == null && peer.Status().idle!.Active && peer.Video().videoPlayer!.Url == "";

    public static void AddTv(string name = "TV", Vector3 position = default)
    {
        var screen = Resources.Shipped.Load<Template>("TvScreen")!.Instantiate();
        var (picture, status) = (screen.FindInChildren<TextureImage>(), screen.Find<MediaStatus>());
        var tv = new SceneObject(name);
        tv.Transform.Position = position;
        tv.Add<NetworkObject>();
        tv.Add<VideoPlayer>();
        tv.Add<SoundSource>();
        // Both controllers get the same picture and status, so films and slides compete for one
        // screen.
        tv.Add<NetworkVideoController>(video => (video.targetImage, video.status) = (picture, status));
        tv.Add<NetworkPdfController>(pdf => (pdf.tvScreen, pdf.status) = (picture, status));
    }

    public static void AddSpawners() => Resources.Shipped.Load<Template>("RoomMedia")!.Instantiate();

    /// <summary>
    /// Two blank items make 0 and 1 the valid indexes.
    /// </summary>
    public static void AddEmptyThemes() =>
        new SceneObject("Skies").Add<NetworkObject>().SceneObject.Add<NetworkSkyboxController>(skies => skies.skyboxItems = [new(), new()]);

    /// <summary>One that the content tool has made, such as "media/valley.jpg".</summary>
    public static byte[] Sample(string path) => File.ReadAllBytes(Path.Combine(ShippedContent.Folders("served")[1], path));

    /// <summary>Serves the samples, and these files besides. "/never" begins an answer and does not finish it.</summary>
    public static LocalServer Serve(params (string Path, byte[] Bytes)[] files) => new((request, reply) => Answer(request, reply, files));

    /// <summary>The same for a server that has more to say.</summary>
    public static async Task Answer(LocalServer.Request request, LocalServer.Reply reply, params (string Path, byte[] Bytes)[] files)
    {
        // The path is compared as it was sent, without decoding, so a test lists its files under
        // their escaped names.
        var path = request.Path.TrimStart('/');
        if (path == "never")
        {
            // Promises 1000 bytes and sends 500, which leaves the client waiting for the rest.
            await reply.Begin(200, "Content-Length: 1000");
            await reply.Write(new byte[500]);
            await Task.Delay(TimeSpan.FromMinutes(2));
        }
        else if (path == "huge") await reply.Begin(200, "Content-Length: 20000000000");
        else if (Array.Find(files, file => file.Path == path).Bytes is { } bytes) await reply.Send(200, bytes);
        else if (path.StartsWith("media/") || path.StartsWith("avatars/")) await reply.Send(200, Sample(path));
        else await reply.Send(404, "");
    }
}

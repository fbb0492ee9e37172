/*
 * Assembles the backend and runs it as one web application. The constructor makes the database,
 * the objects that work on it and the chain that a request passes, whose order matters; it does
 * not listen yet. Start does that, and then records the address that the shared links need. A
 * caller awaits Ended, which End brings about, and disposes the service afterwards.
 */
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography.X509Certificates;
using Kovra.Services;
using Microsoft.AspNetCore.Server.Kestrel.Transport.Sockets;
using Microsoft.AspNetCore.WebUtilities;

namespace Kovra.Backend;

/// <summary>The running service: its parts put together, and the way that a request takes through them.</summary>
public sealed class Service : IAsyncDisposable
{
    /// <summary>
    /// 65,536 bytes, the limit of Kestrel for each request. An endpoint that takes larger bodies
    /// has to raise it for itself.
    /// </summary>
    private const long UsualRequestBytes = 64 << 10;

    private readonly WebApplication _web;
    private readonly Database _database;
    private readonly Links _links;

    private Service(Settings settings, RoomPorts ports)
    {
        // Has to come first, as the database file is put into this folder.
        MakePrivateFolder(settings.DataFolder);
        _database = settings.HasDemoPeople
            ? new Database(Path.Combine(settings.DataFolder, Schema.DemoFile), Demo.Fill)
            : new Database(Path.Combine(settings.DataFolder, Schema.FileWithoutDemo), static _ => { });
        _links = new Links(settings.ContentAddress);
        _web = MakeListener(settings);

        var people = new People(_database);
        var signIns = new SignIns(_database);
        var spaces = new Spaces(_database);
        var files = new UserFiles(_database, _links, Path.Combine(settings.DataFolder, "files"));
        var persons = new PersonAnswers(_links);
        var rooms = new RoomAnswers(_links, people, spaces, ports, settings);
        // The account and meeting endpoints share this object, and with it whatever it has
        // counted.
        var guesses = new RateLimit(20, TimeSpan.FromSeconds(10), "Too many wrong tries. Wait a minute, and try again.");
        var log = new RequestLog();
        var troubles = new Troubles();

        // Control requests pass by the log and the troubles. UseWhen joins the main chain again,
        // so all requests go through the steps below.
        _web.UseWhen(context => !context.Request.Path.StartsWithSegments(ControlEndpoints.Prefix), asked =>
        {
            asked.Use(log.Keep);
            asked.Use(troubles.Cause);
        });
        // Stands outside the steps below, so exceptions from the sign-in check and the endpoints
        // pass through it.
        _web.Use(new Failures(_web.Logger).Answer);
        // Wrong paths, methods and kinds of content.
        _web.UseStatusCodePages(page =>
        {
            var status = page.HttpContext.Response.StatusCode;
            return Answer.TurnedAway(status, ReasonPhrases.GetReasonPhrase(status)).ExecuteAsync(page.HttpContext);
        });
        // WebApplication puts routing at the start of the chain, so the endpoint and its
        // ForMembers mark are known by now.
        _web.Use(signIns.Check);

        // Both groups have the same prefix; only the mark tells them apart. The group that an
        // endpoint is mapped to thus decides whether it carries the mark.
        var open = _web.MapGroup("/api/v1");
        var members = _web.MapGroup("/api/v1").WithMetadata(new ForMembers());
        new AccountEndpoints(people, signIns, persons, files, guesses, isOpenToOthers: settings.Host != null, _web.Logger)
            .Map(open, members);
        new AvatarEndpoints(people, persons).Map(members);
        new SpaceEndpoints(spaces, rooms).Map(members);
        new MeetingEndpoints(new Meetings(_database), spaces, people, rooms, guesses).Map(members);
        new FileEndpoints(files, _links, isOpenToOthers: settings.Host != null).Map(members);
        new ProgramEndpoints(settings.Package, _links, _web.Logger).Map(open, members);
        new MediaEndpoints(files, settings.Package).Map(_web);
        new RoomLookup(settings.ContentAddress).Map(_web);
        // Only without a host name, when other machines cannot reach this one.
        if (settings.Host == null) ControlEndpoints.Map(_web, troubles, log);
    }

    public string Address => _links.OwnAddress;

    /// <summary>Comes to its end when somebody ends the process, or calls <see cref="End"/>.</summary>
    public Task Ended => _web.WaitForShutdownAsync();

    /// <summary>
    /// The one way to get a service, as the constructor is private. The address is read after
    /// StartAsync because with port 0 the system picks the port only then.
    /// </summary>
    public static async Task<Service> Start(Settings settings, RoomPorts ports)
    {
        var service = new Service(settings, ports);
        await service._web.StartAsync();
        service._links.OwnAddress = LocalHost.AddressOf(service._web, settings.Host);
        return service;
    }

    /// <summary>
    /// Only asks for the end and returns at once; Ended completes when the shutdown is under way.
    /// </summary>
    public void End() => _web.Lifetime.StopApplication();

    public async ValueTask DisposeAsync()
    {
        // The web application goes first, so that no request finds the database closed.
        await _web.DisposeAsync();
        _database.Dispose();
    }

    private static WebApplication MakeListener(Settings settings)
    {
        var certificate = settings.CertificateFile is { } file ? X509CertificateLoader.LoadPkcs12FromFile(file, password: null) : null;
        var builder = LocalHost.Prepare(settings.Port, certificate, settings.Host);
        builder.Services.ConfigureHttpJsonOptions(options => Answer.Configure(options.SerializerOptions));
        // Input that cannot be bound then throws instead of giving a bare 400, and so reaches
        // Failures like other exceptions.
        builder.Services.Configure<RouteHandlerOptions>(options => options.ThrowOnBadRequest = true);
        builder.WebHost.ConfigureKestrel(options => options.Limits.MaxRequestBodySize = UsualRequestBytes);
        builder.Services.Configure<SocketTransportOptions>(options => options.CreateBoundListenSocket = MakeSocket);
        return builder.Build();
    }

    /// <summary>One that notices dead lines. A phone that loses its own during an upload would otherwise keep its turn for hours.</summary>
    private static Socket MakeSocket(EndPoint endpoint)
    {
        var socket = SocketTransportOptions.CreateDefaultBoundListenSocket(endpoint);
        socket.SetSocketOption(SocketOptionLevel.Socket, SocketOptionName.KeepAlive, true);
        // In seconds: after 20 of silence the system sends a probe, then another every 5 while no
        // answer comes. The options are set on the listening socket and count on accepted
        // connections to inherit them.
        socket.SetSocketOption(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveTime, 20);
        socket.SetSocketOption(SocketOptionLevel.Tcp, SocketOptionName.TcpKeepAliveInterval, 5);
        return socket;
    }

    /// <summary>
    /// Elsewhere the mode, 0700 in octal, is given at creation, so a new folder is at no moment
    /// open to others. A folder that exists already is no error.
    /// </summary>
    private static void MakePrivateFolder(string path)
    {
        // On Windows the user's own folders are private by themselves.
        if (OperatingSystem.IsWindows()) Directory.CreateDirectory(path);
        else Directory.CreateDirectory(path, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
    }
}

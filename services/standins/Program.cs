using Kovra.Services;
using Kovra.StandIns;

// The report of a load test holds each of its pictures twice.
const long LargestBody = 256 << 20;

if (Settings.Read(args) is not { } settings)
{
    Console.Error.WriteLine($"\"{string.Join(' ', args)}\" makes no sense here.\n{Settings.Usage}");
    return 1;
}
try
{
    var builder = LocalHost.Prepare(settings.Port, certificate: null);
    // 268,435,456 bytes; Kestrel's own limit is about 30 million.
    builder.WebHost.ConfigureKestrel(options => options.Limits.MaxRequestBodySize = LargestBody);
    await using var web = builder.Build();
    var control = new Control();
    var recogniser = new Recogniser(settings.Scripted);
    var synthesiser = new Synthesiser(settings.Scripted);
    // A missing speech package is only reported; the service starts all the same.
    if (!recogniser.IsReal) Console.Error.WriteLine(Recogniser.Missing);
    if (!synthesiser.IsReal) Console.Error.WriteLine(Synthesiser.Missing);

    web.UseWebSockets();
    control.Map(web);
    new GatewayEndpoints(control, recogniser, synthesiser).Map(web);
    new VectorEndpoints().Map(web);
    new ResultEndpoints().Map(web);
    web.Map("/v1/realtime", context => RealtimeConnection.Accept(context, control, recogniser, synthesiser));
    await LocalHost.Serve(web, settings.EndWithInput);
    return 0;
}
catch (IOException failure)
{
    Console.Error.WriteLine($"The stand-ins cannot start. {failure.Message}");
    return 1;
}

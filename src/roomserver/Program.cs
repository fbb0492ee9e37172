using Kovra.Engine;

// Several room servers share a machine, each on its own port, and so each with its own folder.
var program = args.Length == 2 && ushort.TryParse(args[0], out var port) ? $"roomserver-{port}" : "roomserver";
var settings = SettingsReader.Read() with { Device = DeviceKind.Server, Display = DisplayKind.None, Arguments = args };
return Launch.Run(program, settings, world =>
{
    ProgramStart.Prepare(world);
    RoomServerStart.Open(world);
});

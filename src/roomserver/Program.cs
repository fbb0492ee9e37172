using Kovra.Engine;

// Several room servers share a machine, each on its own port, and so each with its own folder.
var program = args.Length == 2 && ushort.TryParse(args[0], out var port) ? $"roomserver-{port}" : "roomserver";
return Launch.Run(program, _ => Log.Info("Kovra has no rooms yet."));

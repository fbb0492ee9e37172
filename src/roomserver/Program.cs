using Kovra.Engine;

using var world = new World();
Log.Info("Kovra has no rooms yet.");

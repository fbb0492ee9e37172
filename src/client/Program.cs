using Kovra.Engine;

return Launch.Run("client", _ => Log.Info("Kovra has no window yet."));

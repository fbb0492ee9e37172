using Kovra.Engine;

return Launch.Run("client", _ =>
{
    Sound.Open();
    Log.Info("Kovra has no window yet.");
});

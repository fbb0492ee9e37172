/*
 * Opens the window, sound, settings and first scene in that order; trouble with the window is
 * shown and ends the client with code 1.
 */
using Kovra.Engine;

return Launch.Run("client", SettingsReader.Read(), world =>
{
    if (Window.Open(world, out var trouble) == null && trouble != "")
    {
        Window.Explain(world, trouble);
        world.MainLoop.Quit(1);
        return;
    }
    Sound.Open();
    ProgramStart.Prepare(world);
    ClientSessionManager.ApplyAllSettings();
    ProgramStart.Open(world, world.Settings.Scene);
    _ = RoomWarmUp.Begin();
});

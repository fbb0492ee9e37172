using Kovra.Engine;

/// <summary>The runtime calls this before Main in a <see cref="GuardedProcess"/>, and wants this name outside of any namespace.</summary>
internal static class StartupHook
{
    public static void Initialize()
    {
        if (Environment.GetEnvironmentVariable(GuardedProcess.WorkerVariable) is not { } worker) return;
        new GuardedChild().Serve((IGuardedWorker)Activator.CreateInstance(Type.GetType(worker, throwOnError: true)!)!);
    }
}

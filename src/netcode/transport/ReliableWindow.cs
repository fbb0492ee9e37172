namespace Kovra.Netcode;

/// <summary>
/// How far a sender may run ahead of the first byte that is missing. It opens with what has really arrived, so a single
/// packet that claims to be far ahead cannot make its receiver reserve memory.
/// </summary>
static class ReliableWindow
{
    public static long EndAfter(long arrived) => arrived + Math.Min(512 << 10, (64 << 10) + arrived);
}

/*
 * Runs the measurement that the first word names, or all three without words, one after another on
 * the same servers. The folder is deleted only once the servers have been disposed.
 */
using Kovra.Launcher;

namespace Kovra.Bench;

internal static class VoiceBench
{
    /// <param name="words">Nothing for both, or "delay", "crowd" or "class"; then the seconds of each measurement.</param>
    public static void Run(string[] words)
    {
        // Takes exactly two words to set the length: "delay 10" measures for 10 s, "delay" for 30.
        var seconds = words is [_, var length] ? int.Parse(length) : 30;
        var folder = Directory.CreateTempSubdirectory("kovra-bench-");
        VoiceOpusCodec.WarmUp();
        using (var servers = new Servers(folder.FullName, throwaway: true))
        {
            if (words is [] or ["delay", ..]) MouthToEarBench.Run(servers, folder.FullName, seconds);
            if (words is [] or ["crowd", ..]) ManySpeakersBench.Run(servers, folder.FullName, seconds, speakers: 30);
            if (words is [] or ["class", ..]) ManySpeakersBench.Run(servers, folder.FullName, seconds, speakers: 24, isClass: true);
        }
        folder.Delete(recursive: true);
    }
}

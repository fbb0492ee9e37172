namespace Kovra.Engine;

/// <summary>What <see cref="VideoPlayer.Error"/> can be: sentences for the screen, which the languages translate.</summary>
public static class VideoErrors
{
    public const string NoFfmpeg = "Videos need the program ffmpeg. Install it, and start Kovra again.";
    public const string AddressRefused = "Videos are played from https addresses only.";
    public const string NotFetched = "The video could not be fetched.";
    public const string TooLarge = "The video is too large.";
    public const string Unreadable = "This file is no video that can be played. MP4 and WebM work.";
    public const string CutOff = "The video breaks off here.";
}

/// <param name="error">One of <see cref="VideoErrors"/>.</param>
/// <param name="detail">For the log.</param>
internal sealed class VideoException(string error, string detail) : Exception(detail)
{
    public string Error { get; } = error;
}

using Kovra.Engine;

namespace Kovra.Network;

/// <summary>
/// Why a document or a picture is not shown: sentences for the screen, which the languages translate. Models have more of them, in
/// <see cref="ModelErrors"/>.
/// </summary>
public static class MediaErrors
{
    public const string AddressRefused = "Files are opened from https addresses only.";
    public const string NotFetched = "The file could not be fetched.";
    public const string TooLarge = "The file is too large.";
    public const string Locked = "This document is locked with a password. Share a copy without one.";
    public const string NoDocument = "This file is damaged, or is no PDF document.";
    public const string BadPage = "This page is damaged, or too complex to be shown.";
    public const string NoPicture = "This picture cannot be shown. PNG, JPEG and WebP work.";

    /// <summary>For a transfer that has failed.</summary>
    public static string Of(string address, HttpAnswer answer)
    {
        if (!Http.Allows(address)) return AddressRefused;
        return answer.Failure is DownloadTooLargeException ? TooLarge : NotFetched;
    }
}

using Kovra.Engine;

namespace Kovra.Network;

/// <summary>Why a document, picture or model is not shown: sentences for the screen, which the languages translate.</summary>
public static class MediaErrors
{
    public const string AddressRefused = "Files are opened from https addresses only.";
    public const string NotFetched = "The file could not be fetched.";
    public const string TooLarge = "The file is too large.";
    public const string Locked = "This document is locked with a password. Share a copy without one.";
    public const string NoDocument = "This file is damaged, or is no PDF document.";
    public const string BadPage = "This page is damaged, or too complex to be shown.";
    public const string NoPicture = "This picture cannot be shown. PNG, JPEG and WebP work.";
    public const string NoModel = "This model is damaged or too complex. GLB, FBX and OBJ work.";

    /// <summary>For a transfer that has failed.</summary>
    public static string Of(string address, HttpAnswer answer)
    {
        if (!Http.Allows(address)) return AddressRefused;
        return answer.Failure is DownloadTooLargeException ? TooLarge : NotFetched;
    }
}

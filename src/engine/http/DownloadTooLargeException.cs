namespace Kovra.Engine;

/// <summary>The <see cref="HttpAnswer.Failure"/> of an answer that is longer than <see cref="HttpRequest.SizeLimit"/>.</summary>
public sealed class DownloadTooLargeException(long limit)
    : HttpRequestException($"The download is larger than {(limit < 1 << 20 ? $"{limit} bytes" : $"{limit >> 20} MB")}.");

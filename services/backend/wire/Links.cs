namespace Kovra.Backend;

/// <summary>Where media lie. A path that begins with "/" is served here, any other by the content service.</summary>
public sealed class Links(string contentAddress)
{
    /// <summary>Known once this service listens.</summary>
    public string OwnAddress { get; set; } = "";

    /// <summary>Pictures of this service travel as a mere path: their readers know whom they have asked.</summary>
    public string To(string path) => path.StartsWith('/') ? path : $"{contentAddress}/{path}";

    /// <summary>For files, which are handed on to programs that know nothing of this service.</summary>
    public string Absolute(string path) => path.StartsWith('/') ? OwnAddress + path : To(path);
}

/// <summary>One film of a cinema's playlist.</summary>
public sealed class Video360Entry
{
    public string? title;

    /// <summary>An https address, or the name of a shipped video or of one in the visitor's data folder.</summary>
    public string? url;

    public bool IsValid => !string.IsNullOrWhiteSpace(url);
    public string DisplayName => string.IsNullOrWhiteSpace(title) ? url ?? "" : title;
}

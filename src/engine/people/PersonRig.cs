namespace Kovra.Engine;

/// <summary>A person with the standard skeleton of docs/models.md.</summary>
public static class PersonRig
{
    /// <summary>Metres from the soles to the neck of every person who stands straight, whatever the proportions.</summary>
    public const float NeckHeight = 1.4f;
}

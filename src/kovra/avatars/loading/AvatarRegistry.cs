using Kovra.Engine;

/// <summary>The people that the program brings along. One of them stands in for an avatar whose model cannot be had.</summary>
public sealed class AvatarRegistry
{
    /// <summary>In the order of the backend's catalogue. The first one is the default.</summary>
    public Template?[]? avatarTemplates;

    [NotInScenes] public int Count => avatarTemplates?.Length ?? 0;

    public Template? GetAvatarTemplate(int index)
    {
        if (avatarTemplates is not [var first, ..])
        {
            Log.Error("[AvatarRegistry] No avatar templates configured!");
            return null;
        }
        if (index >= 0 && index < Count) return avatarTemplates[index];
        Log.Warning($"[AvatarRegistry] Index {index} out of range, falling back to default avatar.");
        return first;
    }
}

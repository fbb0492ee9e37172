using Kovra.Engine;

/// <summary>Shows one of its pictures, by chance, in the image of its object.</summary>
public sealed class WallpaperRandomizer : Behaviour
{
    public List<Picture> wallpapers = [];

    protected override void OnCreated()
    {
        if (Find<Image>() is not { } wallpaperImage) Log.Error($"[WallpaperRandomizer] {Name} has no Image component.");
        else if (wallpapers.Count == 0) Log.Warning("[WallpaperRandomizer] No wallpapers assigned. Please add sprites to the list.");
        else wallpaperImage.Picture = wallpapers[World.Current.Random.Next(wallpapers.Count)];
    }
}

/*
 * Goes through the renderers of a loaded scene, tests the materials on each, and logs one error
 * for every broken material it meets on a renderer of the room, then a total. Broken materials on
 * renderers that are named like avatar parts are only counted and end in a single warning. The
 * delayed form is a routine that waits and then makes the same pass, so it judges the scene as it
 * is at that later moment.
 */
using Kovra.Engine;

/// <summary>Tells the author of a room, in the log, which of its visible things cannot be drawn. It changes nothing.</summary>
public static class RoomMaterialCheck
{
    public static void LogMissingShadersInScene(Scene scene)
    {
        if (!scene.IsLoaded) return;
        var (ofRoom, ofAvatars) = (0, 0);
        foreach (var renderer in scene.Roots.SelectMany(root => root.FindAllInChildren<Renderer>()).Where(ShouldCheckRenderer))
            foreach (var material in renderer.SharedMaterials.Where(IsBrokenMaterial))
            {
                // The renderer's name decides, not the material's: one broken material shared by
                // 'EyeLeft' and 'Wall' adds one to each count.
                if (IsPartOfAvatar(renderer.Name))
                {
                    ofAvatars++;
                    continue;
                }
                ofRoom++;
                Log.Error($"[Addressables] Broken material '{material.Name}' on '{renderer.SceneObject.Path}' (shader: {material.Shader}). "
                    + "Include the material and its shader in the room's content group and rebuild the "
                    + $"'{AddressableSceneLoader.CurrentPlatform}' bundles.");
            }

        if (ofAvatars > 0)
            Log.Warning($"[Addressables] Scene '{scene.Name}' has {ofAvatars} avatar mesh material(s) missing. This does not affect "
                + "the room's geometry. Add the avatar model to the content, or spawn avatars at run time.");
        if (ofRoom > 0) Log.Error($"[Addressables] Scene '{scene.Name}' has {ofRoom} broken room material(s).");
        if (ofRoom + ofAvatars == 0) Log.Info($"[Addressables] Scene '{scene.Name}' material check: no broken active renderers.");
    }

    /// <summary>For what the room shows or makes only after it has started.</summary>
    public static IEnumerator<Wait> LogMissingShadersDelayed(Scene scene, float delaySeconds)
    {
        // The scene may be unloaded during the wait; the check then ends without a log line.
        yield return Wait.Seconds(delaySeconds);
        LogMissingShadersInScene(scene);
    }

    private static bool ShouldCheckRenderer(Renderer renderer) => renderer.Enabled && renderer.SceneObject.Active;

    /// <summary>
    /// An empty material slot is not counted as broken. A material is when it uses the error
    /// shader, or when its shader's name finds nothing.
    /// </summary>
    private static bool IsBrokenMaterial(Material? material) =>
        material.Exists() && (material.Shader == Shaders.Error || Shaders.Find(material.Shader) == null);

    private static bool IsPartOfAvatar(string name) =>
        name.StartsWith(HalfBodyAvatarNormalizer.Wolf3DPrefix, StringComparison.Ordinal) || name is "EyeLeft" or "EyeRight";
}

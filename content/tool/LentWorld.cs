using Kovra.Engine;

namespace Kovra.ContentTool;

/// <summary>
/// Lends makers a world to put objects together in. Objects belong to the world that was made last, so makers take turns:
/// work out meshes and pictures before, and come here only to assemble and save them.
/// </summary>
internal static class LentWorld
{
    private static readonly Lock Turn = new();

    public static T Use<T>(Func<T> work)
    {
        lock (Turn)
        {
            using var world = new World();
            return work();
        }
    }
}

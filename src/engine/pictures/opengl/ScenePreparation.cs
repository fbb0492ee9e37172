using System.Diagnostics;

namespace Kovra.Engine;

/// <summary>
/// The first picture of a scene needs all its meshes, textures and shaders on the GPU, the light of its sky and its
/// shadows: several frames' worth of work. This does it a portion in each frame, while the window keeps what it showed.
/// </summary>
internal sealed class ScenePreparation(World world, Rehearsals rehearsals, CameraPainter views, ScreenPicture picture) : IDisposable
{
    /// <summary>No further step begins after so long. A single one, such as a large texture, may take as long again.</summary>
    private static readonly TimeSpan Portion = TimeSpan.FromMilliseconds(20);

    private Scene? _scene;
    private Stage _stage = Stage.Done;

    private enum Stage { Surfaces, Picture, Light, Done }

    /// <summary>Does the next portion, if the active scene needs one. Then the frame has no time left to draw it.</summary>
    public bool TakesFrame(Camera camera, ref DrawingStatistics statistics)
    {
        if (_scene != world.Scenes.Active)
        {
            // This frame has made the scene's objects, which is work enough.
            (_scene, _stage) = (world.Scenes.Active, Stage.Surfaces);
            ListSurfaces(camera);
            return true;
        }
        if (_stage == Stage.Done) return false;
        var begun = Stopwatch.GetTimestamp();
        // The light is the longest step, and gets a frame of its own.
        do Step(camera, ref statistics);
        while (_stage < Stage.Light && Stopwatch.GetElapsedTime(begun) < Portion);
        return true;
    }

    /// <summary>The scene has been drawn, prepared or not.</summary>
    public void End()
    {
        (_scene, _stage) = (world.Scenes.Active, Stage.Done);
        rehearsals.Clear();
    }

    public void Dispose() => rehearsals.Dispose();

    /// <summary>Those behind the camera too: the first turn of the head must not stall either.</summary>
    private void ListSurfaces(Camera camera)
    {
        rehearsals.Clear();
        var lighting = views.FindLighting(camera);
        rehearsals.Add(SimpleMesh.Wall(), CameraPainter.Sky, receivesShadows: false, lighting);
        rehearsals.Add(Search.All<Renderer>().Where(renderer => renderer.IsActive), lighting);
    }

    private void Step(Camera camera, ref DrawingStatistics statistics)
    {
        switch (_stage)
        {
            case Stage.Surfaces when !rehearsals.AreDone:
                views.Rehearse(rehearsals, picture.IsSmoothed);
                return;
            case Stage.Picture:
                picture.Begin();
                picture.Finish();
                break;
            case Stage.Light:
                views.Prepare(camera, picture.Begin(), ref statistics);
                break;
        }
        _stage++;
    }
}

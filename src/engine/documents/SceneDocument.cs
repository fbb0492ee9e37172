namespace Kovra.Engine;

/// <summary>A scene as its document "NAME.scene.yaml" describes it.</summary>
public sealed class SceneDocument : Document
{
    internal SceneDocument(string name, Func<DocumentReading> read) : base(name, read) { }

    /// <summary>Makes all its objects at the top of the scene.</summary>
    public void Make(Scene scene) => PlanMaker.MakeAll(Reading, scene);
}

/// <summary>Lets a world load scenes by the names of their documents.</summary>
public sealed class DocumentScenes(Resources resources) : ISceneSource
{
    public Task<Action<Scene>> Prepare(string name, IProgress<float> progress, CancellationToken cancellation)
    {
        var document = (SceneDocument?)resources.Load(typeof(SceneDocument), name, out var problem)
            ?? throw new InvalidDataException(problem);
        if (document.Reading.Root.Children.Count == 0 && document.Mistakes.Count > 0)
            throw new InvalidDataException($"Nothing in it could be read. {document.Mistakes[0]}");
        progress.Report(0.5f);
        cancellation.ThrowIfCancellationRequested();
        document.Prepare();
        return Task.FromResult<Action<Scene>>(document.Make);
    }
}

using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// An object with all its parts, ready to be made again and again. Loaded by name from "NAME.template.yaml" or from a
/// model; the name is the same on every machine that has the same files.
/// </summary>
public sealed class Template : Document
{
    /// <summary>For models and others that describe their objects in code. The plan must not be changed any more.</summary>
    public Template(ObjectPlan plan) : this(plan.Name, () => new DocumentReading(plan, [], [])) { }

    internal Template(string name, Func<DocumentReading> read) : base(name, read) { }

    /// <summary>Makes the object below a parent, placed relative to it as the template says; or at the top of the active scene.</summary>
    public SceneObject Instantiate(Transform? parent = null) => Make(parent, null);

    /// <summary>Makes the object at a place in the world.</summary>
    public SceneObject Instantiate(Vector3 position, Quaternion rotation, Transform? parent = null) =>
        Make(parent, thing => thing.Transform.SetPose(position, rotation));

    /// <summary>Whether its objects have such a component themselves; those of their children do not count.</summary>
    public bool Has<T>() where T : Component => Reading.Root.Components.Any(static component => component.Kind.IsAssignableTo(typeof(T)));

    private SceneObject Make(Transform? parent, Action<SceneObject>? place) =>
        PlanMaker.Make(Reading, parent?.SceneObject.Scene ?? World.Current.Scenes.Active, parent, thing =>
        {
            thing.Template = this;
            place?.Invoke(thing);
        });
}

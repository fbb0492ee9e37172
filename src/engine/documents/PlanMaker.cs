namespace Kovra.Engine;

/// <summary>
/// Makes live objects from plans: first all objects and components, then their values, then the created steps run. What
/// fails is logged with its place, and the rest is made all the same.
/// </summary>
internal static class PlanMaker
{
    /// <param name="place">Runs when all is made and set, before the first created step.</param>
    public static SceneObject Make(DocumentReading reading, Scene scene, Transform? parent, Action<SceneObject>? place)
    {
        SceneObject? root = null;
        scene.World.MakeTogether(() =>
        {
            var made = new object?[reading.Count];
            root = MakeObjects(reading.Root, scene, parent, made);
            SetValues(reading.Root, made);
            place?.Invoke(root);
        });
        return root!;
    }

    public static void MakeAll(DocumentReading reading, Scene scene) => scene.World.MakeTogether(() =>
    {
        var made = new object?[reading.Count];
        foreach (var plan in reading.Root.Children) MakeObjects(plan, scene, null, made);
        SetValues(reading.Root, made);
    });

    private static SceneObject MakeObjects(ObjectPlan plan, Scene scene, Transform? parent, object?[] made)
    {
        var thing = new SceneObject(plan.Name, scene, parent, plan.Active) { Tag = plan.Tag, Layer = plan.Layer };
        made[plan.Index] = thing;
        foreach (var component in plan.Components)
        {
            try { made[component.Index] = component.Kind == thing.Transform.GetType() ? thing.Transform : thing.Add(component.Kind); }
            catch (Exception failure) { Log.Error($"{thing.Path}: a {component.Kind.Name} could not be made. {failure}"); }
        }
        if (plan.Position is { } position) thing.Transform.LocalPosition = position;
        if (plan.Rotation is { } rotation) thing.Transform.LocalRotation = rotation;
        if (plan.Scale is { } scale) thing.Transform.LocalScale = scale;
        foreach (var child in plan.Children) MakeObjects(child, scene, thing.Transform, made);
        return thing;
    }

    private static void SetValues(ObjectPlan plan, object?[] made)
    {
        foreach (var component in plan.Components)
        {
            if (made[component.Index] is not { } live) continue;
            foreach (var (member, value) in component.Values)
            {
                try { value.ApplyTo(live, member, made); }
                catch (Exception failure) { Log.Error($"{live}: \"{member.Name}\" could not be set. {failure.Message}"); }
            }
        }
        foreach (var child in plan.Children) SetValues(child, made);
    }
}

/*
 * Copies a live object tree in two passes within one World.MakeTogether call. MakeObjects first
 * creates all objects and components and notes each original with its copy in _copies. CopyValues
 * then goes through the components' members, and CopyOf decides for each value whether to share
 * it, lead it to its copy or build a new one. The passes must not be mixed: a member may refer to
 * an object further down the tree, whose copy has to exist by then.
 */
using System.Collections;
using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Copies of live objects with all below them. Members that scenes set are kept; what points into the copied tree points
/// into the copy, also from lists and settings; assets and everything outside stay shared.
/// </summary>
public static class LiveCopy
{
    /// <summary>A copy with the same local placement, below a parent or at the top of the active scene.</summary>
    public static SceneObject Copy(this SceneObject original, Transform? parent = null) => Make(original, parent, null);

    /// <summary>A copy at a place in the world.</summary>
    public static SceneObject Copy(this SceneObject original, Vector3 position, Quaternion rotation, Transform? parent = null) =>
        Make(original, parent, copy => copy.Transform.SetPose(position, rotation));

    private static SceneObject Make(SceneObject original, Transform? parent, Action<SceneObject>? place)
    {
        SceneObject? copy = null;
        original.World.MakeTogether(() =>
        {
            var copying = new Copying();
            copy = copying.MakeObjects(original, parent?.SceneObject.Scene ?? original.World.Scenes.Active, parent);
            copying.CopyValues();
            // Comes after CopyValues, which also copies the members of the transform and would
            // overwrite a pose set earlier.
            place?.Invoke(copy);
        });
        return copy!;
    }

    private sealed class Copying
    {
        /// <summary>
        /// Compared by reference, so that two separate originals with equal contents do not end up
        /// sharing one copy.
        /// </summary>
        private readonly Dictionary<object, object> _copies = new(ReferenceEqualityComparer.Instance);
        private readonly List<(Component Original, Component Copy)> _components = [];

        public SceneObject MakeObjects(SceneObject original, Scene scene, Transform? parent)
        {
            var copy = new SceneObject(original.Name, scene, parent, original.ActiveSelf) { Tag = original.Tag, Layer = original.Layer };
            _copies[original] = copy;
            foreach (var component in original.Components)
            {
                // A new object already has its transform, so that one is taken over; the other
                // components are added.
                var componentCopy = component.GetType() == copy.Transform.GetType() ? copy.Transform : copy.Add(component.GetType());
                _copies[component] = componentCopy;
                _components.Add((component, componentCopy));
            }
            foreach (var child in original.Transform.Children) MakeObjects(child.SceneObject, scene, copy.Transform);
            return copy;
        }

        public void CopyValues()
        {
            foreach (var (original, copy) in _components) CopyMembers(original, copy);
        }

        private void CopyMembers(object original, object copy)
        {
            foreach (var member in SceneMembers.Of(original.GetType()).All)
            {
                // A getter or setter that throws costs only this member. The failure is logged and
                // the rest is still copied.
                try
                {
                    var value = member.Get(original);
                    // A member without a setter keeps the object that the copy already holds, and
                    // only its contents are filled in.
                    if (member.CanWrite) member.Set(copy, CopyOf(value));
                    else if (value != null) Fill(member.Get(copy)!, value);
                }
                catch (Exception failure) { Log.Error($"{copy}: \"{member.Name}\" could not be copied. {failure.Message}"); }
            }
        }

        private object? CopyOf(object? value)
        {
            if (value == null || CopyRules.Of(value.GetType()) is var rule && rule == CopyRule.Share) return value;
            // Must come before the rule is applied: a reference into the copied tree leads to the
            // copy, and only one that points outside reaches Follow and stays as it is.
            if (_copies.TryGetValue(value, out var copy)) return copy;
            switch (rule)
            {
                case CopyRule.Follow:
                    return value;
                case CopyRule.Array:
                    var array = (Array)((Array)value).Clone();
                    // The clone is complete when no element needs copying. The element type must
                    // be sealed for that, since a derived type could have another rule.
                    if (array.GetType().GetElementType() is { IsSealed: true } element && CopyRules.Of(element) == CopyRule.Share)
                        return array;
                    for (var i = 0; i < array.Length; i++) array.SetValue(CopyOf(array.GetValue(i)), i);
                    return array;
            }
            copy = SceneData.MakeNew(value.GetType());
            // Noted before it is filled, so that objects referring to each other in a circle come
            // to an end, and one held in two places becomes one copy. Boxed values have no
            // identity to keep.
            if (copy is not ValueType) _copies[value] = copy;
            Fill(copy, value);
            return copy;
        }

        private void Fill(object copy, object original)
        {
            // Calls of an event are added with target and arguments led into the copy. A list is
            // cleared first, because a new one may already hold items from its constructor.
            if (original is ISceneEvent source)
                foreach (var call in source.SceneCalls)
                    ((ISceneEvent)copy).AddSceneCall(
                        call with { Target = (Component)CopyOf(call.Target)!, Arguments = (object?[]?)CopyOf(call.Arguments) });
            else if (original is IList list)
            {
                ((IList)copy).Clear();
                foreach (var item in list) ((IList)copy).Add(CopyOf(item));
            }
            else CopyMembers(original, copy);
        }
    }
}

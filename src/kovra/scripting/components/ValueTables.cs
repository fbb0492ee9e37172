/*
 * Describes engine values to scripts as Lua tables of numbers, text and functions. ValueConversion
 * calls the public Of after its own cases and falls back to text when it gets null. That method
 * picks a private overload by the value's type; the overload lists its fields, and Table, or
 * Lengths for vectors, builds the result. Fields wrapped in Later are made when the script calls
 * them, which also ends the recursion of values that contain their own kind. Ray hits need the
 * caller's tableOf as well, to turn the collider's transform into a component table.
 */
using System.Numerics;
using Kovra.Engine;
using Lua;

namespace Kovra.Scripting;

/// <summary>The engine's values as tables. Each is a copy; what is costly or nested is a function, such as v.normalized().</summary>
internal static class ValueTables
{
    /// <summary>Null for a kind that has no table.</summary>
    public static LuaTable? Of(object value, Func<Component, LuaValue> tableOf) => value switch
    {
        Vector2 vector => Of(vector),
        Vector3 vector => Of(vector),
        Vector4 vector => Of(vector),
        IntVector2 vector => Lengths(vector.LengthSquared, ("x", vector.X), ("y", vector.Y)),
        IntVector3 vector => Of(vector),
        Color color => Of(color),
        ByteColor color => Table(("r", color.R), ("g", color.G), ("b", color.B), ("a", color.A)),
        Quaternion rotation => Of(rotation),
        Rect rect => Of(rect),
        IntRect rect => Of(rect),
        Offsets sides => Of(sides),
        Bounds box => Of(box),
        IntBounds box => Of(box),
        Ray ray => Table(("origin", Later(() => Of(ray.Origin))), ("direction", Later(() => Of(ray.Direction)))),
        Ray2D ray => Table(("origin", Later(() => Of(ray.Origin))), ("direction", Later(() => Of(ray.Direction)))),
        RayHit hit => WithCollider(Of(hit), hit.Collider, tableOf),
        RayHit2D hit => WithCollider(Of(hit), hit.Collider, tableOf),
        Plane plane => Of(plane),
        Matrix4x4 matrix => Of(matrix),
        ScreenResolution mode => Table(("width", mode.Width), ("height", mode.Height), ("refreshRate", mode.RefreshRate)),
        AnimationCurve curve => Of(curve),
        Gradient gradient => Of(gradient),
        GradientColorKey key => Of(key),
        GradientAlphaKey key => Of(key),
        CurveKey key => Of(key),
        Touch touch => Of(touch),
        _ => null,
    };

    /// <summary>
    /// The normalized vector has a normalized field of its own, so building it at once would never
    /// end. For 3, 4 the magnitude is 5 and sqrMagnitude is 25.
    /// </summary>
    private static LuaTable Of(Vector2 v) =>
        Lengths(v.LengthSquared(), ("x", v.X), ("y", v.Y), ("normalized", Later(() => Of(v.Normalized()))));

    private static LuaTable Of(Vector3 v) =>
        Lengths(v.LengthSquared(), ("x", v.X), ("y", v.Y), ("z", v.Z), ("normalized", Later(() => Of(v.Normalized()))));

    /// <summary>
    /// Normalize divides by the length, which would make NaN of a zero vector. A length of 0.00001
    /// or less gives the zero vector instead.
    /// </summary>
    private static LuaTable Of(Vector4 v) => Lengths(v.LengthSquared(), ("x", v.X), ("y", v.Y), ("z", v.Z), ("w", v.W),
        ("normalized", Later(() => Of(v.Length() > 0.00001f ? Vector4.Normalize(v) : default))));

    private static LuaTable Of(IntVector3 v) => Lengths(v.LengthSquared, ("x", v.X), ("y", v.Y), ("z", v.Z));

    /// <summary>
    /// The grayscale is one number and is given at once. The gamma and linear forms are colours
    /// with the same two fields, so they have to wait for a call.
    /// </summary>
    private static LuaTable Of(Color color) => Table(
        ("r", color.R), ("g", color.G), ("b", color.B), ("a", color.A),
        ("grayscale", color.Grayscale),
        ("gamma", Later(() => Of(color.Gamma))),
        ("linear", Later(() => Of(color.Linear))));

    private static LuaTable Of(Quaternion q)
    {
        // A quaternion of length 0 cannot be normalized and would give NaN, so the identity takes
        // its place. This touches only eulerAngles and normalized; x, y, z and w show the value as
        // it is.
        var unit = q.Length() > 0 ? Quaternion.Normalize(q) : Quaternion.Identity;
        return Table(
            ("x", q.X), ("y", q.Y), ("z", q.Z), ("w", q.W),
            ("eulerAngles", Later(() => Of(unit.ToAngles()))),
            ("normalized", Later(() => Of(unit))));
    }

    /// <summary>
    /// When a script hands such a table back, TableReaders looks at x, y, width and height alone.
    /// Changing xMax or yMax in it has no effect on the rectangle.
    /// </summary>
    private static LuaTable Of(Rect rect) => Table(
        ("x", rect.X), ("y", rect.Y), ("width", rect.Width), ("height", rect.Height),
        ("xMin", rect.X), ("xMax", rect.XMax), ("yMin", rect.Y), ("yMax", rect.YMax),
        ("center", Later(() => Of(rect.Center))),
        ("size", Later(() => Of(rect.Size))),
        ("position", Later(() => Of(rect.Position))));

    private static LuaTable Of(IntRect rect) => Table(
        ("x", rect.X), ("y", rect.Y), ("width", rect.Width), ("height", rect.Height),
        ("xMin", rect.XMin), ("xMax", rect.XMax), ("yMin", rect.YMin), ("yMax", rect.YMax));

    /// <summary>
    /// The two sums are for reading: TableReaders takes the four sides and ignores horizontal and
    /// vertical.
    /// </summary>
    private static LuaTable Of(Offsets sides) => Table(
        ("left", sides.Left), ("right", sides.Right), ("top", sides.Top), ("bottom", sides.Bottom),
        ("horizontal", sides.Horizontal), ("vertical", sides.Vertical));

    /// <summary>
    /// Each field is a function here, while TableReaders wants center and size as tables. A script
    /// that builds a box from this one has to call them first.
    /// </summary>
    private static LuaTable Of(Bounds box) => Table(
        ("center", Later(() => Of(box.Center))),
        ("extents", Later(() => Of(box.Extents))),
        ("size", Later(() => Of(box.Size))),
        ("min", Later(() => Of(box.Min))),
        ("max", Later(() => Of(box.Max))));

    /// <summary>
    /// The corners are plain numbers, six in all, and need no call; position and size are vectors
    /// and do.
    /// </summary>
    private static LuaTable Of(IntBounds box) => Table(
        ("xMin", box.Min.X), ("xMax", box.Max.X), ("yMin", box.Min.Y), ("yMax", box.Max.Y), ("zMin", box.Min.Z), ("zMax", box.Max.Z),
        ("position", Later(() => Of(box.Position))),
        ("size", Later(() => Of(box.Size))));

    /// <summary>
    /// The functions hold on to this hit, so they still answer for it when the script calls them
    /// later.
    /// </summary>
    private static LuaTable Of(RayHit hit) => Table(
        ("distance", hit.Distance),
        ("point", Later(() => Of(hit.Point))),
        ("normal", Later(() => Of(hit.Normal))),
        ("barycentricCoordinate", Later(() => Of(Vector3.UnitX)))); // Our rays do not tell where in a triangle they hit.

    private static LuaTable Of(RayHit2D hit) => Table(
        ("distance", hit.Distance),
        ("fraction", hit.Fraction),
        ("point", Later(() => Of(hit.Point))),
        ("normal", Later(() => Of(hit.Normal))));

    /// <summary>
    /// Adds its fields to the table it is given and returns that same table.
    /// </summary>
    private static LuaTable WithCollider(LuaTable hit, Collider? collider, Func<Component, LuaValue> tableOf)
    {
        // A hit whose collider is missing or destroyed keeps its distance, point and normal, and
        // the script reads nil for the four fields below.
        if (!collider.Exists()) return hit;
        hit["colliderName"] = LuaText.ToLua(collider.Name);
        hit["colliderTag"] = LuaText.ToLua(collider.SceneObject.Tag);
        hit["rigidbody"] = LuaText.ToLua(collider.Body?.Name);
        // Nil when the room does not reach the collider's transform; the names above are given
        // even then.
        hit["transform"] = tableOf(collider.Transform);
        return hit;
    }

    /// <summary>
    /// Flipping negates both the normal and the distance, so it is the same plane facing the other
    /// way: 0, 1, 0 with 2 becomes 0, -1, 0 with -2. It is a function because the flipped plane can
    /// be flipped again.
    /// </summary>
    private static LuaTable Of(Plane plane) => Table(
        ("distance", plane.D),
        ("normal", Later(() => Of(plane.Normal))),
        ("flipped", Later(() => Of(new Plane((-plane.Normal).Normalized(), -plane.D)))));

    private static LuaTable Of(Matrix4x4 matrix)
    {
        // Inverse and transpose are matrices with these same fields, and built at once they would
        // never end. A matrix that has no inverse gives one of all zeros.
        var table = Table(
            ("determinant", matrix.GetDeterminant()),
            ("isIdentity", matrix.IsIdentity),
            ("inverse", Later(() => Of(Matrix4x4.Invert(matrix, out var inverse) ? inverse : default))),
            ("transpose", Later(() => Of(Matrix4x4.Transpose(matrix)))));
        // Adds sixteen numbers, m00 to m33, under the names that ReadMatrix looks for, so a script
        // can pass the table back.
        foreach (var (key, row, column) in TableReaders.MatrixKeys) table[key] = matrix[row, column];
        return table;
    }

    /// <summary>
    /// The length is the number of keys and not a time. Evaluate asks the engine's curve, so a
    /// script that edits the keys table does not change what Evaluate returns.
    /// </summary>
    private static LuaTable Of(AnimationCurve curve)
    {
        // One table serves both as the field and as what Evaluate declares that it holds.
        var keys = LuaTables.Sequence(curve.Keys.Select(key => new LuaValue(Of(key))));
        return Table(
            ("length", curve.Keys.Count),
            ("preWrapMode", curve.PreWrapMode.ToString()),
            ("postWrapMode", curve.PostWrapMode.ToString()),
            ("keys", keys),
            ("Evaluate", Evaluate([keys], time => curve.Evaluate(time))));
    }

    /// <summary>
    /// Works as for curves, with two key lists to hold. Evaluate makes a new colour table for each
    /// call.
    /// </summary>
    private static LuaTable Of(Gradient gradient)
    {
        var colorKeys = LuaTables.Sequence(gradient.ColorKeys.Select(key => new LuaValue(Of(key))));
        var alphaKeys = LuaTables.Sequence(gradient.AlphaKeys.Select(key => new LuaValue(Of(key))));
        return Table(
            ("mode", gradient.Mode.ToString()),
            ("colorKeys", colorKeys),
            ("alphaKeys", alphaKeys),
            ("Evaluate", Evaluate([colorKeys, alphaKeys], time => Of(gradient.Evaluate(time)))));
    }

    /// <summary>
    /// The colour is a table at once and not a function, which is the form ReadColorKey needs to
    /// read the key back. It ends there, since a colour's own nested colours wait for a call.
    /// </summary>
    private static LuaTable Of(GradientColorKey key) => Table(("color", Of(key.Color)), ("time", key.Time));

    private static LuaTable Of(GradientAlphaKey key) => Table(("alpha", key.Alpha), ("time", key.Time));

    /// <summary>
    /// The names match those in ReadCurveKey, and the mode goes out as the name that Named parses,
    /// so a key survives the way out and back.
    /// </summary>
    private static LuaTable Of(CurveKey key) => Table(
        ("time", key.Time), ("value", key.Value),
        ("inTangent", key.InTangent), ("outTangent", key.OutTangent),
        ("inWeight", key.InWeight), ("outWeight", key.OutWeight),
        ("weightedMode", key.WeightedMode.ToString()));

    /// <summary>What our screens do not measure is told as of one tap with a finger.</summary>
    private static LuaTable Of(Touch touch) => Table(
        ("fingerId", touch.FingerId),
        ("position", Of(touch.Position)),
        ("rawPosition", Of(touch.Position)),
        ("deltaPosition", Of(touch.Delta)),
        ("deltaTime", Time.UnscaledDelta),
        ("phase", touch.Phase.ToString()),
        ("type", "Direct"), ("tapCount", 1), ("pressure", 1), ("maximumPossiblePressure", 1),
        ("altitudeAngle", 0), ("azimuthAngle", 0), ("radius", 0), ("radiusVariance", 0));

    /// <summary>
    /// Takes the squared length, so that each vector kind works it out once for both fields. The
    /// root is cut to a float, while sqrMagnitude stays as it was passed.
    /// </summary>
    private static LuaTable Lengths(double squared, params ReadOnlySpan<(string, LuaValue)> entries) =>
        Table([.. entries, ("magnitude", (float)Math.Sqrt(squared)), ("sqrMagnitude", squared)]);

    private static LuaTable Table(params ReadOnlySpan<(string Key, LuaValue Value)> entries)
    {
        // Room for the named fields is set aside at the start, with none for a list part. If a
        // name came twice, the later entry would win.
        var table = new LuaTable(0, entries.Length);
        foreach (var (key, value) in entries) table[key] = value;
        return table;
    }

    /// <summary>
    /// Nothing is cached: each call runs make again and returns a new table, so a script may change
    /// one result without touching the next.
    /// </summary>
    private static LuaFunction Later(Func<LuaTable> make) => HostFunction.Make("value", call => call.Return(make()));

    /// <param name="keys">As large as the curve that the function keeps alive, and so counted in its place.</param>
    private static LuaFunction Evaluate(LuaValue[] keys, Func<float, LuaValue> at) =>
        HostFunction.Holding(keys, "Evaluate", call => call.Return(at((float)ValueConversion.NumberOf(call.Value(0)))));
}

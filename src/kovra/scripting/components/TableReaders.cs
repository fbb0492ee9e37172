/*
 * Builds the engine's vectors, colours, boxes, curves and the like from the fields of a Lua table.
 * Read picks a reader by target type, and the reader fetches its fields through the small
 * extension methods at the end, where numbers all come down to Number and so to
 * ValueConversion.NumberOf. Nested and List hand inner tables to further readers. ValueConversion
 * calls Read for single values and ValuesOf for arrays and lists, and ValueTables writes matrices
 * with the same MatrixKeys that are read here.
 */
using System.Numerics;
using Kovra.Engine;
using Lua;

namespace Kovra.Scripting;

/// <summary>The engine's values from tables. What is absent takes its default, and what is no number counts as 0.</summary>
internal static class TableReaders
{
    /// <summary>Of a list that a script hands to the room, which keeps it.</summary>
    private const int MostElements = 1024;

    /// <summary>"m01" is row 0, column 1.</summary>
    public static readonly (string Key, int Row, int Column)[] MatrixKeys =
        [.. from row in Enumerable.Range(0, 4) from column in Enumerable.Range(0, 4) select ($"m{row}{column}", row, column)];

    /// <summary>
    /// The lookup is by exact type, so LuaToHost strips Nullable before it gets here. The lambdas
    /// box the structs, which a bare method group cannot do; ReadCurve and ReadGradient return
    /// classes and fit as they are. A Quaternion's w defaults to 1, so an empty table is the
    /// identity. Bounds is built from half the size: a size of 2, 4, 6 passes 1, 2, 3.
    /// </summary>
    private static readonly IReadOnlyDictionary<Type, Func<LuaTable, object>> Readers = new Dictionary<Type, Func<LuaTable, object>>
    {
        [typeof(Vector2)] = t => ReadVector2(t),
        [typeof(Vector3)] = t => ReadVector3(t),
        [typeof(Vector4)] = t => new Vector4(ReadVector3(t), t.Float("w")),
        [typeof(IntVector2)] = t => new IntVector2(t.Int("x"), t.Int("y")),
        [typeof(IntVector3)] = t => ReadIntVector3(t),
        [typeof(Color)] = t => ReadColor(t),
        [typeof(ByteColor)] = t => new ByteColor((byte)t.Int("r"), (byte)t.Int("g"), (byte)t.Int("b"), (byte)t.Int("a", 255)),
        [typeof(Quaternion)] = t => new Quaternion(ReadVector3(t), t.Float("w", 1)),
        [typeof(Rect)] = t => new Rect(t.Float("x"), t.Float("y"), t.Float("width"), t.Float("height")),
        [typeof(IntRect)] = t => new IntRect(t.Int("x"), t.Int("y"), t.Int("width"), t.Int("height")),
        [typeof(Offsets)] = t => new Offsets(t.Int("left"), t.Int("right"), t.Int("top"), t.Int("bottom")),
        [typeof(Bounds)] = t => new Bounds(t.Nested("center", ReadVector3), t.Nested("size", ReadVector3) / 2),
        [typeof(IntBounds)] = t => new IntBounds(t.Nested("position", ReadIntVector3), t.Nested("size", ReadIntVector3)),
        [typeof(Ray)] = t => new Ray(t.Nested("origin", ReadVector3), t.Nested("direction", ReadVector3, Vector3.UnitZ)),
        [typeof(Ray2D)] = t => new Ray2D(t.Nested("origin", ReadVector2), t.Nested("direction", ReadVector2, Vector2.UnitX)),
        [typeof(Plane)] = t => new Plane(t.Nested("normal", ReadVector3, Vector3.UnitY).Normalized(), t.Float("distance")),
        [typeof(Matrix4x4)] = t => ReadMatrix(t),
        [typeof(ScreenResolution)] = t => new ScreenResolution(t.Int("width"), t.Int("height"), t.Int("refreshRate")),
        [typeof(CurveKey)] = t => ReadCurveKey(t),
        [typeof(AnimationCurve)] = ReadCurve,
        [typeof(Gradient)] = ReadGradient,
        [typeof(GradientColorKey)] = t => ReadColorKey(t),
        [typeof(GradientAlphaKey)] = t => ReadAlphaKey(t),
    };

    /// <summary>Null for a kind that cannot be given as a table.</summary>
    public static object? Read(LuaTable table, Type target) => Readers.GetValueOrDefault(target)?.Invoke(table);

    /// <summary>Of all entries, in the table's own order.</summary>
    public static List<LuaValue> ValuesOf(LuaTable table) =>
        table.Take(MostElements + 1).Select(entry => entry.Value).ToList() is { Count: <= MostElements } values
            ? values
            : throw new ArgumentException($"a list of more than {MostElements} entries");

    private static Vector2 ReadVector2(LuaTable t) => new(t.Finite("x"), t.Finite("y"));
    /// <summary>
    /// Vector4 and Quaternion take their x, y and z from here too, and so does each nested point,
    /// normal or direction in space.
    /// </summary>
    private static Vector3 ReadVector3(LuaTable t) => new(t.Finite("x"), t.Finite("y"), t.Finite("z"));
    private static IntVector3 ReadIntVector3(LuaTable t) => new(t.Int("x"), t.Int("y"), t.Int("z"));
    /// <summary>
    /// An absent alpha is opaque, so {r = 1} is full red. An alpha that is there but is no number,
    /// such as text, counts as 0 and is transparent.
    /// </summary>
    private static Color ReadColor(LuaTable t) => new(t.Float("r"), t.Float("g"), t.Float("b"), t.Float("a", 1));
    /// <summary>
    /// White stands in only where the colour is absent or no table. An empty table goes through
    /// ReadColor and gives opaque black.
    /// </summary>
    private static GradientColorKey ReadColorKey(LuaTable t) => new(t.Nested("color", ReadColor, Color.White), t.Float("time"));
    private static GradientAlphaKey ReadAlphaKey(LuaTable t) => new(t.Float("alpha", 1), t.Float("time"));

    /// <summary>
    /// Starts from all zeros and not from the identity, so a script has to give the diagonal too.
    /// </summary>
    private static Matrix4x4 ReadMatrix(LuaTable t)
    {
        var matrix = default(Matrix4x4);
        foreach (var (key, row, column) in MatrixKeys) matrix[row, column] = t.Float(key);
        return matrix;
    }

    /// <summary>
    /// The order of the arguments is that of the constructor, with both tangents before both
    /// weights.
    /// </summary>
    private static CurveKey ReadCurveKey(LuaTable t) => new(t.Float("time"), t.Float("value"), t.Float("inTangent"), t.Float("outTangent"),
        t.Weight("inWeight"), t.Weight("outWeight"), t.Named<WeightedMode>("weightedMode"));

    /// <summary>
    /// Without a table of keys the result is a new curve as its constructor leaves it, and wrap
    /// modes in the table are not looked at.
    /// </summary>
    private static AnimationCurve ReadCurve(LuaTable t) => t["keys"].Type != LuaValueType.Table
        ? new AnimationCurve()
        : new AnimationCurve(t.List("keys", ReadCurveKey))
        {
            PreWrapMode = t.Named<CurveWrap>("preWrapMode"),
            PostWrapMode = t.Named<CurveWrap>("postWrapMode"),
        };

    /// <summary>
    /// Both key lists are set even when the table lacks them, and are then empty arrays.
    /// </summary>
    private static Gradient ReadGradient(LuaTable t) => new()
    {
        ColorKeys = t.List("colorKeys", ReadColorKey),
        AlphaKeys = t.List("alphaKeys", ReadAlphaKey),
        Mode = t.Named<GradientMode>("mode"),
    };

    /// <summary>
    /// The default is for a missing key alone. A key that holds something other than a number goes
    /// through NumberOf: true gives 1, text gives 0, whatever the default is.
    /// </summary>
    private static double Number(this LuaTable t, string key, double absent) =>
        t.TryGetValue(key, out var value) ? ValueConversion.NumberOf(value) : absent;

    /// <summary>
    /// A double too large for a float, such as 1e39, becomes infinity here; Finite exists to turn
    /// that into 0 for vectors.
    /// </summary>
    private static float Float(this LuaTable t, string key, float absent = 0) => (float)t.Number(key, absent);

    /// <summary>From infinity a pose comes to NaN with the next step.</summary>
    private static float Finite(this LuaTable t, string key) => t.Float(key) is var number && float.IsFinite(number) ? number : 0;

    /// <summary>
    /// The fraction is cut towards zero: 2.9 gives 2 and -2.9 gives -2.
    /// </summary>
    private static int Int(this LuaTable t, string key, int absent = 0) => (int)t.Number(key, absent);
    /// <summary>
    /// Stricter than Float: true counts as 0 here and not as 1.
    /// </summary>
    private static float Weight(this LuaTable t, string key) => t[key].Type == LuaValueType.Number ? t.Float(key) : 0;

    /// <summary>Letter case counts.</summary>
    private static T Named<T>(this LuaTable t, string key) where T : struct, Enum =>
        t[key].TryRead<string>(out var name) && Enum.IsDefined(typeof(T), name) ? Enum.Parse<T>(name) : default;

    /// <summary>
    /// The default serves a missing field and one that is no table. A table that is there but empty
    /// is still read, so a ray with direction = {} gets 0, 0, 0 and not the default axis.
    /// </summary>
    private static T Nested<T>(this LuaTable t, string key, Func<LuaTable, T> read, T absent = default) where T : struct =>
        t[key].TryRead<LuaTable>(out var nested) ? read(nested) : absent;

    /// <summary>
    /// Entries that are no tables are dropped without a word, but ValuesOf counts them first, so
    /// they too use up the limit, beyond which it throws.
    /// </summary>
    private static T[] List<T>(this LuaTable t, string key, Func<LuaTable, T> read) => t[key].TryRead<LuaTable>(out var list)
        ? [.. ValuesOf(list).Where(value => value.Type == LuaValueType.Table).Select(value => read(value.Read<LuaTable>()))]
        : [];
}

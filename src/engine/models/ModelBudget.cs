namespace Kovra.Engine;

/// <summary>
/// What one model may hold. A few bytes can claim any number of vertices, or use one list a thousand times, so each thing is
/// counted before it is made, and as often as it is made.
/// </summary>
/// <param name="standsAlone">What a guest sends comes on top of a room and of what the others send, and gets less.</param>
internal sealed class ModelBudget(bool standsAlone)
{
    public const int MostObjects = 5000, MostKeys = 3_000_000;

    public Allowance Objects { get; } = new(MostObjects, "objects");
    public Allowance Parts { get; } = new(10_000, "parts of meshes");
    public Allowance Vertices { get; } = new(standsAlone ? 1_000_000 : 2_000_000, "vertices");
    public Allowance ShapeVertices { get; } = new(2_000_000, "vertices in blend shapes");
    public Allowance Triangles { get; } = new(standsAlone ? 1_000_000 : 2_000_000, "triangles");
    public Allowance Bones { get; } = new(50_000, "bones, counted for each mesh");
    public Allowance Keys { get; } = new(MostKeys, "animation keys");

    public static InvalidDataException TooMany(long most, string things) =>
        new(FormattableString.Invariant($"It has more than {most:N0} {things}. Export a simpler one."));

    public sealed class Allowance(long most, string things)
    {
        private long _spent;

        public void Spend(long count)
        {
            if (count < 0 || count > most - _spent) throw TooMany(most, things);
            _spent += count;
        }
    }
}

namespace Kovra.Engine;

/// <summary>
/// Limits what one model may hold. A few bytes can claim any number of vertices, or use one list a thousand times, so each thing is
/// counted before it is made, and as often as it is made. That is also where a reading is cancelled.
/// </summary>
/// <param name="standsAlone">What a guest sends comes on top of a room and of what the others send, and gets less.</param>
internal sealed class ModelBudget(bool standsAlone, CancellationToken cancellation)
{
    public const int MostObjects = 5000, MostKeys = 3_000_000;

    public Allowance Objects { get; } = new(MostObjects, "objects", cancellation);
    public Allowance Parts { get; } = new(10_000, "parts of meshes", cancellation);
    public Allowance Vertices { get; } = new(standsAlone ? 1_000_000 : 2_000_000, "vertices", cancellation);
    public Allowance ShapeVertices { get; } = new(2_000_000, "vertices in blend shapes", cancellation);
    public Allowance Triangles { get; } = new(standsAlone ? 1_000_000 : 2_000_000, "triangles", cancellation);
    public Allowance Bones { get; } = new(50_000, "bones, counted for each mesh", cancellation);
    public Allowance Keys { get; } = new(MostKeys, "animation keys", cancellation);

    public static InvalidDataException TooMany(long most, string things) =>
        ModelErrors.Refusal(ModelErrors.TooComplex, FormattableString.Invariant($"It has more than {most:N0} {things}."));

    public sealed class Allowance(long most, string things, CancellationToken cancellation = default)
    {
        private long _spent;

        public void Spend(long count)
        {
            cancellation.ThrowIfCancellationRequested();
            if (count < 0 || count > most - _spent) throw TooMany(most, things);
            _spent += count;
        }
    }
}

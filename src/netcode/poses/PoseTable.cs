namespace Kovra.Netcode;

/// <summary>What server and client both keep of the moving objects: their transforms by number, and those that may have news.</summary>
internal abstract class PoseTable
{
    protected Dictionary<uint, NetworkTransform> ById { get; } = [];
    protected List<NetworkTransform> Stirred { get; } = [];

    /// <summary>How many objects cost something at this moment.</summary>
    public virtual int Busy => Stirred.Count;

    /// <summary>Numbers the object's transforms in the order of its components, and answers with the next free number.</summary>
    public uint Add(NetworkObject thing, uint firstId)
    {
        foreach (var component in thing.Components)
        {
            if (component is not NetworkTransform transform) continue;
            transform.PoseId = firstId++;
            ById[transform.PoseId] = transform;
            transform.Begin();
        }
        return firstId;
    }

    public void Remove(NetworkObject thing)
    {
        foreach (var component in thing.Components)
            if (component is NetworkTransform transform && ById.Remove(transform.PoseId)) transform.End();
    }

    public void ChangeOwner(NetworkObject thing)
    {
        foreach (var component in thing.Components)
            if (component is NetworkTransform transform) transform.ChangeSource();
    }

    /// <summary>This side may have moved it, or wants to.</summary>
    public void Stir(NetworkTransform transform)
    {
        if (transform.IsStirred) return;
        transform.IsStirred = true;
        Stirred.Add(transform);
    }
}

/// <summary>
/// A component on or below a player that remembers something of its person. In a room with realms, the copy of somebody who
/// goes out of view is kept and comes back as anybody else, without being created or started again.
/// </summary>
public interface IPoolable
{
    /// <summary>
    /// Forget the person. All synced values are back at those of the template and their hooks have run. The copy is switched
    /// off next, which ends its routines.
    /// </summary>
    void OnReturnedToPool();
}

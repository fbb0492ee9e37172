/// <summary>A TV belongs to the realm in which it stands, and only the people of that realm get it.</summary>
public interface IRoomTvRealm
{
    int TvRealmId { get; }
}

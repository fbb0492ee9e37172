using Kovra.Engine;

/// <summary>Whether a room is divided into realms, areas that see and hear only themselves. No room can be yet.</summary>
public sealed class RealmRoomSettings : Behaviour
{
    public static new bool IsActive => false;
}

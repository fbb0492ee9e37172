/// <summary>Who may see and work which TV. Rooms have no TVs yet.</summary>
public static class RoomTvCastHelper
{
    public static void RefreshLocalTvVisibility() { }
}

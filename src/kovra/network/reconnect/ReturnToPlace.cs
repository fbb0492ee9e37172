using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Whoever is back after a lost connection stands, or sits, where they did before. At the entrance, what they say next to their
/// talking circle would be heard by the whole room.
/// </summary>
internal static class ReturnToPlace
{
    private static ref Place? Kept => ref World.Current.Service<State>().Kept;

    /// <summary>When the own player goes.</summary>
    public static void Remember(NetworkBasePlayer player)
    {
        // Who leaves, or rejoins to get out of a corner, has stopped the client instead.
        var hasLostServer = NetworkClient.Started && !NetworkClient.Active;
        // By the time of the return, what carries them is somewhere else.
        Kept = hasLostServer && !player.IsCarried ? Place.Of(player) : null;
    }

    /// <summary>When the server has given this client its next player.</summary>
    public static void BringBack(NetworkBasePlayer player)
    {
        var place = Kept;
        Kept = null;
        if (place == null || place.Room != player.SceneObject.World.Scenes.Active) return;
        if (NetworkClient.ServerRun != place.ServerRun) RoomNotice.Show("This room started anew. What was left in it is gone.");
        player.ApplyTeleport(place.Feet, applyYaw: true, place.Yaw);
        // A room that seats everybody is about to do so.
        if (NetworkSitsManager.Instance is not { autoSitPlayers: true }) place.Seat.OrNone()?.Sit();
    }

    private sealed record Place(Scene Room, Vector3 Feet, float Yaw, NetworkSit? Seat, ulong ServerRun)
    {
        public static Place Of(NetworkBasePlayer player)
        {
            // The body of a headset's player faces as the play area lies.
            var facing = player.Find<IHeadsetBody>()?.CameraAnchor ?? player.Transform;
            var (room, feet) = (player.SceneObject.World.Scenes.Active, player.Transform.Position);
            return new Place(room, feet, facing.Angles.Y, player.networkSit, NetworkClient.ServerRun);
        }
    }

    private sealed class State
    {
        public Place? Kept;
    }
}

using System.Text.Json;

namespace Kovra.Backend;

/// <summary>Each space, and each meeting outside a space, has a room server of its own. This knows on which port.</summary>
public sealed class RoomPorts(Settings settings, Launcher? launcher)
{
    // Without a launcher: space 1 has the port that a room server takes by default.
    private const int BeforeFirstSpace = 7776, BeforeFirstMeeting = 17776;

    /// <summary>Null for a space that has no room yet.</summary>
    public int? Of(Space space) => Find($"space-{space.Id}", space.Template, space.Capacity, BeforeFirstSpace + space.Id);

    /// <summary>Null for a meeting in a space.</summary>
    public int? Of(Meeting meeting) => Find($"meeting-{meeting.Id}", meeting.Template ?? 0, null, BeforeFirstMeeting + meeting.Id);

    private int? Find(string name, int template, int? capacity, int usualPort)
    {
        if (Catalogue.Template(template) is not { } room) return null;
        if (settings.RoomPorts.TryGetValue(room.Name, out var chosen)) return chosen;
        if (launcher == null) return usualPort;
        var venue = new { name, scene = settings.SceneOf(room), capacity = capacity ?? room.MaxPerson };
        return int.TryParse(launcher.Ask(JsonSerializer.Serialize(venue)), out var port) ? port : null;
    }
}

using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.UI;

/// <summary>
/// Tells whoever is inside that they could not come back, because a space was deleted or a meeting cancelled. The room goes on
/// until all have left.
/// </summary>
public sealed class WayBackWatch : Behaviour
{
    private const float SecondsBetweenLooks = 120;

    // Deleted, or taken from this user alone: nobody can tell.
    private const string SpaceIsGone = "If you leave, you cannot come back to this space.";

    /// <summary>None in a space.</summary>
    public static Meeting? Meeting => OfWorld.Meeting;

    private static State OfWorld => World.Current.Service<State>();

    /// <summary>Where the lobby leads the user next: neither the room nor its server knows which space it is.</summary>
    public static void Follow(UserSpace? space) => (OfWorld.Space, OfWorld.Meeting) = (space, null);

    /// <summary>For one in a space, too: its guests may not see the space in any list.</summary>
    public static void Follow(Meeting? meeting) => (OfWorld.Space, OfWorld.Meeting) = (null, meeting);

    protected override void OnStarted() => StartRoutine(Watch());

    private static IEnumerator<Wait> Watch()
    {
        string? trouble = null;
        while (trouble == null)
        {
            yield return Wait.RealSeconds(SecondsBetweenLooks);
            var look = OfWorld.Meeting is { } meeting ? FindTroubleAsync(meeting) : FindTroubleAsync(OfWorld.Space);
            yield return Wait.Until(() => look.IsCompleted);
            trouble = look.Result;
        }
        HostNotice.Show(trouble);
        if (trouble == SpaceIsGone) Notice.AfterReturn = Texts.Of("The space '{0}' is no longer in your list.", OfWorld.Space?.name);
    }

    /// <summary>None when all is well, and when nobody can say.</summary>
    private static async Task<string?> FindTroubleAsync(UserSpace? space) =>
        space != null && await KovraApiManager.Instance.HasSpaceAsync(space.id) == false ? SpaceIsGone : null;

    private static async Task<string?> FindTroubleAsync(Meeting meeting)
    {
        if (string.IsNullOrEmpty(meeting.code)) return null;
        var (now, trouble) = await KovraApiManager.Instance.FindMeetingAsync(meeting.code);
        if (trouble != null) return null;
        if (now == null) return "The code of this meeting no longer works.";
        return now.space_data?.id == meeting.space_data?.id ? null : "This meeting has moved. Leave, and join it again.";
    }

    private sealed class State
    {
        public UserSpace? Space;
        public Meeting? Meeting;
    }
}

using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.UI;

/// <summary>
/// Tells whoever is inside that somebody has deleted the space. Its room goes on until all have left, and cannot be found again.
/// </summary>
public sealed class DeletedSpaceWatch : Behaviour
{
    private const float SecondsBetweenLooks = 120;

    private static State OfWorld => World.Current.Service<State>();

    /// <summary>Where the lobby leads the user next: neither the room nor its server knows which space it is.</summary>
    public static void Follow(UserSpace? space) => (OfWorld.Space, OfWorld.Meeting) = (space, null);

    /// <summary>One with a room of its own has no space that could go.</summary>
    public static void Follow(Meeting? meeting) => (OfWorld.Space, OfWorld.Meeting) = (meeting?.space_data, meeting);

    protected override void OnStarted() => StartRoutine(Watch());

    private static IEnumerator<Wait> Watch()
    {
        while (true)
        {
            yield return Wait.RealSeconds(SecondsBetweenLooks);
            if (OfWorld is not { Space: { } space } state) continue;
            // Guests of a meeting may not see its space in any list.
            var look = state.Meeting is { } meeting ? IsHeldInAsync(meeting, space) : KovraApiManager.Instance.HasSpaceAsync(space.id);
            yield return Wait.Until(() => look.IsCompleted);
            if (look.Result != false) continue;
            Tell(space, state.Meeting);
            yield break;
        }
    }

    private static void Tell(UserSpace space, Meeting? meeting)
    {
        if (meeting != null) HostNotice.Show("This meeting has moved. Leave, and join it again.");
        else
        {
            HostNotice.Show("This space was deleted. You cannot come back to it.");
            Notice.AfterReturn = Texts.Of("Space '{0}' deleted.", space.name);
        }
    }

    /// <summary>None when nobody can say.</summary>
    private static async Task<bool?> IsHeldInAsync(Meeting meeting, UserSpace space) =>
        await KovraApiManager.Instance.GetMeetingByCodeAsync(meeting.code) is { } now ? now.space_data?.id == space.id : null;

    private sealed class State
    {
        public UserSpace? Space;
        public Meeting? Meeting;
    }
}

/*
 * Loads the user's own, team and public spaces, creates and deletes spaces, and fetches the rooms
 * and servers that a new one needs. ListOf takes the lists out of the answers, where null stands
 * for a failed request and an empty list for an answer that held nothing. LoadAllSpacesAsync joins
 * the three lists into a catalog with MarkAsPublicSpaces and Merge, and raises its events before
 * it returns. Methods such as LoadSpaces hand the task of their awaitable twin to CallBack. No
 * list is kept here, and creating or deleting a space does not load the lists again.
 */
using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.API;

// Spaces, and the rooms and servers to make them from.
public sealed partial class KovraApiManager
{
    /// <summary>
    /// LoadAllSpacesAsync raises this even after a failure, then with an empty list;
    /// LoadMySpacesAsync raises it only after a success.
    /// </summary>
    public SceneEvent<List<UserSpace>> OnMySpacesLoaded { get; } = new();
    /// <summary>
    /// What it carries depends on the loader: LoadAllSpacesAsync leaves out the user's own spaces,
    /// LoadTeamMemberSpacesAsync does not.
    /// </summary>
    public SceneEvent<List<UserSpace>> OnTeamMemberSpacesLoaded { get; } = new();
    public SceneEvent<UserSpacesCatalog> OnAllSpacesLoaded { get; } = new();
    public SceneEvent<List<UserSpace>> OnSpacesLoaded { get; } = new();

    /// <summary>All spaces that the user can enter. Where a part of them cannot be had, the others are there all the same.</summary>
    public async Task<UserSpacesCatalog> LoadAllSpacesAsync(CancellationToken ct = default)
    {
        var (mine, team, everybodys) = await LoadListsAsync(ct);
        // From here on a failed list looks like an empty one, which is why isComplete below tests
        // the raw results for null.
        var mySpaces = mine ?? [];
        var publicSpaces = MarkAsPublicSpaces(everybodys);
        // With own spaces 1 and 2, team spaces 2 and 3 and public spaces 3 and 4, teamMemberSpaces
        // becomes 3 and 4, while publicSpaces still holds 3 and 4.
        var catalog = new UserSpacesCatalog
        {
            mySpaces = mySpaces,
            teamMemberSpaces = Merge(team ?? [], publicSpaces, except: mySpaces),
            publicSpaces = publicSpaces,
            isComplete = mine != null && team != null && everybodys != null,
        };

        OnMySpacesLoaded.Invoke(catalog.mySpaces);
        OnTeamMemberSpacesLoaded.Invoke(catalog.teamMemberSpaces);
        OnAllSpacesLoaded.Invoke(catalog);
        // Public spaces are in here too, since Merge has added them to teamMemberSpaces. The list
        // is a new one, so a listener that adds or removes entries leaves the catalog's lists as
        // they are.
        OnSpacesLoaded.Invoke([.. catalog.mySpaces, .. catalog.teamMemberSpaces]);
        return catalog;
    }

    /// <summary>All spaces in one list, the user's own first.</summary>
    public async Task<List<UserSpace>> LoadSpacesAsync(CancellationToken ct = default)
    {
        // Takes the full load, so all four events are raised as well. A caller who must know
        // whether a list failed needs the catalog and its isComplete.
        var catalog = await LoadAllSpacesAsync(ct);
        return [.. catalog.mySpaces, .. catalog.teamMemberSpaces];
    }

    /// <summary>None after a failure.</summary>
    public async Task<List<UserSpace>?> LoadMySpacesAsync(CancellationToken ct = default)
    {
        var spaces = ListOf(await Api.GetMySpacesAsync(ct), answer => answer.spaces, "my spaces");
        if (spaces != null) OnMySpacesLoaded.Invoke(spaces);
        return spaces;
    }

    /// <summary>Those of the team and of the public; none when neither can be had.</summary>
    public async Task<List<UserSpace>?> LoadTeamMemberSpacesAsync(CancellationToken ct = default)
    {
        // Both calls are made before either is awaited, so the second request need not wait for
        // the first answer.
        var (team, everybodys) = (Api.GetTeamMemberSpacesAsync(ct), Api.GetPublicSpacesAsync(ct));
        var teamSpaces = ListOf(await team, answer => answer.Spaces, "team spaces");
        var publicSpaces = ListOf(await everybodys, answer => answer.Spaces, "public spaces");
        // Both tasks are finished by now, so Result does not block. After one failure the other
        // list is returned alone; after two the result is null and no event is raised.
        if (!team.Result.IsSuccess && !everybodys.Result.IsSuccess) return null;
        var spaces = Merge(teamSpaces ?? [], MarkAsPublicSpaces(publicSpaces), except: []);
        OnTeamMemberSpacesLoaded.Invoke(spaces);
        return spaces;
    }

    public async Task<(bool Success, string Message)> CreateSpaceAsync(
        string name, int capacity, string? description, int assetBundleRoomId, int serverId, CancellationToken ct = default)
    {
        var response = await Api.CreateSpaceAsync(name, capacity, description, assetBundleRoomId, serverId, ct);
        // The log and OnApiLog get a text with the space's name, the caller a fixed one; after a
        // failure both carry the backend's message.
        LogMessage(response.IsSuccess,
            response.IsSuccess ? $"Space '{name}' created successfully" : $"Failed to create space: {response.Message}");
        return (response.IsSuccess, response.IsSuccess ? "Space created successfully" : response.Message);
    }

    public async Task<(bool Success, string Message)> DeleteSpaceAsync(int spaceId, CancellationToken ct = default)
    {
        // Ids of 0 and below end here without a request, and without LogMessage, so OnApiLog stays
        // silent and only the caller learns of it.
        if (spaceId <= 0) return (false, "Invalid space id.");
        var response = await Api.DeleteSpaceAsync(spaceId, ct);
        LogMessage(response.IsSuccess,
            response.IsSuccess ? $"Space '{spaceId}' deleted successfully." : $"Failed to delete space {spaceId}: {response.Message}");
        return (response.IsSuccess, response.Message);
    }

    /// <summary>The bundle of a space's room, for whoever wants it without a catalog. It is the one for Android on every device.</summary>
    public void DownloadSpaceAssetBundle(UserSpace? space, Action<Bundle?>? onComplete, Action<float>? onProgress = null)
    {
        // The pattern covers a null space, a space without a room, and a null or empty link in one
        // test; each of them falls through to the error path below.
        if (space?.assetBundleRoomId?.GetPlatformUrl() is { Length: > 0 } url)
        {
            EngineRunner.DownloadAssetBundle(url, (uint)space.id, onComplete, onProgress);
            return;
        }
        if (space?.assetBundleRoomId == null) Log.Error("[KovraApiManager] Space or AssetBundleRoom is null.");
        else LogFailure("No AssetBundle URL for space", space.name ?? "");
        // A caller waiting for the bundle gets its callback here too, with null, after either of
        // the two log entries.
        onComplete?.Invoke(null);
    }

    /// <summary>The rooms that a new space or meeting can have; none after a failure.</summary>
    public async Task<List<AssetBundleRoom>?> LoadAssetBundleRoomsAsync(CancellationToken ct = default) =>
        ListOf(await Api.GetAssetBundleRoomsAsync(ct), answer => answer.assetbundle_rooms, "asset bundle rooms");

    public async Task<List<Server>?> LoadServersAsync(CancellationToken ct = default) =>
        ListOf(await Api.GetServersAsync(ct), answer => answer.servers, "servers");

    /// <summary>
    /// These forms pass no cancellation token, so a load started here runs to its end. Where the
    /// list type is nullable, the callback gets null after a failure.
    /// </summary>
    public void LoadAllSpaces(Action<UserSpacesCatalog>? callback) => CallBack(LoadAllSpacesAsync(), callback);
    public void LoadSpaces(Action<List<UserSpace>>? callback) => CallBack(LoadSpacesAsync(), callback);
    public void LoadMySpaces(Action<List<UserSpace>?>? callback) => CallBack(LoadMySpacesAsync(), callback);
    public void LoadTeamMemberSpaces(Action<List<UserSpace>?>? callback) => CallBack(LoadTeamMemberSpacesAsync(), callback);
    public void LoadAssetBundleRooms(Action<List<AssetBundleRoom>?>? callback) => CallBack(LoadAssetBundleRoomsAsync(), callback);
    public void LoadServers(Action<List<Server>?>? callback) => CallBack(LoadServersAsync(), callback);
    /// <summary>
    /// The tuple result selects the CallBack overload that spreads it over the callback's two
    /// arguments.
    /// </summary>
    public void DeleteSpace(int spaceId, Action<bool, string>? callback) => CallBack(DeleteSpaceAsync(spaceId), callback);

    public void CreateSpace(
        string name, int capacity, string? description, int assetBundleRoomId, int serverId, Action<bool, string>? callback) =>
        CallBack(CreateSpaceAsync(name, capacity, description, assetBundleRoomId, serverId), callback);

    /// <summary>
    /// Changes the spaces in place and returns the same list, or a new empty one for null. Once
    /// isPublic is set, IsUiActive is true even for a locked space.
    /// </summary>
    public static List<UserSpace> MarkAsPublicSpaces(List<UserSpace>? spaces)
    {
        foreach (var space in spaces ??= []) space.active = space.isPublic = true;
        return spaces;
    }

    /// <summary>None in place of a list that cannot be had.</summary>
    private static async Task<(List<UserSpace>? Mine, List<UserSpace>? Team, List<UserSpace>? Everybodys)> LoadListsAsync(
        CancellationToken ct)
    {
        // All three requests are started before the first await; awaiting each call in turn would
        // add up their waiting times.
        var (mine, team, everybodys) = (Api.GetMySpacesAsync(ct), Api.GetTeamMemberSpacesAsync(ct), Api.GetPublicSpacesAsync(ct));
        return (
            ListOf(await mine, answer => answer.spaces, "my spaces"),
            ListOf(await team, answer => answer.Spaces, "team spaces"),
            ListOf(await everybodys, answer => answer.Spaces, "public spaces"));
    }

    /// <summary>One list after the other, each space once.</summary>
    private static List<UserSpace> Merge(List<UserSpace> first, List<UserSpace> second, List<UserSpace> except)
    {
        // The set starts with the excluded ids, and Add returns false for an id it already holds,
        // so one test drops both excluded and repeated spaces. The first occurrence wins: a space
        // in both the team and the public list stays as the team's object, without the public
        // mark.
        var seen = except.Select(space => space.id).ToHashSet();
        return [.. first.Concat(second).Where(space => seen.Add(space.id))];
    }
}

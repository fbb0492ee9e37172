/*
 * Turns each call into one request through the shared ApiClient and hands back its ApiResponse as
 * it comes, without judging the answer. Values travel as name and value pairs, as a JSON body, or
 * in the address. Nothing is remembered between calls, so KovraApiManager has to check the session
 * before a call and once more after the wait. Signing in, signing up and the list of downloads go
 * out with requiresAuth false, everything else with true. The small helpers at the end decide what
 * becomes of blank values.
 */
using System.Text.Json;
using Kovra.API.Models;

namespace Kovra.API;

/// <summary>
/// Every endpoint of the account backend, one method each. Screens use <see cref="KovraApiManager"/>, which also keeps
/// what an answer means for the signed-in user.
/// </summary>
public sealed class KovraApi(ApiClient client)
{
    /// <summary>
    /// Every address below starts with this, so a change to ApiConfig.V1 moves all endpoints at
    /// once.
    /// </summary>
    private const string V1 = ApiConfig.V1;

    /// <summary>
    /// Made once, when the type is first used, around ApiClient.Instance. The constructor takes any
    /// other client.
    /// </summary>
    public static KovraApi Instance { get; } = new(ApiClient.Instance);

    // ---- accounts ----

    public Task<ApiResponse<LoginResponse>> LoginAsync(string mobileNumber, string password, CancellationToken ct) =>
        client.PostAsync<LoginResponse>($"{V1}/login",
            [new("mobileNumber", mobileNumber), new("password", password)], requiresAuth: false, ct);

    /// <summary>
    /// Differs from the phone login in both route and field name, so the caller must know which
    /// kind of identifier it holds; KovraApiManager.LoginAsync asks AuthValidator for that.
    /// </summary>
    public Task<ApiResponse<LoginResponse>> EmailLoginAsync(string email, string password, CancellationToken ct) =>
        client.PostAsync<LoginResponse>($"{V1}/emailLogin", [new("email", email), new("password", password)], requiresAuth: false, ct);

    /// <summary>
    /// A blank username is replaced by the mobile number, which is what happens when
    /// KovraApiManager passes null. First and last name are sent even when null, then as "", while
    /// a blank job title leaves its field out altogether.
    /// </summary>
    public Task<ApiResponse<RegisterResponse>> RegisterAsync(
        string mobileNumber, string password, string? firstName, string? lastName, string? jobTitle, string? username,
        CancellationToken ct) =>
        client.PostAsync<RegisterResponse>($"{V1}/signup",
        [
            new("mobileNumber", mobileNumber), new("password", password), new("username", IsBlank(username) ? mobileNumber : username!),
            new("firstName", firstName ?? ""), new("lastName", lastName ?? ""), .. Optional("jobTitle", jobTitle),
        ], requiresAuth: false, ct);

    /// <summary>
    /// Here the e-mail address stands in for a blank username, and the mobile number may be
    /// missing: when blank, its field is not sent.
    /// </summary>
    public Task<ApiResponse<RegisterResponse>> EmailRegisterAsync(
        string email, string password, string? firstName, string? lastName, string? jobTitle, string? username, string? mobileNumber,
        CancellationToken ct) =>
        client.PostAsync<RegisterResponse>($"{V1}/emailSignup",
        [
            new("email", email), new("password", password), new("username", IsBlank(username) ? email : username!),
            new("firstName", firstName ?? ""), new("lastName", lastName ?? ""),
            .. Optional("jobTitle", jobTitle), .. Optional("mobileNumber", mobileNumber),
        ], requiresAuth: false, ct);

    public Task<ApiResponse<JsonElement>> SendSmsVerificationAsync(CancellationToken ct) =>
        client.GetAsync<JsonElement>($"{V1}/sendSmsVerification", requiresAuth: true, ct);

    public Task<ApiResponse<JsonElement>> SendEmailVerificationAsync(CancellationToken ct) =>
        client.GetAsync<JsonElement>($"{V1}/sendEmailVerification", requiresAuth: true, ct);

    /// <summary>
    /// The code stays text all the way, so that one like "0042" keeps its leading zeros.
    /// </summary>
    public Task<ApiResponse<JsonElement>> SubmitSmsVerificationAsync(string code, CancellationToken ct) =>
        client.PostAsync<JsonElement>($"{V1}/submitSmsVerification", [new("verificationSmsCode", code)], requiresAuth: true, ct);

    public Task<ApiResponse<JsonElement>> SubmitEmailVerificationAsync(string code, CancellationToken ct) =>
        client.PostAsync<JsonElement>($"{V1}/submitEmailVerification", [new("verificationEmailCode", code)], requiresAuth: true, ct);

    public Task<ApiResponse<GetInfoResponse>> GetUserInfoAsync(CancellationToken ct) =>
        client.GetAsync<GetInfoResponse>($"{V1}/getInfo", requiresAuth: true, ct);

    /// <summary>
    /// The token to be judged is a field of its own, besides the sign-in that requiresAuth asks
    /// for. A successful response only means that the question was answered; the verdict is in its
    /// valid field.
    /// </summary>
    public Task<ApiResponse<ValidateTokenResponse>> ValidateTokenAsync(string token, CancellationToken ct) =>
        client.PostAsync<ValidateTokenResponse>($"{V1}/validateToken", [new("token", token)], requiresAuth: true, ct);

    // ---- meetings ----

    public Task<ApiResponse<MeetingResponse>> GetMeetingsAsync(CancellationToken ct) =>
        client.GetAsync<MeetingResponse>($"{V1}/getUserMeetings", requiresAuth: true, ct);

    /// <summary>Of the days from one date to another, or of all days when one of them is missing.</summary>
    public Task<ApiResponse<List<MeetingOrSpaceListItem>>> GetMeetingsAndSpacesAsync(
        string? startDate, string? endDate, CancellationToken ct)
    {
        // One date alone is dropped, not sent as an open range. With "2026-05-01" and "2026-05-07"
        // this gives "?startDate=2026-05-01&endDate=2026-05-07". The second date is joined by hand
        // because Query begins with "?", which an address may have only once.
        var query = IsBlank(startDate) || IsBlank(endDate)
            ? ""
            : $"{Query("startDate", startDate)}&endDate={Uri.EscapeDataString(endDate!)}";
        return client.GetAsync<List<MeetingOrSpaceListItem>>($"{V1}/getMeetingsAndSpaces{query}", requiresAuth: true, ct);
    }

    /// <summary>
    /// The code is part of the path, so an empty one would name no meeting;
    /// KovraApiManager.FindMeetingAsync returns before it gets here.
    /// </summary>
    public Task<ApiResponse<MeetingByCodeResponse>> GetMeetingByCodeAsync(string meetingCode, CancellationToken ct) =>
        client.GetAsync<MeetingByCodeResponse>($"{V1}/getMeetingByCode/{meetingCode}", requiresAuth: true, ct);

    public Task<ApiResponse<CreateMeetingResponse>> CreateMeetingAsync(CreateMeetingRequest request, CancellationToken ct) =>
        client.PostJsonAsync<CreateMeetingResponse>($"{V1}/addMeeting", request, requiresAuth: true, ct);

    public Task<ApiResponse<EditMeetingResponse>> EditMeetingAsync(EditMeetingRequest request, CancellationToken ct) =>
        client.PostJsonAsync<EditMeetingResponse>($"{V1}/editMeeting", request, requiresAuth: true, ct);

    public Task<ApiResponse<JsonElement>> DeleteMeetingAsync(int meetingId, CancellationToken ct) =>
        client.DeleteAsync<JsonElement>($"{V1}/deleteMeeting/{meetingId}", requiresAuth: true, ct);

    // ---- spaces, their rooms and servers ----

    public Task<ApiResponse<MySpacesResponse>> GetMySpacesAsync(CancellationToken ct) =>
        client.GetAsync<MySpacesResponse>($"{V1}/getSpace", requiresAuth: true, ct);

    public Task<ApiResponse<TeamMemberSpacesResponse>> GetTeamMemberSpacesAsync(CancellationToken ct) =>
        client.GetAsync<TeamMemberSpacesResponse>($"{V1}/getTeamMembersSpaces", requiresAuth: true, ct);

    /// <summary>
    /// Asks the same address as GetTeamMemberSpacesAsync and differs only in the type the answer is
    /// read into. A changed route has to be changed in both.
    /// </summary>
    public Task<ApiResponse<SpaceResponse>> GetSpacesAsync(CancellationToken ct) =>
        client.GetAsync<SpaceResponse>($"{V1}/getTeamMembersSpaces", requiresAuth: true, ct);

    public Task<ApiResponse<PublicSpacesResponse>> GetPublicSpacesAsync(CancellationToken ct) =>
        client.GetAsync<PublicSpacesResponse>($"{V1}/getPublicSpaces", requiresAuth: true, ct);

    public Task<ApiResponse<CreateSpaceResponse>> CreateSpaceAsync(
        string name, int capacity, string? description, int assetBundleRoomId, int serverId, CancellationToken ct)
    {
        // Set by name, since capacity, room and server are all int and the compiler would not
        // notice two of them swapped.
        var request = new CreateSpaceRequest
        {
            name = name,
            description = description,
            capacity = capacity,
            assetBundleRoomId = assetBundleRoomId,
            serverId = serverId,
        };
        return client.PostJsonAsync<CreateSpaceResponse>($"{V1}/addSpace", request, requiresAuth: true, ct);
    }

    public Task<ApiResponse<JsonElement>> DeleteSpaceAsync(int spaceId, CancellationToken ct) =>
        client.DeleteAsync<JsonElement>($"{V1}/deleteSpace/{spaceId}", requiresAuth: true, ct);

    public Task<ApiResponse<AssetBundleRoomListResponse>> GetAssetBundleRoomsAsync(CancellationToken ct) =>
        client.GetAsync<AssetBundleRoomListResponse>($"{V1}/getAssetBundleRooms", requiresAuth: true, ct);

    public Task<ApiResponse<ServerListResponse>> GetServersAsync(CancellationToken ct) =>
        client.GetAsync<ServerListResponse>($"{V1}/getServers", requiresAuth: true, ct);

    public Task<ApiResponse<ServerListResponse>> GetServersStatusAsync(CancellationToken ct) =>
        client.GetAsync<ServerListResponse>($"{V1}/getServersStatus", requiresAuth: true, ct);

    public Task<ApiResponse<ServerDateTimeResponse>> GetServerDateTimeAsync(CancellationToken ct) =>
        client.GetAsync<ServerDateTimeResponse>($"{V1}/getServerDatetime", requiresAuth: true, ct);

    // ---- avatars, files, the program itself ----

    public Task<ApiResponse<List<AvatarUrlEntry>>> GetAvatarUrlsAsync(string? gender, CancellationToken ct) =>
        client.GetAsync<List<AvatarUrlEntry>>($"{V1}/getAvatarUrls{Query("gender", gender)}", requiresAuth: true, ct);

    public Task<ApiResponse<AvatarUrlEntry>> GetAvatarUrlAsync(int avatarId, CancellationToken ct) =>
        client.GetAsync<AvatarUrlEntry>($"{V1}/getAvatarUrl/{avatarId}", requiresAuth: true, ct);

    /// <summary>
    /// The answer may come without a customer; KovraApiManager then loads the user info to learn
    /// the new state.
    /// </summary>
    public Task<ApiResponse<SetSelectedAvatarResponse>> SetSelectedAvatarAsync(int avatarId, CancellationToken ct) =>
        client.PostJsonAsync<SetSelectedAvatarResponse>($"{V1}/setSelectedAvatar",
            new SetSelectedAvatarRequest(avatarId), requiresAuth: true, ct);

    /// <summary>
    /// A blank type adds no query, which asks for files of all types.
    /// </summary>
    public Task<ApiResponse<FileListResponse>> GetUserFilesAsync(string? type, CancellationToken ct) =>
        client.GetAsync<FileListResponse>($"{V1}/userFiles{Query("type", type)}", requiresAuth: true, ct);

    public Task<ApiResponse<LatestDownloadsResponse>> GetLatestDownloadsAsync(CancellationToken ct) =>
        client.GetAsync<LatestDownloadsResponse>($"{V1}/getLatestDownloads", requiresAuth: false, ct);

    public Task<ApiResponse<SendCrashReportResponse>> SendCrashReportAsync(SendCrashReportRequest request, CancellationToken ct) =>
        client.PostJsonAsync<SendCrashReportResponse>($"{V1}/sendCrashReport", request, requiresAuth: true, ct);

    /// <summary>
    /// Text of spaces only counts as missing too.
    /// </summary>
    private static bool IsBlank(string? text) => string.IsNullOrWhiteSpace(text);

    /// <summary>
    /// Brings its own "?", so it can only be the first parameter of an address. Only the value is
    /// escaped: "type" with "a b" gives "?type=a%20b", and a blank value gives "", which leaves the
    /// address as it was.
    /// </summary>
    private static string Query(string name, string? value) => IsBlank(value) ? "" : $"?{name}={Uri.EscapeDataString(value!)}";

    /// <summary>
    /// Made to be spread into a field list: a blank value yields an empty array, so the field is
    /// absent instead of sent empty.
    /// </summary>
    private static KeyValuePair<string, string>[] Optional(string name, string? value) => IsBlank(value) ? [] : [new(name, value!)];
}

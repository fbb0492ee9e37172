/*
 * Checks how ApiClient and KovraApi turn answers of the backend into an ApiResponse, and what they
 * send. Most tests about reading go through Ask, which scripts one body and status for a single
 * path and fetches it as the wanted type. Those about tokens, forms and dropped connections call
 * KovraApi or set tokens directly, then look at the requests that the backend received. Expected
 * failures have to be announced with World.ExpectError before the call that logs them.
 */
using System.Text.Json;
using Kovra.API;
using Kovra.API.Models;

namespace Kovra.Tests.Api;

public sealed class ApiClientTest : SignedInClient
{
    /// <summary>
    /// Cannot be cancelled; the test of cancelling brings a source of its own.
    /// </summary>
    private static readonly CancellationToken Never = CancellationToken.None;

    /// <summary>
    /// Status 401 and 403 give Authentication, 5xx Server and the other 4xx here Validation. Field
    /// errors follow the message: "email" with taken, a blank and bad becomes "email: taken; bad",
    /// and " | " parts it from the next field. Errors within "data" go before those outside. HTML,
    /// blank text and broken letters are not shown but become "Unknown error".
    /// </summary>
    [Theory]
    [InlineData(400, """{"message":"M","errors":{"email":["taken"," ","bad"],"name":"required"}}""",
        ApiErrorType.Validation, "M: email: taken; bad | name: required")]
    [InlineData(422, """{"data":{"errors":{"code":["wrong"]}},"errors":{"other":"x"}}""", ApiErrorType.Validation, "code: wrong")]
    [InlineData(404, """{"message":null,"detail":" Gone. "}""", ApiErrorType.Validation, "Gone.")]
    [InlineData(400, """{"message":"half \ud800 a letter"}""", ApiErrorType.Validation, "Unknown error")]
    [InlineData(401, "", ApiErrorType.Authentication, "Unknown error")]
    [InlineData(403, "{}", ApiErrorType.Authentication, "Unknown error")]
    [InlineData(502, "<!doctype html><html>Bad gateway</html>", ApiErrorType.Server, "Unknown error")]
    [InlineData(502, " <HTML>Bad gateway</HTML>", ApiErrorType.Server, "Unknown error")]
    [InlineData(500, "\"Out of order\"", ApiErrorType.Server, "Out of order")]
    [InlineData(500, "Out of order\n", ApiErrorType.Server, "Out of order")]
    [InlineData(500, "\" \"", ApiErrorType.Server, "Unknown error")]
    public void A_refusal_becomes_one_sentence_in_the_words_of_the_backend(int status, string body, ApiErrorType type, string message)
    {
        // The expected sentences are the same with "fa" loaded, so neither the backend's words nor
        // "Unknown error" are translated here.
        LocalizationManager.Load("fa");
        World.ExpectError($"[API Error] Type: {type}, Status: {status}, Message: {message}");
        var response = Ask<JsonElement>(body, status);
        Assert.Equal((false, type, status, message), (response.IsSuccess, response.ErrorType, response.StatusCode, response.Message));
    }

    /// <summary>
    /// The list may stand alone, in "data" or under a name within it. The name has to suit the
    /// type: for FileData, "files" is taken although "meetings" comes first, and a null "files"
    /// gives way to "downloads". Names match in any case, and an id may be a text.
    /// </summary>
    [Theory]
    [InlineData("""[{"id":1}]""")]
    [InlineData("""{"data":[{"id":1}]}""")]
    [InlineData("""{"data":{"avatars":[{"id":1}],"pagination":{}}}""")]
    [InlineData("""{"data":{"meetings":[{"id":2}],"files":[{"id":1}]}}""")]
    [InlineData("""{"data":{"files":null,"downloads":[{"ID":"1","unknown":{}}]}}""")]
    public void A_list_is_found_in_every_envelope(string body) => Assert.Equal(1, Assert.Single(Ask<List<FileData>>(body).Data!).id);

    /// <summary>
    /// The fields of the record may stand at the top or within "data". A "data" that is null or a
    /// text does not hide the fields beside it.
    /// </summary>
    [Theory]
    [InlineData("""{"files":[{"id":1}],"pagination":{"count":9}}""")]
    [InlineData("""{"data":{"files":[{"id":1}],"meetings":[],"pagination":{"count":9}}}""")]
    [InlineData("""{"data":null,"files":[{"id":1}],"pagination":{"count":9}}""")]
    [InlineData("""{"data":"text","files":[{"id":1}],"pagination":{"count":9}}""")]
    public void A_record_is_found_in_every_envelope(string body)
    {
        var answer = Ask<FileListResponse>(body).Data!;
        Assert.Equal((1, 9), (answer.files![0].id, answer.pagination!.count));
    }

    [Fact]
    public void Room_templates_are_read_with_their_pagination_or_alone()
    {
        // One body serves both types: the record keeps the pagination, the list drops it.
        const string body = """{"data":{"assetBundleRooms":[{"metaQuest":"q","private":true}],"pagination":{"count":1}}}""";
        Assert.Equal(1, Ask<AssetBundleRoomListResponse>(body).Data!.pagination!.count);
        Assert.True(Ask<List<AssetBundleRoom>>(body).Data is [{ metaquest: "q", Private: true }]);
    }

    [Fact]
    public void A_date_stays_the_text_that_it_was_and_a_port_may_be_a_number()
    {
        // Read as a date, the text could lose its offset of +03:30. The number 7777 becomes text
        // because the port is kept as one.
        var meeting = Ask<Meeting>("""{"dateTime":"2024-05-01T10:20:30+03:30","port":7777,"spaceId":null}""").Data!;
        Assert.Equal(("2024-05-01T10:20:30+03:30", "7777", null), (meeting.date_time, meeting.port, meeting.space));
    }

    /// <summary>
    /// Only a whole number counts, also as a text with blanks around it; everything else here gives
    /// 0 and does not make the answer fail.
    /// </summary>
    [Theory]
    [InlineData("null", 0)]
    [InlineData("\" 7 \"", 7)]
    [InlineData("\"none\"", 0)]
    [InlineData("3.5", 0)]
    [InlineData("""{"id":4}""", 0)]
    public void The_chosen_avatar_is_read_from_whatever_stands_there(string json, int avatar)
    {
        // The job title comes after the avatar, so it is found only if the reader has passed the
        // whole value before it, even an object.
        var customer = Ask<Customer>($$"""{"selectedAvatar":{{json}},"jobTitle":"Pilot"}""").Data!;
        Assert.Equal((avatar, "Pilot"), (customer.selected_avatar, customer.semat));
    }

    /// <summary>
    /// The status stays 200 although the response is a failure, so a caller has to go by IsSuccess
    /// and not by the status.
    /// </summary>
    [Theory]
    [InlineData("""{"assetBundle":null}""")]
    [InlineData("<html>Sign in to this network</html>")]
    [InlineData("[]")]
    public void An_answer_that_cannot_be_read_is_a_failure(string body)
    {
        World.ExpectError("[API Parse Error]");
        var response = Ask<Meeting>(body);
        Assert.Equal((false, "Failed to parse response", 200), (response.IsSuccess, response.Message, response.StatusCode));
    }

    /// <summary>
    /// A success may thus have no data, and callers have to expect null there.
    /// </summary>
    [Fact]
    public void An_empty_answer_is_a_success_without_data() =>
        Assert.True(Ask<Meeting>("", 204) is { IsSuccess: true, Data: null, RawContent: null, Message: "Empty response" });

    [Fact]
    public void A_dropped_and_a_cancelled_request_both_read_as_no_internet()
    {
        World.ExpectError("[API Error] Type: Network, Status: 0, Message: NoInternet");
        // This handler ends without writing an answer, which the client meets as a network
        // failure. The held getInfo keeps the second request open until it is cancelled.
        Backend.On("getServers", _ => Task.CompletedTask).Hold("getInfo");
        Assert.True(Await(KovraApi.Instance.GetServersAsync(Never)) is { Message: "NoInternet", ErrorType: ApiErrorType.Network });

        using var leaving = new CancellationTokenSource();
        var request = KovraApi.Instance.GetUserInfoAsync(leaving.Token);
        // Cancelling has to meet a request that is already with the backend, not one still to be
        // sent.
        World.Until(() => Backend.Endpoints.Contains("getInfo"));
        leaving.Cancel();
        Assert.True(Await(request) is { Message: "NoInternet", ErrorType: ApiErrorType.Network, StatusCode: 0 });
    }

    [Fact]
    public void Without_a_token_only_what_is_open_to_all_is_sent()
    {
        Backend.Say("getLatestDownloads", "{}");
        ClientSessionManager.UpdateUserToken("");
        // Status 0 shows that the client refused by itself; the single request found below is the
        // one for the downloads.
        Assert.True(Await(KovraApi.Instance.GetServersAsync(Never)) is { ErrorType: ApiErrorType.Authentication, StatusCode: 0 });
        Assert.True(Await(KovraApi.Instance.GetLatestDownloadsAsync(Never)).IsSuccess);
        Assert.DoesNotContain("Authorization", Assert.Single(Backend.Requests).Headers.Keys);
    }

    [Fact]
    public void A_token_counts_from_the_next_request_on()
    {
        // Replaces the token but keeps the user, whose name is still there afterwards. No new
        // client is needed, since the token is looked up for each request.
        ApiClient.SetAuthToken("renewed");
        Assert.Equal("Mina", ClientSessionManager.GetFullName());
        Ask<JsonElement>("{}");
        ApiClient.ClearAuthToken();
        ApiClient.SetAuthToken("another");
        Ask<JsonElement>("{}");
        Assert.Equal(["Token renewed", "Token another"], Backend.Requests.Select(request => request.Headers["Authorization"]));
    }

    [Fact]
    public void A_request_for_a_guest_carries_that_token_and_leaves_the_stored_user_alone()
    {
        Backend.Say("getInfo", """{"user":{"firstName":"Jonas"}}""");
        // A client made with a token uses that one instead of the session's, and what it reads
        // about the guest reaches neither the session nor the log.
        Assert.True(Await(new KovraApi(new ApiClient("of-a-guest")).GetUserInfoAsync(Never)).IsSuccess);
        Assert.Equal("Token of-a-guest", Backend.Requests[0].Headers["Authorization"]);
        Assert.Equal(Token, ClientSessionManager.GetUserToken());
        Assert.DoesNotContain("Jonas", Heard.Text);
    }

    [Fact]
    public void A_token_stands_in_no_log_also_when_the_backend_repeats_it_or_it_cannot_be_sent()
    {
        World.ExpectError("[API Error]");
        // The token is cut out of the logged body, while the rest of it stays readable.
        Ask<JsonElement>($$"""{"valid":true,"token":"{{Token}}"}""");
        Assert.Equal("(token) has expired", Ask<JsonElement>($$"""{"detail":"{{Token}} has expired"}""", 401).Message);
        // A line break cannot stand in a header, so this request fails before it is sent, and that
        // failure must not quote the token either.
        Assert.False(Await(new KovraApi(new ApiClient($"{Token}\n")).GetUserInfoAsync(Never)).IsSuccess);
        // Shows that the body was logged at all; otherwise the next check would pass on an empty
        // log.
        Assert.Contains("\"valid\":true", Heard.Text);
        Assert.DoesNotContain(Token, Heard.Text);
    }

    [Fact]
    public void Forms_and_queries_hold_what_is_given_and_leave_out_what_is_blank()
    {
        Backend.Say("signup", "").Say("getMeetingsAndSpaces", "").Say("setSelectedAvatar", "");
        // The username repeats the number and an empty firstName is still sent. A form writes a
        // blank as +, a query below as %20.
        Await(KovraApi.Instance.RegisterAsync("0912", "a&b=c d", null, "Ö", " ", "", Never));
        // The dates go together: with a blank end, the start is left out as well.
        Await(KovraApi.Instance.GetMeetingsAndSpacesAsync("2026-01-01", " ", Never));
        Await(KovraApi.Instance.GetMeetingsAndSpacesAsync("a b", "c&d", Never));
        Await(KovraApi.Instance.SetSelectedAvatarAsync(7, Never));
        Assert.Equal(
        [
            "/api/v1/signup mobileNumber=0912&password=a%26b%3Dc+d&username=0912&firstName=&lastName=%C3%96",
            "/api/v1/getMeetingsAndSpaces ",
            "/api/v1/getMeetingsAndSpaces?startDate=a%20b&endDate=c%26d ",
            """/api/v1/setSelectedAvatar {"avatarId":7}""",
        ], Backend.Requests.Select(request => $"{request.Path} {request.Text}"));
    }

    /// <summary>
    /// Scripts the answer anew at each call, so one test can ask several times with different
    /// bodies. It needs a token, since the request requires one, and gives back the whole response
    /// so that failures can be examined too.
    /// </summary>
    private ApiResponse<T> Ask<T>(string body, int status = 200)
    {
        Backend.Say("thing", body, status);
        return Await(ApiClient.Instance.GetAsync<T>("/api/v1/thing", requiresAuth: true, Never));
    }
}

using Kovra.Engine;

namespace Kovra.API;

/// <summary>Where the account backend and the room lookup are. Their addresses are launch settings.</summary>
public static class ApiConfig
{
    public const string V1 = "/api/v1";

    public static readonly TimeSpan REQUEST_TIMEOUT = TimeSpan.FromSeconds(30);

    /// <summary>Without a slash at its end; every path of the backend begins with one.</summary>
    public static string BASE_URL => World.Current.Settings.Backend.TrimEnd('/');

    /// <summary>A room's name follows it.</summary>
    public static string GET_ADDRESABLE_PATH => World.Current.Settings.RoomLookup;
}

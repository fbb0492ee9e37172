using System.Text.Json.Serialization;
using Kovra.Engine;

namespace Kovra.API.Models;

/// <summary>Who is signed in on this device. Kept whole between runs, and never sent.</summary>
public sealed class User
{
    public int id;
    [Secret] public string? token;
    public string? first_name;
    public string? last_name;
    public string? email;
    public List<string>? roles;
    public Customer? customer;

    public string FullName => $"{first_name} {last_name}".Trim();

    /// <summary>For the log, so without the token.</summary>
    public override string ToString() => $"{id}, {first_name}, {last_name}, {email}";
}

/// <summary>A user's profile.</summary>
public sealed class Customer
{
    public int id;
    public string? semat;
    public int user;
    public int user_id;
    public string? username;
    public string? mobile_number;
    public string? profile_img;
    public string? profile_glb;
    public bool is_sms_verified;
    public bool is_email_verified;

    /// <summary>The avatar's number in the catalogue; 0 for none.</summary>
    [JsonConverter(typeof(NullToDefaultIntJsonConverter))] public int selected_avatar;

    public bool HasSelectedAvatar => selected_avatar > 0;
}

/// <summary>Somebody's name and roles, as answers about accounts give them.</summary>
public sealed class UserData
{
    public int id;
    public string? first_name;
    public string? last_name;
    public string? email;
    public List<string>? roles;
}

public sealed class InvitedUser
{
    public int id;
    public string? username;
    public string? email;
    public Customer? customer;
}

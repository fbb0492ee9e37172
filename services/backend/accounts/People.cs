using System.Text.Json;
using Microsoft.Data.Sqlite;

namespace Kovra.Backend;

/// <summary>
/// Everybody who has an account, or has signed up for one. Several may name the same phone number: whose it is shows only when its code
/// is entered, and the password tells them apart.
/// </summary>
public sealed class People(Database database)
{
    public Person? Find(int id) => One($"SELECT * FROM people WHERE id = {id}");

    /// <param name="identifier">A phone number or an e-mail address.</param>
    /// <param name="passwordHash">From <see cref="Hash"/>.</param>
    public Person? Find(string identifier, string passwordHash) => One(
        $"SELECT * FROM people WHERE (mobile_number = {identifier} OR email = {identifier}) AND password = {passwordHash}");

    /// <summary>
    /// All who name the same identifier share a salt. So one hash is enough for them, and nobody learns from its time whether there is
    /// anybody.
    /// </summary>
    public Task<string> Hash(string identifier, string password) => Passwords.Hash(password, like: database.Read(
        $"SELECT password FROM people WHERE mobile_number = {identifier} OR email = {identifier} ORDER BY id LIMIT 1",
        row => row.Text("password")).FirstOrDefault());

    public int Add(Person person, string passwordHash) => database.Add($"""
        INSERT INTO people (id, first_name, last_name, username, mobile_number, email, job_title, team, roles, password, is_sms_verified,
            is_email_verified, avatar)
        VALUES (nullif({person.Id}, 0), {person.FirstName}, {person.LastName}, {person.Username}, {person.MobileNumber}, {person.Email},
            {person.JobTitle}, {person.Team}, {JsonSerializer.Serialize(person.Roles)}, {passwordHash},
            {person.IsSmsVerified}, {person.IsEmailVerified}, {person.Avatar})
        """);

    public void ChooseAvatar(Person person, int avatar) => database.Write($"UPDATE people SET avatar = {avatar} WHERE id = {person.Id}");

    public void SendSmsCode(Person person, string code) => database.Write($"UPDATE people SET sms_code = {code} WHERE id = {person.Id}");
    public void SendEmailCode(Person person, string code) =>
        database.Write($"UPDATE people SET email_code = {code} WHERE id = {person.Id}");

    /// <summary>A code counts once, and only after it was sent.</summary>
    public bool TakeSmsCode(Person person, string code) =>
        database.Write($"UPDATE people SET sms_code = NULL, is_sms_verified = 1 WHERE id = {person.Id} AND sms_code = {code}") > 0;

    public bool TakeEmailCode(Person person, string code) =>
        database.Write($"UPDATE people SET email_code = NULL, is_email_verified = 1 WHERE id = {person.Id} AND email_code = {code}") > 0;

    private Person? One(FormattableString statement) => database.Read(statement, Take).FirstOrDefault();

    public static Person Take(SqliteDataReader row) => new()
    {
        Id = row.Number("id"),
        FirstName = row.Text("first_name"),
        LastName = row.Text("last_name"),
        Username = row.Text("username"),
        MobileNumber = row.TextOrNone("mobile_number"),
        Email = row.TextOrNone("email"),
        JobTitle = row.Text("job_title"),
        Team = row.Text("team"),
        Roles = JsonSerializer.Deserialize<string[]>(row.Text("roles"))!,
        IsSmsVerified = row.Truth("is_sms_verified"),
        IsEmailVerified = row.Truth("is_email_verified"),
        Avatar = row.Number("avatar"),
    };
}

using System.Text.Json;
using Microsoft.Data.Sqlite;

namespace Kovra.Backend;

/// <summary>Everybody who has an account.</summary>
public sealed class People(Database database)
{
    public Person? Find(int id) => One($"SELECT * FROM people WHERE id = {id}");
    public Person? FindByMobileNumber(string number) => One($"SELECT * FROM people WHERE mobile_number = {number}");
    public Person? FindByEmail(string email) => One($"SELECT * FROM people WHERE email = {email}");

    public int Add(Person person, string passwordHash) => database.Add($"""
        INSERT INTO people (id, first_name, last_name, username, mobile_number, email, job_title, team, roles, password, is_sms_verified,
            is_email_verified, avatar)
        VALUES (nullif({person.Id}, 0), {person.FirstName}, {person.LastName}, {person.Username}, {person.MobileNumber}, {person.Email},
            {person.JobTitle}, {person.Team}, {JsonSerializer.Serialize(person.Roles)}, {passwordHash},
            {person.IsSmsVerified}, {person.IsEmailVerified}, {person.Avatar})
        """);

    public async Task<bool> HasPassword(Person? person, string password)
    {
        if (person != null) return await Passwords.Fits(password,
            database.Read($"SELECT password FROM people WHERE id = {person.Id}", row => row.Text("password"))[0]);
        // An unknown account takes as long as a known one, so that nobody learns who has one.
        await Passwords.Hash(password);
        return false;
    }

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

namespace Kovra.Backend;

/// <summary>
/// What this service remembers. What nobody can change through it (templates, servers, avatars, sample files,
/// downloads) stands in the demo data alone and is known here by its number.
/// </summary>
public static class Schema
{
    /// <summary>A changed schema takes the next number, and with it a new file: old demo data is not worth converting.</summary>
    public const string DemoFile = "backend-3.sqlite";

    /// <summary>A file of its own, so that no demo account of an earlier day waits behind an open door.</summary>
    public const string FileWithoutDemo = "people-3.sqlite";

    public static readonly FormattableString Statements = $"""
        CREATE TABLE people (
            id INTEGER PRIMARY KEY,
            first_name TEXT NOT NULL,
            last_name TEXT NOT NULL,
            username TEXT NOT NULL,
            mobile_number TEXT,
            email TEXT COLLATE NOCASE,
            job_title TEXT NOT NULL,
            team TEXT NOT NULL,
            roles TEXT NOT NULL, -- a JSON array
            password TEXT NOT NULL, -- hashed
            sms_code TEXT, -- sent, not yet given back
            email_code TEXT,
            is_sms_verified INTEGER NOT NULL,
            is_email_verified INTEGER NOT NULL,
            avatar INTEGER NOT NULL -- 0: not chosen yet
        );
        CREATE TABLE sign_ins (
            token TEXT PRIMARY KEY, -- hashed
            person INTEGER NOT NULL REFERENCES people
        );
        CREATE TABLE spaces (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            owner INTEGER REFERENCES people, -- nobody once it is deleted: the meetings planned there still need it
            name TEXT NOT NULL,
            description TEXT NOT NULL,
            capacity INTEGER NOT NULL,
            template INTEGER NOT NULL, -- 0: not furnished yet
            server INTEGER NOT NULL,
            is_public INTEGER NOT NULL,
            is_locked INTEGER NOT NULL
        );
        CREATE TABLE meetings (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            creator INTEGER NOT NULL REFERENCES people,
            name TEXT NOT NULL,
            description TEXT NOT NULL,
            starts_at TEXT NOT NULL, -- 2026-06-28T14:30:00Z
            code TEXT NOT NULL UNIQUE,
            space INTEGER REFERENCES spaces, -- either a space or a template
            template INTEGER,
            server INTEGER NOT NULL,
            is_locked INTEGER NOT NULL
        );
        CREATE TABLE invitations (
            meeting INTEGER NOT NULL REFERENCES meetings ON DELETE CASCADE,
            person INTEGER NOT NULL REFERENCES people,
            PRIMARY KEY (meeting, person)
        );
        CREATE TABLE arrivals (
            meeting INTEGER NOT NULL REFERENCES meetings ON DELETE CASCADE,
            person INTEGER NOT NULL REFERENCES people,
            PRIMARY KEY (meeting, person)
        );
        CREATE TABLE files (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            owner INTEGER REFERENCES people, -- none: everybody's
            name TEXT NOT NULL,
            mime_type TEXT NOT NULL,
            stored_as TEXT NOT NULL UNIQUE,
            created_at TEXT NOT NULL
        );
        PRAGMA user_version = 1;
        """;
}

using Microsoft.Data.Sqlite;

namespace Kovra.Backend;

/// <summary>
/// The SQLite file. A statement is written as <c>$"... WHERE id = {id}"</c>, and each value in it travels as a
/// parameter: text from outside never becomes part of a statement.
/// </summary>
public sealed class Database : IDisposable
{
    private readonly SqliteConnection _connection;
    private readonly Lock _turn = new();
    private bool _isTogether;

    /// <summary>Opens the file. When nothing stands in it yet, it gets its tables and what <paramref name="fill"/> writes.</summary>
    public Database(string file, Action<Database> fill)
    {
        _connection = new SqliteConnection(
            new SqliteConnectionStringBuilder { DataSource = file, Pooling = false, ForeignKeys = true }.ToString());
        _connection.Open();
        Together(() =>
        {
            var isNew = Read($"PRAGMA user_version", row => row.GetInt64(0))[0] == 0;
            if (!isNew) return;
            Write(Schema.Statements);
            fill(this);
        });
    }

    public List<T> Read<T>(FormattableString statement, Func<SqliteDataReader, T> take)
    {
        lock (_turn)
        {
            using var command = Command(statement);
            using var rows = command.ExecuteReader();
            var taken = new List<T>();
            while (rows.Read()) taken.Add(take(rows));
            return taken;
        }
    }

    /// <summary>Gives back how many rows it changed.</summary>
    public int Write(FormattableString statement)
    {
        lock (_turn)
        {
            using var command = Command(statement);
            return command.ExecuteNonQuery();
        }
    }

    /// <summary>Adds a row and gives back its number.</summary>
    public int Add(FormattableString statement)
    {
        lock (_turn)
        {
            Write(statement);
            return Read($"SELECT last_insert_rowid()", row => row.GetInt32(0))[0];
        }
    }

    /// <summary>A transaction: all of it happens or nothing, and nobody sees it half done.</summary>
    public void Together(Action work)
    {
        lock (_turn)
        {
            if (_isTogether)
            {
                work(); // Part of something bigger already.
                return;
            }
            using var transaction = _connection.BeginTransaction();
            _isTogether = true;
            try
            {
                work();
                transaction.Commit();
            }
            finally { _isTogether = false; }
        }
    }

    public void Dispose() => _connection.Dispose();

    private SqliteCommand Command(FormattableString statement)
    {
        var command = _connection.CreateCommand();
        var names = new object[statement.ArgumentCount];
        for (var i = 0; i < names.Length; i++)
        {
            names[i] = $"@p{i}";
            command.Parameters.AddWithValue($"@p{i}", statement.GetArgument(i) ?? DBNull.Value);
        }
        command.CommandText = string.Format(statement.Format, names);
        return command;
    }
}

public static class Rows
{
    public static string Text(this SqliteDataReader row, string column) => row.GetString(row.GetOrdinal(column));
    public static int Number(this SqliteDataReader row, string column) => row.GetInt32(row.GetOrdinal(column));
    /// <summary>A bool column.</summary>
    public static bool Truth(this SqliteDataReader row, string column) => row.GetBoolean(row.GetOrdinal(column));
    public static string? TextOrNone(this SqliteDataReader row, string column) =>
        row.IsDBNull(row.GetOrdinal(column)) ? null : row.Text(column);
    public static int? NumberOrNone(this SqliteDataReader row, string column) =>
        row.IsDBNull(row.GetOrdinal(column)) ? null : row.Number(column);
}

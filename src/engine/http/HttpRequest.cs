using System.Text;

namespace Kovra.Engine;

public sealed class HttpRequest(string method, string address)
{
    public string Method { get; } = method;
    public string Address { get; } = address;

    /// <summary>Given to the host of the address alone; after a redirect to another one they stay behind.</summary>
    public Dictionary<string, string> Headers { get; } = new(StringComparer.OrdinalIgnoreCase);

    public HttpBody? Body { get; init; }

    public ICertificateHandler? CertificateHandler { get; set; }

    /// <summary>Without one, the request shares the connections of the whole program. With one, no certificate handler is asked.</summary>
    public HttpConnectionPool? Pool { get; init; }

    /// <summary>For the whole transfer. Null for one that may take as long as it likes, while something leaves or arrives.</summary>
    public TimeSpan? TimeLimit { get; init; } = TimeSpan.FromSeconds(30);

    /// <summary>For a request without a time limit. A connection can die without a sign, and nobody shall wait for it for ever.</summary>
    internal TimeSpan LongestSilence { get; init; } = TimeSpan.FromMinutes(1);

    /// <summary>
    /// In bytes, wherever the answer goes: to memory, to a file or line by line. A longer one fails with a
    /// <see cref="DownloadTooLargeException"/> as soon as that is known.
    /// </summary>
    public long SizeLimit { get; init; } = 64 << 20;

    /// <summary>Writes a successful answer to this file instead of memory. The file appears when it is complete.</summary>
    public string? SaveTo { get; init; }

    /// <summary>Gets a successful answer line by line while it still arrives; the answer itself is then empty.</summary>
    public Action<string>? OnLine { get; init; }
}

/// <summary>What a request carries.</summary>
public sealed class HttpBody(string contentType, byte[] bytes)
{
    public string ContentType { get; } = contentType;
    public byte[] Bytes { get; } = bytes;

    public static HttpBody Json(string json) => new("application/json", Encoding.UTF8.GetBytes(json));

    /// <summary>Fields in the given order.</summary>
    public static HttpBody Form(IEnumerable<KeyValuePair<string, string>> fields)
    {
        var text = string.Join('&', fields.Select(field => $"{Escape(field.Key)}={Escape(field.Value)}"));
        return new HttpBody("application/x-www-form-urlencoded", Encoding.ASCII.GetBytes(text));

        static string Escape(string text) => Uri.EscapeDataString(text).Replace("%20", "+");
    }

    public static HttpBody Multipart(params HttpPart[] parts)
    {
        var boundary = $"kovra-{Guid.NewGuid():N}";
        using var bytes = new MemoryStream();
        foreach (var part in parts)
        {
            var file = part.FileName == null ? "" : $"; filename=\"{Escape(part.FileName)}\"";
            Write($"--{boundary}\r\nContent-Disposition: form-data; name=\"{Escape(part.Name)}\"{file}\r\n");
            Write($"Content-Type: {part.ContentType}\r\n\r\n");
            bytes.Write(part.Bytes);
            Write("\r\n");
        }
        Write($"--{boundary}--\r\n");
        return new HttpBody($"multipart/form-data; boundary={boundary}", bytes.ToArray());

        void Write(string text) => bytes.Write(Encoding.UTF8.GetBytes(text));
        static string Escape(string text) => text.Replace("\"", "%22").Replace("\r", "%0D").Replace("\n", "%0A");
    }
}

/// <summary>One field of a multipart form.</summary>
public sealed record HttpPart(string Name, byte[] Bytes, string ContentType, string? FileName = null)
{
    public static HttpPart Text(string name, string text) => new(name, Encoding.UTF8.GetBytes(text), "text/plain; charset=utf-8");
    public static HttpPart File(string name, byte[] bytes, string fileName, string contentType) => new(name, bytes, contentType, fileName);
}

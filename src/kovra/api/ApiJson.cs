using System.Globalization;
using System.Reflection;
using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Serialization;
using System.Text.Json.Serialization.Metadata;

namespace Kovra.API;

/// <summary>How the records of the backend are written and read.</summary>
public static class ApiJsonSettings
{
    /// <summary>Members without a value are left out.</summary>
    public static readonly JsonSerializerOptions Serialize = new()
    {
        TypeInfoResolver = ApiJsonContractResolver.Instance,
        IncludeFields = true,
        DefaultIgnoreCondition = JsonIgnoreCondition.WhenWritingNull,
        Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping,
    };

    public static readonly JsonSerializerOptions Deserialize = new()
    {
        TypeInfoResolver = ApiJsonContractResolver.Instance,
        IncludeFields = true,
        PropertyNameCaseInsensitive = true,
        NumberHandling = JsonNumberHandling.AllowReadingFromString,
        Converters = { new TextJsonConverter() },
    };
}

/// <summary>
/// Only fields travel. Their names in the code, first_name, are others in JSON, firstName; what does not follow that rule
/// has its name written beside the field or in the table here.
/// </summary>
public sealed class ApiJsonContractResolver : DefaultJsonTypeInfoResolver
{
    public static readonly ApiJsonContractResolver Instance = new();

    public override JsonTypeInfo GetTypeInfo(Type type, JsonSerializerOptions options)
    {
        var info = base.GetTypeInfo(type, options);
        if (info.Kind != JsonTypeInfoKind.Object) return info;
        for (var i = info.Properties.Count - 1; i >= 0; i--)
        {
            if (info.Properties[i].AttributeProvider is not FieldInfo field) info.Properties.RemoveAt(i);
            else if (!field.IsDefined(typeof(JsonPropertyNameAttribute))) info.Properties[i].Name = ToCamelCaseJsonName(field.Name);
        }
        return info;
    }

    public static string ToCamelCaseJsonName(string name) => name switch
    {
        "metaquest" => "metaQuest",
        "webgl" => "webGl",
        "assetbundle_rooms" => "assetBundleRooms",
        "semat" => "jobTitle",
        "Private" => "private",
        _ => ConvertSnakeCaseToCamelCase(name),
    };

    public static string ConvertSnakeCaseToCamelCase(string name)
    {
        if (name == "") return name;
        var parts = name.Split('_');
        if (parts.Length == 1) return char.ToLowerInvariant(name[0]) + name[1..];
        return parts[0] + string.Concat(parts.Skip(1).Where(part => part != "").Select(part => char.ToUpperInvariant(part[0]) + part[1..]));
    }
}

/// <summary>For whole numbers that the backend may leave empty: what is no number reads as 0, and 0 is written as null.</summary>
public sealed class NullToDefaultIntJsonConverter : JsonConverter<int>
{
    public override bool HandleNull => true;

    public override int Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options)
    {
        if (reader.TokenType == JsonTokenType.Number) return reader.TryGetInt32(out var number) ? number : 0;
        if (reader.TokenType == JsonTokenType.String)
            return int.TryParse(reader.GetString(), CultureInfo.InvariantCulture, out var number) ? number : 0;
        reader.Skip();
        return 0;
    }

    public override void Write(Utf8JsonWriter writer, int value, JsonSerializerOptions options)
    {
        if (value > 0) writer.WriteNumberValue(value);
        else writer.WriteNullValue();
    }
}

/// <summary>Some records of the backend give a port as text, others as a number.</summary>
internal sealed class TextJsonConverter : JsonConverter<string>
{
    public override string? Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options)
    {
        if (reader.TokenType == JsonTokenType.String) return reader.GetString();
        if (reader.TokenType is not (JsonTokenType.Number or JsonTokenType.True or JsonTokenType.False))
            throw new JsonException("This is no text.");
        using var value = JsonDocument.ParseValue(ref reader);
        return value.RootElement.GetRawText();
    }

    public override void Write(Utf8JsonWriter writer, string value, JsonSerializerOptions options) => writer.WriteStringValue(value);
}

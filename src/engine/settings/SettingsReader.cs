/*
 * Turns text pairs of name and value into a LaunchSettings by reflection. The constructor maps
 * variable names to properties; Read then applies the settings file, if one is named, and after it
 * the environment, both through Set. Set looks up the property and lets TrySet convert the text by
 * the property's type. What fails becomes a remark and leaves the earlier value standing, and the
 * collected remarks are handed over with the finished settings.
 */
using System.Collections;
using System.Globalization;
using System.Reflection;

namespace Kovra.Engine;

/// <summary>Fills <see cref="LaunchSettings"/> from the environment and the settings file. A wrong value is never fatal.</summary>
public sealed class SettingsReader
{
    private const string Prefix = "KOVRA_", FileVariable = "KOVRA_SETTINGS";

    /// <summary>
    /// Looks names up with exact case, while Read tests the prefix without regard to case. So
    /// `kovra_pilot` is not passed over in silence but reported as a setting that does not exist.
    /// </summary>
    private readonly Dictionary<string, PropertyInfo> _properties = [];
    private readonly List<string> _remarks = [];

    private SettingsReader()
    {
        foreach (var property in typeof(LaunchSettings).GetProperties())
            if (property.GetCustomAttribute<SettingAttribute>() is { } setting) _properties.Add(setting.Variable, property);
    }

    /// <summary>From this process's own environment. Whoever hands a program on puts the addresses of its services beside it.</summary>
    public static LaunchSettings Read()
    {
        var variables = new Dictionary<string, string>();
        foreach (DictionaryEntry variable in Environment.GetEnvironmentVariables())
            variables[(string)variable.Key] = variable.Value as string ?? "";
        var fileBesideProgram = Path.Combine(AppContext.BaseDirectory, "settings.txt");
        // TryAdd lets a KOVRA_SETTINGS from the environment win. Even an empty one counts as
        // present, and then no file is read at all.
        if (File.Exists(fileBesideProgram)) variables.TryAdd(FileVariable, fileBesideProgram);
        return Read(variables);
    }

    public static LaunchSettings Read(IReadOnlyDictionary<string, string> environment)
    {
        var reader = new SettingsReader();
        var settings = new LaunchSettings();
        // Must come before the loop over the environment, because the later Set overwrites the
        // earlier: with 5 in the file and 10 in the environment, 10 remains.
        if (environment.TryGetValue(FileVariable, out var file) && file != "") reader.ReadFile(settings, file);
        foreach (var (name, value) in environment)
            if (name.StartsWith(Prefix, StringComparison.OrdinalIgnoreCase)) reader.Set(settings, name, value.Trim(), "The environment");
        settings.Remarks = reader._remarks;
        return settings;
    }

    private void ReadFile(LaunchSettings settings, string path)
    {
        string[] lines;
        // The lines are read as a whole before any is applied, so a file that fails to read
        // changes no setting.
        try { lines = File.ReadAllLines(path); }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException or ArgumentException)
        {
            _remarks.Add($"The settings file cannot be read and is left out. {failure.Message}");
            return;
        }
        for (var i = 0; i < lines.Length; i++)
        {
            var line = lines[i].Trim();
            // The test for an empty line comes first, since line[0] would throw on one.
            if (line == "" || line[0] == '#') continue;
            // Only the first `=` divides, so a value may contain more:
            // `KOVRA_MICROPHONES=Desk=voice.wav` sets `Desk=voice.wav`.
            var middle = line.IndexOf('=');
            if (middle < 0) _remarks.Add($"{path}, line {i + 1}: a setting looks like KOVRA_NAME=value.");
            else Set(settings, line[..middle].Trim(), line[(middle + 1)..].Trim(), $"{path}, line {i + 1},");
        }
    }

    /// <summary>The value itself stays out of every remark: it may be a key that somebody put in the wrong place.</summary>
    private void Set(LaunchSettings settings, string name, string text, string place)
    {
        // Empty text for a known name counts as not given: it adds no remark and does not undo a
        // value that the file has set.
        if (!_properties.TryGetValue(name, out var property))
            _remarks.Add($"{place} sets {name}, which does not exist.{NearestName.Hint(name, _properties.Keys)}");
        else if (text != "" && !TrySet(settings, property, text))
            _remarks.Add($"{place} sets {name} to something that is not {Describe(property.PropertyType)}. "
                + $"It stays {Write(property.GetValue(settings))}.");
    }

    private static bool TrySet(LaunchSettings settings, PropertyInfo property, string text)
    {
        // Unwraps `bool?` and `int?`, so that they are read just like the plain types.
        var type = Nullable.GetUnderlyingType(property.PropertyType) ?? property.PropertyType;
        object? value;
        if (type == typeof(bool)) value = ReadSwitch(text);
        else if (type == typeof(PixelSize)) value = PixelSize.TryParse(text, out var size) ? size : null;
        else TextValue.TryRead(text, type, out value);
        if (value == null) return false;
        // Reflection can call an init accessor after construction, which ordinary code cannot;
        // this is how the finished record is still filled.
        property.SetValue(settings, value);
        return true;
    }

    private static bool? ReadSwitch(string text) => text.ToLowerInvariant() switch
    {
        "1" or "true" or "yes" or "on" => true,
        "0" or "false" or "no" or "off" => false,
        _ => null,
    };

    private static string Describe(Type type)
    {
        type = Nullable.GetUnderlyingType(type) ?? type;
        return type == typeof(bool) ? "1 or 0" : type == typeof(PixelSize) ? "a size such as 1280x720" : TextValue.Describe(type);
    }

    /// <summary>A value as it would be written in the environment.</summary>
    public static string Write(object? value) => value switch
    {
        null => "",
        bool on => on ? "1" : "0",
        IFormattable number => number.ToString(null, CultureInfo.InvariantCulture),
        _ => value.ToString() ?? "",
    };
}

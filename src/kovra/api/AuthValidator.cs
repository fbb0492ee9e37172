using System.Globalization;
using System.Text.RegularExpressions;

/// <summary>
/// What a user may enter to sign in or up. Each rule answers with the key of a text that says what is wrong, or with none.
/// </summary>
public static partial class AuthValidator
{
    public const int PhoneNumberLength = 11;
    public const int MinEmailLength = 6, MaxEmailLength = 254;
    public const int MinPasswordLength = 8, MaxPasswordLength = 64;
    public const int SmsCodeLength = 5;

    /// <summary>
    /// What was typed or pasted, as it is sent. Address books write a number in groups, "0912 345-6789", and put invisible marks
    /// around it that tell the way it reads.
    /// </summary>
    public static string Tidy(string identifier)
    {
        var joined = string.Concat(identifier.Where(sign => char.GetUnicodeCategory(sign)
            is not (UnicodeCategory.SpaceSeparator or UnicodeCategory.DashPunctuation or UnicodeCategory.Format)));
        return IsPhoneIdentifier(joined) ? joined : identifier.Trim();
    }

    /// <summary>
    /// Anything that looks like an attempt at a phone number counts as one, digits of any script included. An address may begin
    /// with its owner's number.
    /// </summary>
    public static bool IsPhoneIdentifier(string? identifier) => !string.IsNullOrWhiteSpace(identifier)
        && (identifier[0] is '0' or '+' || identifier.All(char.IsDigit)) && !identifier.Contains('@');

    /// <summary>A phone number or an e-mail address.</summary>
    public static string? ValidateIdentifier(string? identifier)
    {
        if (string.IsNullOrWhiteSpace(identifier)) return "RequireIdentifier";
        if (IsPhoneIdentifier(identifier)) return ValidatePhoneNumber(identifier);
        if (!EmailRegex().IsMatch(identifier)) return "WrongEmailFormat";
        return identifier.Length < MinEmailLength ? "ShortEmail" : identifier.Length > MaxEmailLength ? "LongEmail" : null;
    }

    public static string? ValidatePhoneNumber(string? phoneNumber)
    {
        if (string.IsNullOrWhiteSpace(phoneNumber)) return "RequireIdentifier";
        if (!PhoneRegex().IsMatch(phoneNumber)) return "WrongPhoneNumberFormat";
        // A line break at the end passes the pattern.
        return phoneNumber.Length > PhoneNumberLength ? "LongPhoneNumber" : null;
    }

    public static string? ValidatePassword(string? password)
    {
        if (string.IsNullOrWhiteSpace(password)) return "RequirePassword";
        return password.Length < MinPasswordLength ? "ShortPassword" : password.Length > MaxPasswordLength ? "LongPassword" : null;
    }

    public static string? ValidateConfirmPassword(string? password, string? confirmPassword)
    {
        if (string.IsNullOrEmpty(confirmPassword)) return "RequireConfirmPassword";
        return confirmPassword == password ? null : "PasswordMismatch";
    }

    public static string? ValidateRequiredName(string? value, string emptyKey) => string.IsNullOrWhiteSpace(value) ? emptyKey : null;

    public static string? ValidateSmsCode(string? code)
    {
        if (string.IsNullOrWhiteSpace(code)) return "RequireSmsCode";
        return code.Length == SmsCodeLength && code.All(char.IsDigit) ? null : "InvalidSmsCode";
    }

    [GeneratedRegex("^09[0-9]{9}$")]
    private static partial Regex PhoneRegex();

    [GeneratedRegex(@"^[^@\s]+@[^@\s]+\.[^@\s]+$", RegexOptions.IgnoreCase)]
    private static partial Regex EmailRegex();
}

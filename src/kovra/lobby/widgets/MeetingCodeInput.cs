using Kovra.Engine;

/// <summary>
/// A row of fields with one digit each that is used like one field: the focus moves along, and a pasted code is spread.
/// It can also show a code that is only to be read. All of it works before its panel was ever shown.
/// </summary>
public sealed class MeetingCodeInput : Behaviour
{
    /// <summary>From left to right, as many as the code has digits.</summary>
    public TextField?[] digitFields = [];

    /// <summary>Can be pressed while the code is complete, also with Return.</summary>
    public Button? submitButton;
    public bool focusFirstOnEnable = true;

    /// <summary>On a phone, the keyboard would cover what stands below the row. There it comes with a tap.</summary>
    public bool waitsForTapOnPhones;

    private string[]? _previousTexts;
    private bool _displayOnlyMode;
    private bool _wasEmptiedInThisFrame;

    /// <summary>The field that gets the focus as soon as it can be used.</summary>
    private int? _waitsForFocus;

    public SceneEvent<string> OnCodeChanged { get; } = new();

    /// <summary>Told by <see cref="SubmitCode"/>.</summary>
    public SceneEvent<string> OnCodeComplete { get; } = new();

    [NotInScenes] public string Code => BuildCode();
    [NotInScenes] public bool IsComplete => digitFields.Length > 0 && BuildCode().Length == digitFields.Length;

    private string[] PreviousTexts => _previousTexts ??= Array.ConvertAll(digitFields, digit => digit?.Text ?? "");

    /// <summary>Digits of any script count.</summary>
    public static string ExtractDigits(string? value) => string.Concat((value ?? "").Where(char.IsDigit));

    public static char ValidateDigit(string text, int charIndex, char addedChar) => char.IsDigit(addedChar) ? addedChar : '\0';

    /// <summary>The digits up to the first gap.</summary>
    public string BuildCode() =>
        string.Concat(digitFields.TakeWhile(field => field is { Text.Length: > 0 }).Select(field => field!.Text[0]));

    public void SubmitCode()
    {
        if (IsComplete) OnCodeComplete.Invoke(BuildCode());
    }

    public void Clear()
    {
        if (digitFields.Length == 0) return;
        Write("");
        if (!focusFirstOnEnable) return;
        FocusField(0);
        if (_waitsForFocus != null) _waitsForFocus = 0;
    }

    /// <summary>Shows a code that cannot be changed until <see cref="ClearDisplay"/>.</summary>
    public void SetDisplayCode(string? code)
    {
        if (digitFields.Length == 0) return;
        SetDisplayOnly(true);
        Write(ExtractDigits(code));
    }

    public void ClearDisplay()
    {
        SetDisplayOnly(false);
        if (digitFields.Length > 0) Write("");
    }

    public void FocusField(int index)
    {
        if (digitFields.ElementAtOrDefault(index) is not { IsActive: true } field) return;
        field.Activate();
        field.MoveCaretToEnd();
    }

    /// <summary>-1 while the focus is elsewhere.</summary>
    public int GetSelectedFieldIndex() => Array.FindIndex(digitFields, field => field is { IsSelected: true });

    protected override void OnCreated()
    {
        if (digitFields.Length == 0)
        {
            Log.Warning("[MeetingCodeInput] No digit fields assigned.");
            return;
        }
        foreach (var (index, field) in digitFields.Index())
        {
            if (field == null) continue;
            (field.Limit, field.Content, field.Multiline) = (1, TextContent.Integer, false);
            field.CharacterRules += ValidateDigit;
            field.ValueChanged.AddListener(text => HandleDigitChanged(index, text));
            field.Submitted.AddListener(_ => submitButton?.Click());
            PreviousTexts[index] = field.Text;
        }
        RefreshSubmitButton();
    }

    protected override void OnEnabled() =>
        _waitsForFocus = waitsForTapOnPhones && SceneObject.World.Settings.Device == DeviceKind.Phone ? null : 0;

    protected override void Tick()
    {
        if (focusFirstOnEnable && !_displayOnlyMode) RegainFocus();
        // The key that took a digit away has done its work: the user wants to write another one in its place.
        if (WasBackspacePressed() && !_wasEmptiedInThisFrame
            && GetSelectedFieldIndex() is > 0 and var index && digitFields[index]!.Text == "")
            FocusField(index - 1);
        _wasEmptiedInThisFrame = false;
    }

    protected override void OnDestroyed()
    {
        foreach (var field in digitFields) field?.CharacterRules -= ValidateDigit;
    }

    /// <summary>A request locks the row, which loses the focus. It gets that back, so that a wrong code can be mended at once.</summary>
    private void RegainFocus()
    {
        if (digitFields is [{ IsInteractable: false }, ..]) _waitsForFocus = Math.Min(BuildCode().Length, digitFields.Length - 1);
        else if (_waitsForFocus is { } index)
        {
            _waitsForFocus = null;
            FocusField(index);
        }
    }

    private void HandleDigitChanged(int index, string value)
    {
        var digits = ExtractDigits(value);
        if (digits.Length > 1) FillDigitsFrom(index, digits);
        else if (digits.Length == 1)
        {
            var wasEmpty = PreviousTexts[index] == "";
            SetFieldText(index, digits);
            if (wasEmpty) FocusField(index + 1);
        }
        else
        {
            PreviousTexts[index] = "";
            _wasEmptiedInThisFrame = true;
        }
        NotifyCodeChanged();
    }

    private void FillDigitsFrom(int startIndex, string digits)
    {
        for (var i = 0; i < digits.Length && startIndex + i < digitFields.Length; i++) SetFieldText(startIndex + i, digits[i].ToString());
        FocusField(Math.Min(startIndex + digits.Length, digitFields.Length - 1));
    }

    private void Write(string digits)
    {
        for (var i = 0; i < digitFields.Length; i++) SetFieldText(i, i < digits.Length ? digits[i].ToString() : "");
        NotifyCodeChanged();
    }

    private void SetFieldText(int index, string text)
    {
        PreviousTexts[index] = text;
        if (digitFields[index] is { } field && field.Text != text) field.SetQuietly(text);
    }

    private void SetDisplayOnly(bool displayOnly)
    {
        _displayOnlyMode = displayOnly;
        foreach (var field in digitFields)
        {
            field?.ReadOnly = displayOnly;
            field?.Interactable = !displayOnly;
        }
    }

    private void NotifyCodeChanged()
    {
        OnCodeChanged.Invoke(BuildCode());
        RefreshSubmitButton();
    }

    private void RefreshSubmitButton() => submitButton?.Interactable = IsComplete;

    private bool WasBackspacePressed() => SceneObject.World.Input.WentDown(Key.Backspace) || SceneObject.World.Input.WentDown(Key.Delete);
}

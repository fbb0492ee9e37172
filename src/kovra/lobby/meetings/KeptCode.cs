using Kovra.Engine;

/// <summary>"Back" leads to the code of a new meeting once more. Whoever goes there wants to read it, not empty boxes.</summary>
[Requires(typeof(MeetingCodeInput))]
public sealed class KeptCode : Behaviour
{
    public CopyButton? copyButton;

    private string _code = "";

    protected override void OnEnabled()
    {
        var row = Find<MeetingCodeInput>()!;
        if (row.Code != "") _code = row.Code;
        else row.SetDisplayCode(_code);
        copyButton?.Code = _code;
    }
}

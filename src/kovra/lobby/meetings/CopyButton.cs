using Kovra.Engine;

/// <summary>On a button that puts a meeting's code on the clipboard, for the message to the guests.</summary>
public sealed class CopyButton : Behaviour
{
    [NotInScenes] public string Code { get; set; } = "";

    protected override void OnCreated() => Find<Button>()?.Clicked.AddListener(Copy);

    private void Copy()
    {
        SceneObject.World.Input.Clipboard.Text = Code;
        Notice.ShowSuccess("Copied");
    }
}

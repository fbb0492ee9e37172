using Kovra.Engine;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>One button for each theme of the room that has a sky. Each keeps the place of its theme in the room's list.</summary>
internal sealed class SkyButtons
{
    private readonly Dictionary<int, Button> _buttons = [];

    public SkyButtons(NetworkSkyboxController skies, Template template, Transform container, string prefix, Action<int> pressed)
    {
        Rows.Clear(container);
        foreach (var (index, item) in skies.skyboxItems.Index())
        {
            if (item.material == null || Rows.Add<Button>(template, container, $"{prefix}{index}", prefix) is not { } button) continue;
            button.Clicked.AddListener(() => pressed(index));
            ApplyPreviewImage(button.SceneObject, item.previewImage);
            ApplyLabel(button.SceneObject, item);
            _buttons[index] = button;
        }
    }

    public void ShowChosen(int chosen)
    {
        foreach (var (index, button) in _buttons) button.Find<Image>()?.LineColor = index == chosen ? Theme.Accent : Color.Clear;
    }

    /// <summary>The first image is the button's ground.</summary>
    private static void ApplyPreviewImage(SceneObject button, Picture? preview)
    {
        if (preview != null && button.FindAllInChildren<Image>(alsoInactive: true) is [_, .., var last]) last.Picture = preview;
    }

    private static void ApplyLabel(SceneObject button, NetworkSkyboxController.SkyboxItem item)
    {
        var name = string.IsNullOrEmpty(item.name) ? item.material!.Name : Texts.Of(item.name);
        button.FindInChildren<Label>(alsoInactive: true)?.Text = name;
    }
}

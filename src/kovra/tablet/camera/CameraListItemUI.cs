using Kovra.Engine;

namespace Kovra.UI;

/// <summary>One of the cameras that the user has set up, in the list of the camera app.</summary>
public sealed class CameraListItemUI : Behaviour
{
    public Button? selectButton, deleteButton;

    private readonly Listening _buttons = new();

    public void Setup(Action onSelectCallback, Action onDeleteCallback)
    {
        _buttons.End();
        _buttons.To(selectButton?.Clicked, onSelectCallback);
        _buttons.To(deleteButton?.Clicked, onDeleteCallback);
    }

    public void ShowSelected(bool isSelected) => selectButton?.Look = isSelected ? ButtonLook.Primary : ButtonLook.Quiet;
}

using Kovra.Engine;

/// <summary>Fits its object to the language whenever it is shown, and when another language is loaded meanwhile.</summary>
public abstract class FollowsLanguage : Behaviour
{
    protected abstract void Apply();

    protected override void OnEnabled()
    {
        LocalizationManager.OnLanguageChanged.AddListener(OnLanguageChanged);
        Apply();
    }

    protected override void OnDisabled() => LocalizationManager.OnLanguageChanged.RemoveListener(OnLanguageChanged);

    private void OnLanguageChanged(string language) => Apply();
}

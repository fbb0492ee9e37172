namespace Kovra.Engine;

/// <summary>
/// The little that the engine itself writes on the screen, such as the words on its keyboard. English, until the program says
/// how to put it in the user's language.
/// </summary>
public sealed class EngineTexts
{
    private Func<string, string> _translation = static english => english;

    public static EngineTexts Current => World.Current.Service<EngineTexts>();

    /// <summary>To be called again whenever the language has changed.</summary>
    public void TranslateWith(Func<string, string> translation)
    {
        _translation = translation;
        Changed.Invoke();
    }

    internal SceneEvent Changed { get; } = new();

    internal string Of(string english) => _translation(english);
}

using Kovra.Engine;

/// <summary>Fades a panel in or out. On the way it takes no clicks; when it is gone it is switched off.</summary>
internal static class PanelFade
{
    /// <param name="curve">Goes from 0 to 1 for a panel that comes, and from 1 to 0 for one that goes.</param>
    public static IEnumerator<Wait> Run(OpacityGroup panel, bool comes, float seconds, AnimationCurve curve)
    {
        var start = panel.Alpha;
        panel.Interactable = panel.BlocksPointers = false;
        for (var elapsed = 0f; elapsed < seconds;)
        {
            elapsed += Time.UnscaledDelta;
            var value = curve.Evaluate(Math.Min(elapsed / seconds, 1));
            panel.Alpha = comes ? start + (1 - start) * value : start * value;
            yield return Wait.Frame;
        }
        Finish(panel, comes);
    }

    public static void Finish(OpacityGroup panel, bool isShown)
    {
        panel.Alpha = isShown ? 1 : 0;
        panel.Interactable = panel.BlocksPointers = panel.SceneObject.ActiveSelf = isShown;
    }
}

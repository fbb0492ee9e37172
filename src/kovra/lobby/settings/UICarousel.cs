/*
 * Keeps a list of texts and the index of the one on show, and redraws the label and the dots
 * whenever either changes. Initialize fills the list and builds the dots; until then the list is
 * empty and stepping does nothing. Prev and Next go through Step, which wraps round the ends, and
 * a dot's button calls GoTo directly. Both ways end in GoTo, which alone raises onValueChanged.
 */
using Kovra.Engine;

/// <summary>Shows one entry of a list, with buttons to step through it and a dot for each entry.</summary>
public sealed class UICarousel : Behaviour
{
    public Label? displayText;
    public Button? prevButton, nextButton;

    /// <summary>Its first child is the first dot, and the others are copies of it.</summary>
    public Transform? dotsContainer;
    public Color activeDotColor = Color.White;
    public Color inactiveDotColor = new(0.4f, 0.4f, 0.4f, 1);

    private readonly List<Image> dots = [];
    private List<string> items = [];
    private int currentIndex;

    /// <summary>Told the place and the entry after each step of the user.</summary>
    public SceneEvent<int, string> onValueChanged { get; } = new();

    public void Initialize(IEnumerable<string> newItems, int startIndex)
    {
        items = [.. newItems];
        currentIndex = Clamp(startIndex);
        GenerateDots();
        UpdateCarousel();
    }

    public int GetIndex() => currentIndex;

    public string GetValue() => items.Count > 0 ? items[currentIndex] : "";

    /// <summary>
    /// For setting the place from code: it clamps and redraws as a start index does, but raises no
    /// event.
    /// </summary>
    public void SetIndexWithoutNotify(int index)
    {
        if (items.Count == 0) return;
        currentIndex = Clamp(index);
        UpdateCarousel();
    }

    public void Prev() => Step(-1);
    public void Next() => Step(1);

    public void GoTo(int index)
    {
        currentIndex = index;
        UpdateCarousel();
        onValueChanged.Invoke(index, GetValue());
    }

    protected override void OnStarted()
    {
        prevButton?.Clicked.AddListener(Prev);
        nextButton?.Clicked.AddListener(Next);
    }

    protected override void OnDestroyed()
    {
        prevButton?.Clicked.RemoveAllListeners();
        nextButton?.Clicked.RemoveAllListeners();
    }

    /// <summary>
    /// With 3 entries, 7 becomes 2 and -4 becomes 0. With none, 0 becomes -1, which is not used to
    /// read the list because GetValue and UpdateCarousel check the count first.
    /// </summary>
    private int Clamp(int index) => index < 0 ? 0 : Math.Min(index, items.Count - 1);

    private void Step(int way)
    {
        // Adding the count keeps the remainder from going negative: of 3 entries, a step back from
        // 0 gives (0 - 1 + 3) % 3 = 2.
        if (items.Count > 0) GoTo((currentIndex + way + items.Count) % items.Count);
    }

    private void GenerateDots()
    {
        if (dotsContainer?.Children.ToArray() is not [{ SceneObject: var dotTemplate }, .. var copies]) return;
        foreach (var copy in copies) copy.SceneObject.DestroyNow();
        dots.Clear();
        foreach (var index in Enumerable.Range(0, items.Count))
        {
            var dot = index == 0 ? dotTemplate : dotTemplate.Copy(dotsContainer);
            dot.ActiveSelf = true;
            if (dot.FindInChildren<Image>(alsoInactive: true) is { } image) dots.Add(image);
            if (dot.Find<Button>() is not { } button) continue;
            // The first dot outlives each rebuild, so its button would otherwise keep the old
            // listener and one click would notify twice.
            button.Clicked.RemoveAllListeners();
            button.Clicked.AddListener(() => GoTo(index));
        }
    }

    private void UpdateCarousel()
    {
        if (items.Count == 0) return;
        displayText?.Text = Texts.Of(GetValue());
        foreach (var (index, dot) in dots.Index()) dot.Color = index == currentIndex ? activeDotColor : inactiveDotColor;
    }
}

/*
 * Builds a fixed sample page once, when the component starts, out of nested scene objects with
 * images and labels. OnStarted makes the canvas first, because the sidebar and the main content
 * hang from the root that BuildCanvas stores; BuildMainContent then adds one section after
 * another. Boxes of a fixed size go through Put, boxes that follow their parent's size mostly
 * through Stretch, and text through AddTMP, which adds a child filling its box. Anchors run from
 * (0, 0) at the bottom left to (1, 1) at the top right, so a box hung from the top has a negative
 * y.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>
/// The same kind of sample page as <see cref="CryptoDashboardUI"/>, placed in pixels of a canvas of 1920 by 1080.
/// </summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class CryptoDashboardGenerator : Behaviour
{
    private static readonly Color Black = Color.Black, White = Color.White;
    private static readonly Vector2 Center = new(0.5f, 0.5f), TopLeft = new(0, 1), TopRight = new(1, 1);
    private static readonly Vector2 Top = new(0.5f, 1), Right = new(1, 0.5f);

    private static readonly string[] Navigation = ["⊞", "☐", "◇", "⬡", "⚙", "👤"];
    private static readonly string[] Times = ["1H", "24H", "1W", "1M", "1Y", "ALL"];
    /// <summary>
    /// An index into Times, so 2 marks "1W".
    /// </summary>
    private const int SelectedTime = 2;

    /// <summary>
    /// Left is the distance from the left edge of the market section. Price, Change and Market Cap
    /// share their 200, 310 and 410 with the cells in BuildMarketRow, so a column has to be moved
    /// in both places.
    /// </summary>
    private static readonly (string Text, float Left)[] Headings =
        [("Name", 20), ("Price", 200), ("Change", 310), ("Market Cap", 410), ("Watch", 530)];

    /// <summary>
    /// The columns are name, ticker, price, change, cap and icon letter. BuildMarketRow picks them
    /// by number, so their order matters.
    /// </summary>
    private static readonly string[,] Market =
    {
        { "Band Protocol", "BAND", "$2.42", "+13.38%", "$399.8M", "B" },
        { "VeChain", "VET", "$7.48", "+11.19%", "$152.5M", "V" },
        { "Aave", "AAVE", "$0.0184", "+7.57%", "$1.2B", "A" },
        { "Waves", "WAVES", "$30.68", "+6.80%", "$399.8M", "W" },
    };

    /// <summary>
    /// Runs parallel to the rows of Market: row i takes colour i, so a row added there without a
    /// colour here makes the lookup in BuildMarketRow throw.
    /// </summary>
    private static readonly Color[] MarketIcons =
        [Color.Parse("#323237"), Color.Parse("#5050C8"), Color.Parse("#3C3C41"), Color.Parse("#323237")];

    /// <summary>
    /// The public colours are read while OnStarted builds the page; setting one of them later does
    /// not recolour what is already there.
    /// </summary>
    public Color darkBg = Color.Parse("#1E1E23");
    public Color lightBg = Color.Parse("#F1F3F6");
    public Color cardWhite = Color.Parse("#FFFFFF");
    public Color purpleCard = Color.Parse("#D2C8E6");
    public Color greenCard = Color.Parse("#C3EBD2");
    public Color yellowCard = Color.Parse("#F0EBC8");
    public Color blueChart = Color.Parse("#C8DCF5");
    public Color greenText = Color.Parse("#28BE64");
    public Color grayText = Color.Parse("#8C8C96");
    public Color promoBtn = Color.Parse("#5A82B4");
    public Color darkCard = Color.Parse("#282830");
    public Color sidebarIcon = Color.Parse("#787882");
    public Color logoColor = Color.Parse("#DCC8AA");

    /// <summary>
    /// Null until BuildCanvas has run, so nothing that uses it as a parent may come earlier.
    /// </summary>
    private SceneObject root = null!;
    private Canvas? canvas;

    /// <summary>The page, once it was built.</summary>
    [NotInScenes] public Canvas? RootCanvas => canvas;

    protected override void OnStarted()
    {
        BuildCanvas();
        BuildSidebar();
        BuildMainContent();
    }

    private void BuildCanvas()
    {
        root = new SceneObject("CryptoDashboard_Canvas");
        canvas = root.Add<Canvas>();
        var scaler = root.Add<CanvasScaler>();
        (scaler.ReferenceSize, scaler.Match) = (new Vector2(1920, 1080), 0.5f);
    }

    private void BuildSidebar()
    {
        var sidebar = MakePanel("Sidebar", root, darkBg);
        // The anchors span the full height at the left edge. Size counts on top of the span
        // between the anchors, so 80 is the whole width, while 0 means exactly as high as the
        // canvas.
        SetAnchors(sidebar, 0, 0, 0, 1);
        SetPivot(sidebar, 0, 0.5f);
        SetSize(sidebar, 80, 0);
        SetPos(sidebar, 0, 0);
        var logo = Put(MakePanel("Logo", sidebar, logoColor), Top, Center, 0, -40, 44, 44);
        AddTMP(logo, "S", 22, true, Black, TextAlign.Center);
        // Centres lie 58 apart, from -120 down to -410 for the sixth glyph, which leaves 18
        // between boxes of 40.
        foreach (var (i, glyph) in Navigation.Index())
            AddTMP(Box($"NavIcon_{i}", sidebar, Top, Center, 0, -120 - 58 * i, 40, 40), glyph, 22, false, sidebarIcon, TextAlign.Center);
    }

    private void BuildMainContent()
    {
        var content = MakePanel("MainContent", root, lightBg);
        // The left offset of 80 is the width of the sidebar; the two have to change together.
        Stretch(content, new(0, 0), new(1, 1), new(80, 0), new(0, 0));
        BuildTopBar(content);
        BuildPortfolioCard(content);
        BuildAssetCards(content);
        BuildMarketSection(content);
        BuildPromoCard(content);
    }

    private void BuildTopBar(SceneObject content)
    {
        var bar = MakeBox("TopBar", content);
        // Anchored along the top edge with the pivot at its top, so the bar is as wide as the
        // content and hangs 70 down from it.
        SetAnchors(bar, 0, 1, 1, 1);
        SetPivot(bar, 0.5f, 1);
        SetSize(bar, 0, 70);
        SetPos(bar, 0, 0);
        var title = MakeBox("Title", bar);
        Stretch(title, new(0, 0), new(0.5f, 1), new(40, 0), new(0, 0));
        AddTMP(title, "Overview", 30, true, Black, TextAlign.Left);

        var side = MakeBox("RightSide", bar);
        Stretch(side, new(0.5f, 0), new(1, 1), new(0, 0), new(-30, 0));
        AddTMP(Box("Search", side, Right, Center, -180, 0, 30, 30), "🔍", 20, false, grayText, TextAlign.Center);
        AddTMP(Box("Bell", side, Right, Center, -140, 0, 30, 30), "🔔", 20, false, grayText, TextAlign.Center);
        Put(MakePanel("Avatar", side, Color.Parse("#648CB4")), Right, Center, -90, 0, 40, 40);
        // With the pivot in the middle, x is the centre of the box: this one runs from -70 to 10,
        // starting where the avatar (-90, 40 wide) ends. It passes the edge of RightSide by 10,
        // which that box's inset of 30 leaves room for.
        AddTMP(Box("Username", side, Right, Center, -30, 0, 80, 30), "Mina R. ▾", 14, false, Black, TextAlign.Left);
    }

    private void BuildPortfolioCard(SceneObject content)
    {
        var card = Put(MakePanel("PortfolioCard", content, blueChart), TopLeft, TopLeft, 40, -110, 460, 290);
        // A child of the content and not of the card, since it sits above it: from -75 it reaches
        // down to -105, 5 short of the card's top at -110.
        AddTMP(Box("PortfolioTitle", content, TopLeft, TopLeft, 40, -75, 200, 30), "Portfolio", 20, true, Black, TextAlign.Left);
        AddTMP(Box("Balance", card, TopLeft, TopLeft, 25, -15, 300, 45), "$ 17 643.41", 34, true, Black, TextAlign.Left);
        AddTMP(Box("BalanceSub", card, TopLeft, TopLeft, 25, -60, 200, 20), "Portfolio balance", 12, false, grayText, TextAlign.Left);
        var tag = Put(MakePanel("PriceTag", card, darkBg), TopRight, TopRight, -20, -30, 130, 32);
        AddTMP(tag, "$27 483.00", 13, true, White, TextAlign.Center);
        var chart = MakePanel("ChartArea", card, new Color(0.7f, 0.82f, 0.95f, 0.5f));
        // Both anchors lie on the bottom edge, so the offsets give a strip from 40 to 100 above
        // it, 20 in from each side: 420 by 60 in this card of 460.
        Stretch(chart, new(0, 0), new(1, 0), new(20, 40), new(-20, 100));
        // The default anchor is (0, 0), the bottom left corner of the card. Centres run from 40 to
        // 315 in steps of 55.
        foreach (var (i, label) in Times.Index())
            AddTMP(Box($"Time_{label}", card, default, Center, 40 + 55 * i, 15, 40, 20), label, 11, i == SelectedTime,
                i == SelectedTime ? Black : grayText, TextAlign.Center);
    }

    private void BuildAssetCards(SceneObject content)
    {
        AddTMP(Box("AssetsTitle", content, TopLeft, TopLeft, 520, -75, 200, 30), "Your Assets", 20, true, Black, TextAlign.Left);
        AddTMP(Box("FilterIcon", content, TopRight, Center, -40, -85, 30, 30), "≡", 22, false, grayText, TextAlign.Center);
        BuildAssetCard(content, 0, "BTC", "1.25 BTC", "+ 0.14%", "₿", purpleCard);
        BuildAssetCard(content, 1, "LTC", "0.32 LTC", "+ 0.31%", "Ł", greenCard);
        BuildAssetCard(content, 2, "ETH", "1.25 ETH", "+ 0.27%", "◆", yellowCard);
    }

    private void BuildAssetCard(SceneObject content, int i, string ticker, string amount, string change, string glyph, Color color)
    {
        // Cards start at 520, 705 and 890, with 15 between them. The first begins 20 after the
        // portfolio card, which ends at 40 + 460 = 500.
        var card = Put(MakePanel($"AssetCard_{ticker}", content, color), TopLeft, TopLeft, 520 + 185 * i, -110, 170, 180);
        AddTMP(Box("Amount", card, Top, Center, 0, -25, 150, 28), amount, 18, true, Black, TextAlign.Center);
        AddTMP(Box("Value", card, Top, Center, 0, -50, 150, 20), "$ 2948.04", 13, false, grayText, TextAlign.Center);
        AddTMP(Box("Dots", card, TopRight, Center, -10, -15, 20, 20), "⋮", 18, false, grayText, TextAlign.Center);
        AddTMP(Put(MakePanel("Icon", card, cardWhite), default, Center, 30, 45, 40, 40), glyph, 20, true, Black, TextAlign.Center);
        AddTMP(Box("Change", card, new(1, 0), Center, -45, 45, 80, 20), change, 12, false, greenText, TextAlign.Center);
    }

    private void BuildMarketSection(SceneObject content)
    {
        // Anchor and pivot are both the bottom left corner, so 40 and 30 are plain distances from
        // there. The promo card uses the same 30 and 340 to line up with it.
        var section = Put(MakePanel("MarketSection", content, cardWhite), default, default, 40, 30, 590, 340);
        AddTMP(Box("MarketTitle", section, TopLeft, TopLeft, 20, -15, 300, 30), "Market is down 0.80%", 18, true, Black, TextAlign.Left);
        var hours = Put(MakePanel("DD_24h", section, lightBg), TopRight, Center, -140, -22, 70, 30);
        AddTMP(hours, "24h ▾", 12, false, Black, TextAlign.Center);
        var gainers = Put(MakePanel("DD_TopGainers", section, lightBg), TopRight, Center, -45, -22, 110, 30);
        AddTMP(gainers, "Top gainers ▾", 12, false, Black, TextAlign.Center);
        foreach (var (heading, left) in Headings)
            AddTMP(Box($"Header_{heading}", section, TopLeft, TopLeft, left, -55, 100, 20), heading, 12, false, grayText, TextAlign.Left);
        // Rows start at -90, -145, -200 and -255. Another one would start at -310, and its icon,
        // reaching to -351, would leave the section's height of 340.
        for (var i = 0; i < Market.GetLength(0); i++) BuildMarketRow(section, i, -90 - 55 * i);
    }

    /// <summary>
    /// Here top is a negative y, measured from the top of the section. The parts of a row are
    /// children of the section itself, so each adds its own offset to top; the thin line goes 10
    /// above it, between this row and what comes before.
    /// </summary>
    private void BuildMarketRow(SceneObject section, int i, float top)
    {
        Put(MakePanel($"Line_{i}", section, Color.Parse("#E6E6EB")), TopLeft, TopLeft, 20, top + 10, 550, 1);
        var icon = Put(MakePanel($"RowIcon_{i}", section, MarketIcons[i]), TopLeft, TopLeft, 20, top - 5, 36, 36);
        AddTMP(icon, Market[i, 5], 16, true, White, TextAlign.Center);
        AddText("Name", 0, 65, -3, 130, 20, 13, true, Black);
        AddText("Sym", 1, 65, -22, 80, 18, 11, false, grayText);
        AddText("Price", 2, 200, -10, 100, 20, 13, false, Black);
        AddText("Change", 3, 310, -10, 80, 20, 13, false, greenText);
        AddText("Cap", 4, 410, -10, 100, 20, 13, false, Black);
        AddTMP(Box($"RowStar_{i}", section, TopLeft, TopLeft, 535, top - 8, 30, 25), "☆", 18, false, grayText, TextAlign.Center);

        // Takes x from the section's left edge but y from the row's top, and uses the section, i
        // and top of the enclosing call.
        void AddText(string name, int column, float x, float y, float width, float height, int size, bool isBold, Color color) => AddTMP(
            Box($"Row{name}_{i}", section, TopLeft, TopLeft, x, top + y, width, height), Market[i, column], size, isBold, color,
            TextAlign.Left);
    }

    private void BuildPromoCard(SceneObject content)
    {
        var card = Put(MakePanel("PromoCard", content, darkCard), new(1, 0), new(1, 0), -40, 30, 400, 340);
        // The colour tag around "free" only works as markup because the label reads tags; without
        // that it would be shown as text.
        AddTMP(Box("PromoTitle", card, Top, Center, 0, -60, 320, 100), "Earn <color=#90EE90>free</color> crypto\nwith Learn & Earn",
            24, true, White, TextAlign.Center, richText: true);
        AddTMP(Box("PromoSub", card, Center, Center, 0, 10, 300, 50), "Learn about different cryptocurrencies and\nearn them for free!",
            13, false, grayText, TextAlign.Center);
        var button = Put(MakePanel("EarnBtn", card, promoBtn), new(0.5f, 0), Center, 0, 60, 130, 42);
        AddTMP(button, "Earn Now", 14, true, White, TextAlign.Center);
    }

    private static SceneObject MakeBox(string name, SceneObject parent) => new(name, parent.Transform);

    private static SceneObject MakePanel(string name, SceneObject parent, Color color)
    {
        var panel = MakeBox(name, parent);
        panel.Add<Image>().Color = color;
        return panel;
    }

    /// <summary>
    /// An empty, placed box, for text that needs no background; with a background, MakePanel goes
    /// inside Put instead.
    /// </summary>
    private static SceneObject Box(string name, SceneObject parent, Vector2 anchor, Vector2 pivot, float x, float y, float w, float h) =>
        Put(MakeBox(name, parent), anchor, pivot, x, y, w, h);

    /// <summary>At a single anchor.</summary>
    private static SceneObject Put(SceneObject go, Vector2 anchor, Vector2 pivot, float x, float y, float w, float h)
    {
        // Both anchors are the same point, so w and h are the real size. The object is returned so
        // that calls can be nested.
        SetAnchors(go, anchor.X, anchor.Y, anchor.X, anchor.Y);
        SetPivot(go, pivot.X, pivot.Y);
        SetSize(go, w, h);
        SetPos(go, x, y);
        return go;
    }

    /// <summary>Between two anchors, with so much distance to each.</summary>
    private static void Stretch(SceneObject go, Vector2 from, Vector2 to, Vector2 offsetMin, Vector2 offsetMax)
    {
        SetAnchors(go, from.X, from.Y, to.X, to.Y);
        // An offset of 80 on the left and 0 elsewhere gives a size of -80 and a shift of 40: in a
        // parent 1920 wide that is 1840, from 80 to 1920. The midpoint is only right for a pivot
        // in the middle, which this method does not set.
        SetSize(go, offsetMax.X - offsetMin.X, offsetMax.Y - offsetMin.Y);
        SetPos(go, (offsetMin.X + offsetMax.X) / 2, (offsetMin.Y + offsetMax.Y) / 2);
    }

    private static void SetAnchors(SceneObject go, float minX, float minY, float maxX, float maxY) =>
        (RectOf(go).AnchorMin, RectOf(go).AnchorMax) = (new Vector2(minX, minY), new Vector2(maxX, maxY));

    private static void SetSize(SceneObject go, float w, float h) => RectOf(go).SizeDelta = new Vector2(w, h);

    private static void SetPivot(SceneObject go, float x, float y) => RectOf(go).Pivot = new Vector2(x, y);

    private static void SetPos(SceneObject go, float x, float y) => RectOf(go).AnchoredPosition = new Vector2(x, y);

    /// <summary>
    /// The cast throws for an object whose Transform is not a RectTransform, so the placing methods
    /// are only for boxes of the page.
    /// </summary>
    private static RectTransform RectOf(SceneObject go) => (RectTransform)go.Transform;

    private static Label AddTMP(SceneObject go, string text, int size, bool isBold, Color color, TextAlign align, bool richText = false)
    {
        // The label gets a child of its own, stretched over the whole box, so the box can carry an
        // image and the text follows its size.
        var thing = MakeBox("Text", go);
        var label = thing.Add<Label>();
        (label.Text, label.Size, label.Bold, label.Color, label.Align) = (text, size, isBold, color, align);
        (label.Tags, label.Wraps, label.Ellipsis) = (richText || text.Contains("<color"), true, true);
        Stretch(thing, new(0, 0), new(1, 1), default, default);
        return label;
    }
}

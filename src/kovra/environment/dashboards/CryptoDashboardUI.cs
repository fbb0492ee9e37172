/*
 * Builds a fixed sample page when the component starts, from the tables of text and numbers at the
 * top of the class. BuildDashboard makes the canvas, a backdrop and a container, then hands the
 * container to the sidebar and the main content, whose sections are built one by one. Panels and
 * labels end in Place, which turns left, bottom, right and top into anchors, as shares of the
 * direct parent counted from its bottom left corner. The builders are static and pass parents
 * along as arguments; the only thing the object keeps is rootCanvas.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>
/// A sample page over the whole window, the overview of a portfolio, which shows how a screen is built in code. Everything is placed
/// by shares of its parent, and so grows with the canvas.
/// </summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class CryptoDashboardUI : Behaviour
{
    private static readonly Color BG_OUTER = HexColor("#D6E4F0"), BG_PANEL = HexColor("#FFFFFF"), SIDEBAR_BG = HexColor("#1C1C2E");
    private static readonly Color CARD_BLUE = HexColor("#D6E8FB"), CARD_GREEN = HexColor("#D6F5E3"), CARD_YELLOW = HexColor("#FDF5DC");
    private static readonly Color ACCENT_BLUE = HexColor("#4A90D9"), GREEN_GAIN = HexColor("#27AE60"), DIVIDER = HexColor("#EFEFEF");
    private static readonly Color TEXT_DARK = HexColor("#1A1A2E"), TEXT_GREY = HexColor("#8A8A9A"), TEXT_WHITE = HexColor("#FFFFFF");

    /// <summary>
    /// Bottom is a share of the sidebar's height. The steps of 0.09 leave 0.02 between icons, which
    /// BuildSidebar makes 0.07 high.
    /// </summary>
    private static readonly (string Glyph, float Bottom)[] Navigation = [("⊞", 0.75f), ("◫", 0.66f), ("▣", 0.57f), ("◉", 0.48f)];
    private static readonly string[] TimeTabs = ["1H", "24H", "1W", "1M", "1Y", "ALL"];
    /// <summary>
    /// An index into TimeTabs, so 2 marks "1W".
    /// </summary>
    private const int SelectedTab = 2;

    /// <summary>
    /// Shares of the chart's height, from 0 at its bottom to 1 at its top. Twelve values make
    /// eleven bars; at least two are needed, since DrawSparkline divides by the count less one.
    /// </summary>
    private static readonly float[] PriceLine = [0.60f, 0.55f, 0.58f, 0.45f, 0.42f, 0.38f, 0.50f, 0.60f, 0.55f, 0.70f, 0.65f, 0.90f];

    /// <summary>
    /// Static fields are set in the order they are written, so the card colours have to stay above
    /// this table; below it, they would still be unset when it is filled. Left is a share of the
    /// content's width.
    /// </summary>
    private static readonly (string Amount, string Value, string Change, string Symbol, Color Card, float Left)[] Assets =
    [
        ("1.25 BTC", "$ 2948.04", "+0.14%", "₿", CARD_BLUE, 0.48f),
        ("0.32 LTC", "$ 2948.04", "+0.31%", "Ł", CARD_GREEN, 0.66f),
        ("1.25 ETH", "$ 2948.04", "+0.27%", "Ξ", CARD_YELLOW, 0.84f),
    ];

    private static readonly (string Name, string Ticker, string Price, string Change, string Cap, string Icon)[] Market =
    [
        ("Band Protocol", "BAND", "$2.42", "+13.38%", "$399.8M", "B"),
        ("VeChain", "VET", "$7.48", "+11.19%", "$152.5M", "V"),
        ("Aave", "AAVE", "$0.0184", "+7.57%", "$1.2B", "A"),
        ("Waves", "WAVES", "$30.68", "+6.80%", "$399.8M", "◆"),
    ];

    /// <summary>
    /// Price, Change and Market Cap start at the same shares as their cells in BuildMarketRow,
    /// which are written out there again, so a column has to be moved in both.
    /// </summary>
    private static readonly (string Text, float Left)[] Columns =
        [("Name", 0.02f), ("Price", 0.20f), ("Change", 0.29f), ("Market Cap", 0.37f), ("Watch", 0.46f)];

    private Canvas? rootCanvas;

    /// <summary>The page, once it was built.</summary>
    [NotInScenes] public Canvas? RootCanvas => rootCanvas;

    protected override void OnStarted() => BuildDashboard();

    private void BuildDashboard()
    {
        EventSystem.Ensure(SceneObject.World);
        // Made without a parent, so the page is not a child of the object that carries this
        // component.
        var root = CreateGO("DashboardCanvas", null);
        rootCanvas = root.Add<Canvas>();
        rootCanvas.Order = 10;
        root.Add<CanvasScaler>().ReferenceSize = new Vector2(1280, 800);

        var outer = CreatePanel("Outer", root, 0, 0, 1, 1, BG_OUTER);
        // Leaves 0.02 of the backdrop free at the sides and 0.04 above and below, which is 25.6
        // and 32 units at the reference size of 1280 by 800.
        var container = AddRoundedCorners(CreatePanel("Container", outer, 0.02f, 0.04f, 0.98f, 0.96f, BG_PANEL));
        AddShadow(container, new Vector2(0, -8), 0.18f);
        BuildSidebar(container);
        BuildMainContent(container);
    }

    private static void BuildSidebar(SceneObject container)
    {
        // The right edge at 0.065 is also the left edge of MainContent; the two have to change
        // together.
        var sidebar = CreatePanel("Sidebar", container, 0, 0, 0.065f, 1, SIDEBAR_BG);
        // Written by hand because AddRoundedCorners can only add its own plain suffix.
        sidebar.Name += "_roundedLeft";
        var logo = AddRoundedCorners(CreatePanel("LogoIcon", sidebar, 0.1f, 0.88f, 0.9f, 0.96f, HexColor("#2A2A4A")));
        Fill("LogoText", logo, "S", 14, true, TEXT_WHITE);
        foreach (var (i, (glyph, bottom)) in Navigation.Index())
        {
            // The first icon is shown as the chosen one. The others still get a panel, in a clear
            // colour, because the glyph needs a parent to fill.
            var color = i == 0 ? HexColor("#3A3A5A") : Color.Clear;
            var icon = CreatePanel($"NavIcon_{i}", sidebar, 0.15f, bottom, 0.85f, bottom + 0.07f, color);
            if (i == 0) AddRoundedCorners(icon);
            Fill($"NavIco_{i}", icon, glyph, 16, false, i == 0 ? TEXT_WHITE : TEXT_GREY);
        }
        CreateTMPLabel("BottomIcon", sidebar, "⤷", 18, false, TEXT_GREY, 0.1f, 0.05f, 0.9f, 0.12f);
    }

    private static void BuildMainContent(SceneObject container)
    {
        var content = CreatePanel("MainContent", container, 0.065f, 0, 1, 1, BG_PANEL);
        BuildTopBar(content);
        BuildPortfolioSection(content);
        BuildAssetsSection(content);
        BuildMarketTable(content);
        BuildPromoCard(content);
    }

    private static void BuildTopBar(SceneObject content)
    {
        CreateTMPLabel("Title", content, "Overview", 22, true, TEXT_DARK, 0.02f, 0.88f, 0.25f, 0.97f);
        CreateTMPLabel("SearchIcon", content, "⌕", 18, false, TEXT_GREY, 0.74f, 0.89f, 0.80f, 0.97f);
        CreateTMPLabel("BellIcon", content, "🔔", 14, false, TEXT_GREY, 0.81f, 0.89f, 0.86f, 0.97f);
        // The result of AddRoundedCorners is the same panel, so it can serve as the parent of the
        // text straight away.
        var avatar = AddRoundedCorners(CreatePanel("AvatarBg", content, 0.87f, 0.895f, 0.98f, 0.965f, HexColor("#E8F0FE")));
        Fill("AvatarName", avatar, "Mina Rad ▾", 10, false, TEXT_DARK);
    }

    private static void BuildPortfolioSection(SceneObject content)
    {
        CreateTMPLabel("PortfolioLabel", content, "Portfolio", 14, true, TEXT_DARK, 0.02f, 0.78f, 0.22f, 0.86f);
        // From here on the shares of the balance, the tooltip and the tabs refer to this card, not
        // to the content, so they move and grow with it.
        var card = AddRoundedCorners(CreatePanel("PortfolioCard", content, 0.02f, 0.56f, 0.46f, 0.80f, CARD_BLUE));
        AddShadow(card, new Vector2(0, -4), 0.08f);
        CreateTMPLabel("Balance", card, "$ 17 643.41", 20, true, TEXT_DARK, 0.04f, 0.60f, 0.70f, 0.90f);
        CreateTMPLabel("BalanceLabel", card, "Portfolio balance", 9, false, TEXT_GREY, 0.04f, 0.45f, 0.70f, 0.62f);
        var tooltip = AddRoundedCorners(CreatePanel("Tooltip", card, 0.55f, 0.55f, 0.90f, 0.80f, TEXT_DARK));
        Fill("TooltipText", tooltip, "$27 483.00", 9, true, TEXT_WHITE);
        foreach (var (i, text) in TimeTabs.Index())
        {
            // Tabs are 0.14 wide and start 0.155 apart, leaving 0.015 between them; the sixth runs
            // from 0.815 to 0.955.
            var (left, isSelected) = (0.04f + 0.155f * i, i == SelectedTab);
            var tab = CreatePanel($"Tab_{i}", card, left, 0.04f, left + 0.14f, 0.22f, isSelected ? ACCENT_BLUE : Color.Clear);
            if (isSelected) AddRoundedCorners(tab);
            Fill($"TabText_{i}", tab, text, 8, isSelected, isSelected ? TEXT_WHITE : TEXT_GREY);
        }
        // The chart starts at 0.22, exactly where the tabs end, and spans the same 0.04 to 0.96
        // across that frames the card's content.
        DrawSparkline(card, new Vector2(0.04f, 0.22f), new Vector2(0.96f, 0.52f));
    }

    /// <summary>A bar for each step of the price, as high as its rise or fall, and a dot at the end.</summary>
    private static void DrawSparkline(SceneObject card, Vector2 anchorMin, Vector2 anchorMax)
    {
        const float overlap = 0.004f, thickness = 0.005f;
        // Twelve values over a width of 0.92 give a step of 0.92 / 11, about 0.084.
        var (step, height) = ((anchorMax.X - anchorMin.X) / (PriceLine.Length - 1), anchorMax.Y - anchorMin.Y);
        for (var k = 0; k < PriceLine.Length - 1; k++)
        {
            // In the first step 0.60 falls to 0.55; with a bottom of 0.22 and a height of 0.30
            // that is 0.40 to 0.385, so the bar reaches from 0.38 to 0.405 once the thickness is
            // added. Min and Max put the edges in order for a rise as well as a fall, and the
            // thickness keeps a flat step visible. The overlap makes neighbouring bars meet
            // without a gap.
            var (from, to) = (anchorMin.Y + height * PriceLine[k], anchorMin.Y + height * PriceLine[k + 1]);
            var left = anchorMin.X + k * step;
            CreatePanel($"Spark_{k}", card, left, MathF.Min(from, to) - thickness, left + step + overlap, MathF.Max(from, to) + thickness,
                ACCENT_BLUE * 0.8f);
        }
        // The same sums for the last value, which starts no bar of its own: the dot's centre lands
        // at 0.96 across and 0.22 + 0.9 * 0.30 = 0.49 up.
        var (x, y) = (anchorMin.X + (PriceLine.Length - 1) * step, anchorMin.Y + PriceLine[^1] * height);
        CreatePanel("SparkDot", card, x - 0.015f, y - 0.02f, x + 0.015f, y + 0.02f, ACCENT_BLUE);
    }

    private static void BuildAssetsSection(SceneObject content)
    {
        CreateTMPLabel("AssetsLabel", content, "Your Assets", 14, true, TEXT_DARK, 0.48f, 0.78f, 0.75f, 0.86f);
        CreateTMPLabel("FilterIcon", content, "⚙", 14, false, TEXT_GREY, 0.94f, 0.79f, 0.99f, 0.86f);
        foreach (var (i, asset) in Assets.Index())
        {
            // The Left values lie 0.18 apart and a card takes 0.165, so 0.015 stays free between
            // two cards. The numbers inside the loop body below are shares of the card.
            var card = AddRoundedCorners(CreatePanel($"AssetCard_{i}", content, asset.Left, 0.56f, asset.Left + 0.165f, 0.80f, asset.Card));
            AddShadow(card, new Vector2(0, -3), 0.07f);
            CreateTMPLabel($"AssetAmount_{i}", card, asset.Amount, 11, true, TEXT_DARK, 0.08f, 0.72f, 0.92f, 0.92f);
            CreateTMPLabel($"AssetUSD_{i}", card, asset.Value, 9, false, TEXT_GREY, 0.08f, 0.55f, 0.92f, 0.72f);
            var badge = AddRoundedCorners(CreatePanel($"Badge_{i}", card, 0.08f, 0.15f, 0.42f, 0.50f, Color.White * 0.6f));
            Fill($"Symbol_{i}", badge, asset.Symbol, 14, true, TEXT_DARK);
            CreateTMPLabel($"Change_{i}", card, asset.Change, 9, true, GREEN_GAIN, 0.50f, 0.15f, 0.92f, 0.40f);
        }
    }

    private static void BuildMarketTable(SceneObject content)
    {
        // Serves twice, as the width of the two pills and as the distance between rows, so a
        // change moves both.
        const float pitch = 0.085f;
        CreateTMPLabel("MarketTitle", content, "Market is down 0.80%", 13, true, TEXT_DARK, 0.02f, 0.46f, 0.35f, 0.54f);
        foreach (var (i, (text, left)) in new[] { ("24h ▾", 0.35f), ("Top gainers ▾", 0.43f) }.Index())
        {
            var pill = AddRoundedCorners(CreatePanel($"DD_{i}", content, left, 0.47f, left + pitch, 0.535f, HexColor("#F0F0F5")));
            Fill($"DDText_{i}", pill, text, 8, false, TEXT_DARK);
        }
        foreach (var (i, (text, left)) in Columns.Index())
            CreateTMPLabel($"Col_{i}", content, text, 8, false, TEXT_GREY, left, 0.40f, left + 0.10f, 0.46f);
        // Rows have their bottoms at 0.38, 0.295, 0.21 and 0.125.
        for (var i = 0; i < Market.Length; i++) BuildMarketRow(content, i, 0.38f - pitch * i);
    }

    private static void BuildMarketRow(SceneObject content, int i, float bottom)
    {
        var (name, ticker, price, change, cap, icon) = Market[i];
        var top = bottom + 0.08f;
        // The row panel is only a clear background. The cells are its siblings under the content,
        // placed by shares of the content, so moving or hiding this panel leaves them where they
        // are.
        CreatePanel($"Row_{i}", content, 0.02f, bottom, 0.54f, top, Color.Clear);
        var square = AddRoundedCorners(CreatePanel($"RowIcon_{i}", content, 0.02f, bottom + 0.01f, 0.06f, bottom + 0.07f, TEXT_DARK));
        Fill($"IcoText_{i}", square, icon, 11, true, TEXT_WHITE);
        CreateTMPLabel($"RowName_{i}", content, name, 9, true, TEXT_DARK, 0.07f, bottom + 0.03f, 0.22f, top);
        CreateTMPLabel($"RowTicker_{i}", content, ticker, 7, false, TEXT_GREY, 0.07f, bottom, 0.22f, bottom + 0.04f);
        CreateTMPLabel($"RowPrice_{i}", content, price, 9, false, TEXT_DARK, 0.20f, bottom + 0.01f, 0.30f, top);
        CreateTMPLabel($"RowChange_{i}", content, change, 9, true, GREEN_GAIN, 0.29f, bottom + 0.01f, 0.38f, top);
        CreateTMPLabel($"RowMCap_{i}", content, cap, 9, false, TEXT_DARK, 0.37f, bottom + 0.01f, 0.47f, top);
        CreateTMPLabel($"RowStar_{i}", content, "☆", 12, false, TEXT_GREY, 0.48f, bottom + 0.005f, 0.54f, top);
        // Lies in the gap of 0.005 between this row and the top of the next, which is at bottom -
        // 0.005. The last row has nothing to be parted from and gets none.
        if (i < Market.Length - 1) CreateDivider($"Div_{i}", content, 0.02f, bottom - 0.003f, 0.54f, bottom - 0.001f);
    }

    private static void BuildPromoCard(SceneObject content)
    {
        var card = AddRoundedCorners(CreatePanel("PromoCard", content, 0.56f, 0.10f, 0.99f, 0.54f, TEXT_DARK));
        CreateTMPLabel("PromoHead1", card, "Earn", 20, true, TEXT_WHITE, 0.06f, 0.68f, 0.50f, 0.88f);
        // The headline is pieced together from two labels with this badge between them, so a
        // change of wording or text size means placing the pieces anew.
        var badge = AddRoundedCorners(CreatePanel("FreeBadge", card, 0.22f, 0.70f, 0.52f, 0.87f, TEXT_WHITE));
        Fill("FreeText", badge, "free", 14, true, TEXT_DARK);
        CreateTMPLabel("PromoHead2", card, "crypto\nwith Learn & Earn", 18, true, TEXT_WHITE, 0.06f, 0.42f, 0.94f, 0.72f);
        CreateTMPLabel("PromoSub", card, "Learn about different cryptocurrencies and earn them for free!", 9, false, HexColor("#AABBCC"),
            0.06f, 0.28f, 0.94f, 0.44f);
        var button = AddRoundedCorners(CreatePanel("EarnBtn", card, 0.06f, 0.08f, 0.44f, 0.26f, ACCENT_BLUE));
        Fill("EarnBtnText", button, "Earn Now", 11, true, TEXT_WHITE);
        CreateTMPLabel("Deco", card, "/ / /", 28, false, HexColor("#2A2A4E"), 0.55f, 0.02f, 1.10f, 0.55f);
    }

    /// <summary>
    /// Only the canvas passes null for the parent. Setting the layer here puts panels and labels
    /// alike on the UI layer.
    /// </summary>
    private static SceneObject CreateGO(string name, SceneObject? parent) => new(name, parent?.Transform) { Layer = Layers.UI };

    private static SceneObject CreatePanel(string name, SceneObject parent, float left, float bottom, float right, float top, Color color)
    {
        var panel = CreateGO(name, parent);
        panel.Add<Image>().Color = color;
        Place(panel, left, bottom, right, top);
        return panel;
    }

    private static void CreateTMPLabel(string name, SceneObject parent, string text, float size, bool isBold, Color color,
        float left, float bottom, float right, float top)
    {
        var thing = CreateGO(name, parent);
        var label = thing.Add<Label>();
        (label.Text, label.Size, label.Bold, label.Color, label.Align) = (text, size, isBold, color, TextAlign.Left);
        Place(thing, left, bottom, right, top);
    }

    /// <summary>
    /// The shares 0 to 1 cover the whole parent, so the text follows whatever size the panel has.
    /// </summary>
    private static void Fill(string name, SceneObject parent, string text, float size, bool isBold, Color color) =>
        CreateTMPLabel(name, parent, text, size, isBold, color, 0, 0, 1, 1);

    private static void CreateDivider(string name, SceneObject parent, float left, float bottom, float right, float top) =>
        CreatePanel(name, parent, left, bottom, right, top, DIVIDER);

    private static void Place(SceneObject thing, float left, float bottom, float right, float top)
    {
        // With position and size at zero the edges lie exactly on the anchors: 0.065 to 1 in a
        // parent 1000 wide is 65 to 1000. Any other size would be added to that span. The cast
        // throws if the object has no RectTransform.
        var rect = (RectTransform)thing.Transform;
        (rect.AnchorMin, rect.AnchorMax) = (new Vector2(left, bottom), new Vector2(right, top));
        (rect.AnchoredPosition, rect.SizeDelta) = (default, default);
    }

    /// <summary>Only marks the panel, for who wants to give it a shape.</summary>
    private static SceneObject AddRoundedCorners(SceneObject panel)
    {
        // The new name is the one to search by: the container ends up as "Container_rounded".
        panel.Name += "_rounded";
        return panel;
    }

    private static void AddShadow(SceneObject panel, Vector2 offset, float alpha)
    {
        // Callers choose only the offset and the strength; blur and corners are fixed at 0.
        var shadow = panel.Add<DropShadow>();
        (shadow.Color, shadow.Offset, shadow.Blur, shadow.Corners) = (Color.Black.WithAlpha(alpha), offset, 0, 0);
    }

    /// <summary>
    /// Strips leading # signs and puts one back, so "1C1C2E" and "#1C1C2E" give the same colour.
    /// </summary>
    private static Color HexColor(string hex) => Color.Parse($"#{hex.TrimStart('#')}");
}

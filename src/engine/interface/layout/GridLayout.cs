/*
 * Lays members out in equal cells, left to right and then down. NeededSize and Arrange both take
 * their column count from ColumnsIn, so measured and placed rows agree when both get the same
 * width.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>Cells of one size, row after row.</summary>
[OpenToPacks]
public sealed class GridLayout : LayoutGroup
{
    public Vector2 CellSize { get; set { field = Vector2.Max(Vector2.One, value); MarkLayoutChanged(); } } = new(160, 120);

    /// <summary>0 takes as many as fit.</summary>
    public int Columns { get; set { field = Math.Max(0, value); MarkLayoutChanged(); } }

    /// <summary>Widens the cells until their row is full.</summary>
    public bool FillsRows { get; set { field = value; MarkLayoutChanged(); } }

    protected internal override Vector2 NeededSize(float width)
    {
        var count = Members().Count();
        var columns = ColumnsIn(width - PaddingSize.X, count);
        // Rounds up: 7 members in 3 columns give 9 / 3 = 3 rows.
        var rows = (count + columns - 1) / columns;
        return new Vector2(columns, rows) * CellSize + new Vector2(columns - 1, Math.Max(0, rows - 1)) * Spacing + PaddingSize;
    }

    protected override void Arrange(Vector2 room)
    {
        var width = room.X - PaddingSize.X;
        var children = Members().ToList();
        var columns = ColumnsIn(width, children.Count);
        var cell = CellSize;
        // Gaps come off before the division: a width of 500 with 3 columns and spacing 10 gives
        // 480 / 3 = 160.
        if (FillsRows) cell.X = Math.Max(1, (width - (columns - 1) * Spacing) / columns);
        for (var i = 0; i < children.Count; i++)
        {
            var (column, row) = (i % columns, i / columns);
            children[i].Given = new Rect(Padding.X + column * (cell.X + Spacing), Padding.W + row * (cell.Y + Spacing), cell.X, cell.Y);
        }
    }

    private int ColumnsIn(float width, int count)
    {
        if (Columns > 0) return Columns;
        // Without a limit on the width, all members share one row.
        if (!float.IsFinite(width)) return Math.Max(1, count);
        // The last cell has no gap after it, so one spacing is added first: 500 with cells of 160
        // and spacing 10 gives 510.01 / 170, so 3. The 0.01 keeps rounding errors from losing a
        // column that just fits.
        return Math.Max(1, (int)((width + Spacing + 0.01f) / (CellSize.X + Spacing)));
    }
}

// Tables. The drawing follows the node's own cells when it has some.
import { bounds, type Draw, fill, inset, line, PORTS_THIRDS, type Row, rect, type ShapeDefinition, shade, shapes, stroke } from './kit.ts'

/**
 * Gives only the inner lines, as one path, columns before rows. Three columns over a width of 240
 * give lines at 80 and 160; a single cell gives an empty string.
 */
export function gridLines(w: number, h: number, cols: number, rows: number): string {
  const down = Array.from({ length: cols - 1 }, (_, c) => line((w * (c + 1)) / cols, 0, (w * (c + 1)) / cols, h))
  const across = Array.from({ length: rows - 1 }, (_, r) => line(0, (h * (r + 1)) / rows, w, (h * (r + 1)) / rows))
  return [...down, ...across].join(' ')
}

/**
 * A width given here replaces the usual 80 per column.
 */
interface Options {
  w?: number
  headerRow?: boolean
  headerColumn?: boolean
}

/**
 * The counts passed in set the default size, minimum size and search words. A node's own cells
 * change only the drawing, within whatever size the node has.
 */
function table(id: string, label: string, cols: number, rows: number, keywords = '', options: Options = {}): Row {
  const draw: Draw = ({ w, h, cells }) => {
    // Missing cells and an empty list both fall back to the shape's own row count.
    const R = cells?.length || rows
    // The longest row decides, so ragged rows are allowed. The minimum of 1 prevents a division by
    // zero when all rows are empty.
    const C = cells?.length ? Math.max(1, ...cells.map((row) => row.length)) : cols
    // An empty grid is left out below, since a part needs a path. Header shading goes before the
    // lines so that they stay visible on top.
    const grid = gridLines(w, h, C, R)
    return [
      fill(bounds(w, h)),
      ...(options.headerRow ? [shade(rect(0, 0, w, h / R))] : []),
      ...(options.headerColumn ? [shade(rect(0, 0, w / C, h))] : []),
      ...(grid ? [stroke(grid)] : []),
    ]
  }
  // Sizes are spelled with a plain letter x, unlike the labels, so that a typed "3x3" is found.
  const words = `table, grid, cells, spreadsheet, matrix, ${cols}x${rows}${keywords && `, ${keywords}`}`
  return [
    id,
    label,
    options.w ?? 80 * cols,
    32 * rows,
    draw,
    inset(0),
    words,
    { minW: 8 * cols, minH: 8 * rows, special: 'table', ports: PORTS_THIRDS },
  ]
}

const headerRow = { headerRow: true }
const headerColumn = { headerColumn: true }

// biome-ignore format: one shape a row
export const TABLE_SHAPES: ShapeDefinition[] = shapes('Tables', [
  table('table-2x2', 'Table 2×2', 2, 2),
  table('table-3x3', 'Table 3×3', 3, 3),
  table('table-4x3', 'Table 4×3', 4, 3),
  table('table-header', 'Table with header', 3, 4, 'header, heading row, data table', headerRow),
  table('table-header-column', 'Table with header column', 3, 4, 'row headers, side header', headerColumn),
  table('table-key-value', 'Key / value table', 2, 4, 'key value, properties, attributes, details, definition', { w: 220, ...headerColumn }),
  table('table-5x4', 'Table 5×4', 5, 4, 'large, data table, header', headerRow),
  table('table-1x4', 'List table', 1, 4, 'list, column, single column', { w: 160, ...headerRow }),
])

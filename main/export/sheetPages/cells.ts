// One page of the grid.
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import { safeColor, safeFont } from '../../../shared/printing/safeStyle.ts'
import type { PrintCell, SheetPrintModel } from '../../../shared/printing/sheetModel.ts'
import { type SheetPage, total } from './paginate.ts'

export function cellStyle(cell: PrintCell | undefined, height: number): string {
  const [color, ground, font] = [safeColor(cell?.color), safeColor(cell?.bg), safeFont(cell?.fontFamily)]
  return [
    `height:${height}px`,
    cell?.bold && 'font-weight:700',
    cell?.italic && 'font-style:italic',
    cell?.underline && 'text-decoration:underline',
    color && `color:${color}`,
    ground && `background:${ground}`,
    cell && /^(?:left|center|right)$/.test(cell.align) && `text-align:${cell.align}`,
    font && `font-family:${font}`,
    cell?.room && 'overflow:visible',
    cell?.wraps && 'white-space:pre-wrap;overflow-wrap:anywhere;vertical-align:top',
  ]
    .filter(Boolean)
    .join(';')
}

export function cellContent(cell: PrintCell | undefined): string {
  if (!cell) return ''
  const { svg, bar, icon, text, room, wraps } = cell
  if (svg) return svg
  const part = bar && Math.round(Math.min(1, Math.max(0, bar.pct)) * 100)
  const drawn = bar ? `<span class="bar" style="width:${part}%;background:${safeColor(bar.color) || '#63be7b'}"></span>` : ''
  const sign = icon ? `<span class="icon" style="color:${safeColor(icon.color) || '#111'}">${escapeHtml(icon.char)}</span>` : ''
  // What has no room would make its row higher than the page has reckoned.
  const low = wraps ? `v" style="display:block;max-height:${Math.round(wraps) - 2}px;overflow:hidden` : 'v'
  const place = room ? `v on" style="max-width:${Math.round(room) - 8}px` : low
  return `${drawn}<span class="${place}">${sign}${escapeHtml(text)}</span>`
}

export const placeholder = (label: string, width: number, height: number): string =>
  `<div class="ph" style="width:${width}px;height:${height}px">${escapeHtml(label)}</div>`

/** The pictures that reach into the page's part of the grid. */
function overlaysHtml({ cols, rows, repeatRows = [], overlays = [] }: SheetPrintModel, page: SheetPage): string {
  const widths = cols.map(({ w }) => w)
  const heights = rows.map(({ h }) => h)
  const left = total(widths.slice(0, page.columns.start))
  const top = total(heights.slice(0, page.rows.start))
  const right = left + total(widths.slice(page.columns.start, page.columns.end + 1))
  const bottom = top + total(heights.slice(page.rows.start, page.rows.end + 1))
  const repeated = total(repeatRows.map(({ h }) => h))
  return overlays
    .filter(({ x, y, w, h }) => x < right && x + w > left && y < bottom && y + h > top)
    .map(({ x, y, w, h, label, html }) => {
      const place = `left:${x - left}px;top:${repeated + y - top}px;width:${w}px;height:${h}px`
      return `<div class="over" data-overlay="${escapeHtml(label)}" style="${place}">${html ?? placeholder(label, w, h)}</div>`
    })
    .join('')
}

/** Cells below a merged one are left out, also when the merged one stands on another page. */
function spansOf({ merges = [] }: SheetPrintModel, rows: readonly number[], columns: readonly number[]) {
  const covered = new Set<string>()
  const spans = new Map<string, string>()
  for (const { r1, c1, r2, c2 } of merges) {
    const down = rows.filter((r) => r >= r1 && r <= r2)
    const across = columns.filter((c) => c >= c1 && c <= c2)
    for (const r of down) for (const c of across) if (r !== r1 || c !== c1) covered.add(`${r},${c}`)
    const rowspan = down.length > 1 ? ` rowspan="${down.length}"` : ''
    const colspan = across.length > 1 ? ` colspan="${across.length}"` : ''
    if (down.includes(r1) && across.includes(c1)) spans.set(`${r1},${c1}`, rowspan + colspan)
  }
  return { covered, spans }
}

/** The grid of one page, without the paper around it. */
export function gridHtml(model: SheetPrintModel, page: SheetPage): string {
  const columns = model.cols.slice(page.columns.start, page.columns.end + 1)
  const rows = [...(model.repeatRows ?? []), ...model.rows.slice(page.rows.start, page.rows.end + 1)]
  const { covered, spans } = spansOf(
    model,
    rows.map(({ r }) => r),
    columns.map(({ c }) => c),
  )
  const cellAt = (r: number, c: number, height: number) => {
    const key = `${r},${c}`
    if (covered.has(key)) return ''
    const cell = model.cells[key]
    return `<td data-cell="${key}"${spans.get(key) ?? ''} style="${cellStyle(cell, height).replaceAll('"', '&quot;')}">${cellContent(cell)}</td>`
  }
  const lines = rows.map(({ r, h }) => `<tr style="height:${h}px">${columns.map(({ c }) => cellAt(r, c, h)).join('')}</tr>`)
  const widths = columns.map(({ w }) => `<col style="width:${w}px">`).join('')
  // Without a width of its own, a long text widens its column.
  const table = `<table class="${model.showGridlines ? 'grid' : 'nogrid'}" style="width:${total(columns.map(({ w }) => w))}px"><colgroup>${widths}</colgroup><tbody>${lines.join('')}</tbody></table>`
  return table + overlaysHtml(model, page)
}

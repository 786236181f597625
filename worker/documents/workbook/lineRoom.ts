// Heights of rows whose texts wrap. Many files name none: other programs work them out when they open one, and so is it done here.
import type { Sheet } from '../../../shared/sheets/body.ts'
import { isNumeric } from '../../../shared/sheets/numbers.ts'
import type { TabPart } from './look.ts'

/** Pixels. */
const [LETTER, LINE, PADDING, USUAL_WIDTH] = [6.8, 20, 12, 100]
const MOST_LINES = 25

export function withLineRoom<Tab extends Sheet>(tab: Tab, part: TabPart | undefined, wrapping: ReadonlySet<number> | undefined): Tab {
  const styles = part?.cells?.styles
  if (!styles || !wrapping?.size) return tab
  const merged = new Set(tab.merges?.map(({ r1, c1 }) => `${r1},${c1}`))
  const rowHeights: Record<number, number> = { ...tab.rowHeights }
  for (const [r, row] of tab.rows.entries()) {
    if (rowHeights[r] || !styles[r]) continue
    const lines = row.map((text, c) => {
      if (!text || !wrapping.has(styles[r]?.[c] ?? 0) || text.startsWith('=') || isNumeric(text) || merged.has(`${r},${c}`)) return 1
      const letters = Math.max(1, ((tab.colWidths?.[c] ?? USUAL_WIDTH) - PADDING) / LETTER)
      return text.split('\n').reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / letters)), 0)
    })
    const most = lines.reduce((more, count) => Math.max(more, count), 1)
    if (most > 1) rowHeights[r] = Math.min(most, MOST_LINES) * LINE
  }
  return Object.keys(rowHeights).length ? { ...tab, rowHeights } : tab
}

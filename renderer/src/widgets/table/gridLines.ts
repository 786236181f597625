// The lines of the table from top to bottom: rows, and the heads of their groups.
import type { TableRow } from '../../../../shared/records/table.ts'
import type { ArrangedRows, RowGroup, TableViewConfig } from './types.ts'

export type GridLine = { row: number } | { group: RowGroup; isCollapsed: boolean }
export interface GridLines {
  lines: readonly GridLine[]
  /** Those that are drawn, counted without the heads between them. */
  rows: readonly TableRow[]
  lineOfRow: readonly number[]
}

/** With the group closed, or open again. */
export function toggleGroup(config: TableViewConfig, key: string): TableViewConfig {
  const { group } = config
  if (!group) return config
  const { collapsed } = group
  const next = collapsed.includes(key) ? collapsed.filter((one) => one !== key) : [...collapsed, key]
  return { ...config, group: { ...group, collapsed: next } }
}

export function layLines({ rows, groups }: ArrangedRows, { group: chosen }: TableViewConfig): GridLines {
  if (!groups) return { lines: rows.map((_, row) => ({ row })), rows, lineOfRow: rows.map((_, index) => index) }
  const lines: GridLine[] = []
  const shown: TableRow[] = []
  const lineOfRow: number[] = []
  for (const group of groups) {
    const isCollapsed = !!chosen?.collapsed.includes(group.key)
    lines.push({ group, isCollapsed })
    for (const row of isCollapsed ? [] : group.rows) {
      lineOfRow.push(lines.length)
      lines.push({ row: shown.length })
      shown.push(row)
    }
  }
  return { lines, rows: shown, lineOfRow }
}

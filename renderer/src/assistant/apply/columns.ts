// Columns and options as a model names them, made whole.

import type { ProposedColumn } from '../../../../shared/assistant/types.ts'
import { defaultFieldConfig } from '../../../../shared/fieldTypes.ts'
import type { Cells, ColumnConfig, TableColumn } from '../../../../shared/records/table.ts'
import { sameBody } from '../../lib/documentSaver/sameBody.ts'

export const OPTION_COLOURS = ['#ef4444', '#f97316', '#eab308', '#22c55e', '#06b6d4', '#3b82f6', '#a855f7', '#ec4899'] as const

/** `{ options }` for a select type with named options, else nothing to spread. */
export function optionsOf(type: string, names: readonly string[] | undefined, prefix: string): ColumnConfig {
  if (!names?.length || (type !== 'single-select' && type !== 'multi-select')) return {}
  const options = names.map((label, index) => ({
    id: `${prefix}-${index}`,
    label,
    color: OPTION_COLOURS[index % OPTION_COLOURS.length],
  }))
  return { options }
}

export function buildColumns(columns: readonly ProposedColumn[]): TableColumn[] {
  const stamp = Date.now().toString(36)
  return columns.map(({ label, type, options }, index) => ({
    id: `c-${stamp}-${index}`,
    type,
    label,
    config: { ...defaultFieldConfig(type), ...optionsOf(type, options, `o-${stamp}-${index}`) },
  }))
}

/** Whether somebody has written in a cell since it was read. */
export const isWrittenSince = (columnId: string, then: Cells | undefined, now: Cells): boolean =>
  !sameBody(then?.[columnId] ?? null, now[columnId] ?? null)
